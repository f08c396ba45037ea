import type { Subsystem } from '../../frame/subsystem';
import { exposeValues } from '../../ground/globals';
import { whenStoreIsLeft } from '../../ground/state';
import { COMANDE_ATTIVE_MAP } from '../order-record';
import { chiudiELiberaTavolo, stampaComandaCliente, stampaPreConto } from './bill-actions';
import { billSheet, chiudiModalePreconto, eseguiStampaPreconto, pending } from './bill-sheet';
import { cambiaStatoPagamento } from './payment';
import { rememberDisplays } from './warnings';

/** Printing bills, recording payments, and closing orders. */
export const bills = {
  sheets: [billSheet],
  operations: { stampaPreConto, stampaComandaCliente, chiudiELiberaTavolo, cambiaStatoPagamento },
  outside: { chiudiModalePreconto, eseguiStampaPreconto },
  ready() {
    exposeValues(pending);
    COMANDE_ATTIVE_MAP.whenSet(rememberDisplays);
    whenStoreIsLeft(chiudiModalePreconto);
  },
} satisfies Subsystem;
