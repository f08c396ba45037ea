import type { Order } from '../../ordering/order';

/** Customer data of a new takeaway until it is sent. Each field is also a global variable. */
export const takeaway = {
  ASPORTO_NOME: '',
  ASPORTO_DATA: '',
  ASPORTO_ORARIO: '',
  ASPORTO_TELEFONO: '',
  ASPORTO_METODO: '' as '' | 'ritiro' | 'consegna',
  ASPORTO_PAGAMENTO: '' as '' | Order['stato_pagamento'],
  ASPORTO_VIA: '',
  ASPORTO_CITOFONO: '',
  ASPORTO_PIANO: '',
  ASPORTO_NOTE_CONSEGNA: '',
  /** Whether the kitchen prepares the takeaway at once. */
  ASPORTO_IS_SUBITO: false,
};

/** Copies the customer data of an order into `takeaway`, for the order dialog. */
export const rememberTakeaway = (customer: Partial<Order>) =>
  void Object.assign(takeaway, {
    ASPORTO_NOME: customer.cliente_nome ?? '',
    ASPORTO_DATA: customer.data_ritiro ?? '',
    ASPORTO_ORARIO: customer.orario_ritiro ?? '',
    ASPORTO_TELEFONO: customer.cliente_telefono ?? '',
    ASPORTO_METODO: customer.metodo_consegna ?? '',
    ASPORTO_PAGAMENTO: customer.stato_pagamento ?? '',
    ASPORTO_VIA: customer.indirizzo_via ?? '',
    ASPORTO_CITOFONO: customer.indirizzo_citofono ?? '',
    ASPORTO_PIANO: customer.indirizzo_piano ?? '',
    ASPORTO_NOTE_CONSEGNA: customer.indirizzo_note ?? '',
    ASPORTO_IS_SUBITO: customer.forza_chiamata_asporto === true,
  } satisfies typeof takeaway);

/** Clears the customer's data: after an order was sent, and before a stored takeaway is opened. */
export const forgetTakeaway = () => rememberTakeaway({});

/** The payment status chosen for a new takeaway. If the order is sent in two steps, both need it. */
export const takeawayPayment = (): Partial<Order> =>
  takeaway.ASPORTO_PAGAMENTO ? { stato_pagamento: takeaway.ASPORTO_PAGAMENTO } : {};

/** The customer data as fields of an order, without empty ones. */
export function takeawayFields(): Partial<Order> {
  const fields = {
    cliente_nome: takeaway.ASPORTO_NOME,
    data_ritiro: takeaway.ASPORTO_DATA,
    orario_ritiro: takeaway.ASPORTO_ORARIO,
    cliente_telefono: takeaway.ASPORTO_TELEFONO,
    metodo_consegna: takeaway.ASPORTO_METODO,
    stato_pagamento: takeaway.ASPORTO_PAGAMENTO,
    indirizzo_via: takeaway.ASPORTO_VIA,
    indirizzo_citofono: takeaway.ASPORTO_CITOFONO,
    indirizzo_piano: takeaway.ASPORTO_PIANO,
    indirizzo_note: takeaway.ASPORTO_NOTE_CONSEGNA,
    forza_chiamata_asporto: takeaway.ASPORTO_IS_SUBITO,
  };
  return Object.fromEntries(Object.entries(fields).filter(([, value]) => value)) as Partial<Order>;
}
