import type { Subsystem } from '../../frame/subsystem';
import { exposeValues } from '../../ground/globals';
import { whenStoreIsLeft } from '../../ground/state';
import { CURRENT_COMANDA_TAB } from '../current-tab';
import { COMANDE_ATTIVE_MAP } from '../order-record';
import { archiviaAsportoVeloce } from './archiving';
import { renderViewAsporto, toggleProgrammatiAsporto } from './board';
import { generaCardAsporto } from './card';
import {
  apriModificaDatiAsporto,
  apriNuovoAsporto,
  avviaComandaAsporto,
  closeCustomer,
  customerSheet,
  editing,
  salvaAggiornamentoDatiAsporto,
} from './customer-sheet';
import { loadStoricoAsporto, toggleStoricoAsporto } from './history';
import { chiamaAsportoVeloce } from './kitchen-call';
import { riapriAsporto } from './opening';
import { panes } from './panes';
import { stampaPreContoVeloce } from './quick-bill';
import {
  apriCestinoAsporto,
  closeTrash,
  eliminaComandaAsporto,
  refreshTrash,
  ripristinaDaCestino,
  trashSheet,
} from './trash';

/** Takeaway and delivery orders. */
export const takeawayCounter = {
  sheets: [customerSheet, trashSheet],
  operations: { renderViewAsporto },
  outside: {
    generaCardAsporto,
    toggleProgrammatiAsporto,
    eliminaComandaAsporto,
    apriCestinoAsporto,
    ripristinaDaCestino,
    apriNuovoAsporto,
    avviaComandaAsporto,
    apriModificaDatiAsporto,
    salvaAggiornamentoDatiAsporto,
    riapriAsporto,
    stampaPreContoVeloce,
    archiviaAsportoVeloce,
    chiamaAsportoVeloce,
    toggleStoricoAsporto,
    loadStoricoAsporto,
  },
  ready() {
    exposeValues(panes);
    exposeValues(editing);
    whenStoreIsLeft(closeCustomer);
    whenStoreIsLeft(closeTrash);
    COMANDE_ATTIVE_MAP.whenSet(refreshTrash);
    CURRENT_COMANDA_TAB.whenSet((tab) => {
      if (tab === 'asporto') loadStoricoAsporto();
    });
  },
} satisfies Subsystem;
