import type { Subsystem } from '../../frame/subsystem';
import { exposeValues } from '../../ground/globals';
import { whenStoreIsLeft } from '../../ground/state';
import { COMANDE_ATTIVE_MAP } from '../order-record';
import { billSheet, chiudiModalePreconto, eseguiStampaPreconto, pending } from './bill-sheet';
import { cambiaStatoPagamento } from './payment';
import { chiudiELiberaTavolo, stampaComandaCliente, stampaPreConto } from './serving';
import { noteMarks } from './warnings';

/** What guests get on paper, what they pay, and the end of their order. */
export const bills = {
  sheets: [billSheet],
  operations: { stampaPreConto, stampaComandaCliente, chiudiELiberaTavolo, cambiaStatoPagamento },
  outside: { chiudiModalePreconto, eseguiStampaPreconto },
  ready() {
    exposeValues(pending);
    COMANDE_ATTIVE_MAP.whenSet(noteMarks);
    whenStoreIsLeft(chiudiModalePreconto);
  },
} satisfies Subsystem;
