import type { Subsystem } from '../../frame/subsystem';
import { exposeValues } from '../../ground/globals';
import { whenStoreIsLeft } from '../../ground/state';
import { chiudiModaleComanda } from './closing';
import { entry } from './entry';
import { takeaway } from './takeaway-values';

/** Taking an order, at a table or at the counter. */
export const orderEntry = {
  operations: {
    closeOrderDialogs: () => void chiudiModaleComanda(true),
  },
  outside: {
    chiudiModaleComanda,
  },
  ready() {
    exposeValues(entry);
    exposeValues(takeaway);
    whenStoreIsLeft(() => void chiudiModaleComanda(true));
  },
} satisfies Subsystem;
