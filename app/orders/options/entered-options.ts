import { typedPrice, typedWhole } from '../../ground/numbers';
import type { ServiceOptions } from '../../ordering/service-options';
import { spoken } from '../../shell/dictionary';

/** The store's options for orders, such as the cover charge, as the user has typed them into the dialog. */
export type EnteredOptions = Omit<ServiceOptions, 'timeout' | 'costo_coperto'> & {
  timeout: string;
  costo_coperto: string;
};

/** Parses the typed options. Disabling one switch can disable others, too. */
export function optionsToStore(entered: EnteredOptions): ServiceOptions {
  const { menu_digitale_attivo } = entered;
  const self_order_attivo = menu_digitale_attivo && entered.self_order_attivo;
  const torna_sito_attivo = menu_digitale_attivo && entered.torna_sito_attivo;
  const address = entered.torna_sito_url.trim();
  return {
    ...entered,
    timeout: Math.max(30, typedWhole(entered.timeout) || 45),
    costo_coperto: Math.max(0, typedPrice(entered.costo_coperto) ?? 0),
    self_order_attivo,
    richiedi_apertura_tavolo: self_order_attivo && entered.richiedi_apertura_tavolo,
    stripe_pk: entered.stripe_pk.trim(),
    torna_sito_attivo,
    torna_sito_url: torna_sito_attivo && address && !isWeb(address) ? `https://${address}` : address,
  };
}

/** Why the options cannot be saved, with a title for the message. `undefined` if they are valid. */
export function validationError(entered: EnteredOptions): [reason: string, title: string] | undefined {
  const options = optionsToStore(entered);
  const address = entered.torna_sito_url.trim();
  if (options.torna_sito_attivo && !address)
    return [
      spoken(
        "Inserisci l'indirizzo URL del sito web oppure disattiva il bottone 'Torna al Sito'.",
        'Enter the address of the website, or switch its button off.',
      ),
      spoken('URL Mancante', 'No Address'),
    ];
  if (options.torna_sito_attivo && /^javascript:/i.test(address))
    return [
      spoken('Indirizzo URL non valido.', 'This address is not valid.'),
      spoken('Attenzione', 'Attention'),
    ];
  if (options.self_order_attivo && !options.pay_cassa && !options.pay_stripe)
    return [
      spoken(
        "Seleziona almeno un metodo di pagamento per l'Ordine dal Tavolo (es. Paga alla Cassa).",
        'Guests who order from the table need a way to pay, for instance at the till.',
      ),
      spoken('Attenzione', 'Attention'),
    ];
}

const isWeb = (address: string) => /^https?:\/\//i.test(address);
