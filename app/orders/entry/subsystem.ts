import type { Subsystem } from '../../frame/subsystem';
import './entry.css';
import { exposeValues } from '../../ground/globals';
import { hide, isDisplayed } from '../../ground/page';
import { whenStoreIsLeft } from '../../ground/state';
import { CONFIG_MENU } from '../../menu/menu-record';
import { addUnsavedCheck } from '../../shell/unsaved';
import { CONFIG_COMANDE_PREFS } from '../options/options-record';
import { COMANDE_ATTIVE_MAP, ordersTrouble } from '../order-record';
import { aggiungiAlCarrello, modificaQtaCarrello } from './adding';
import { renderCarrelloPOS } from './cart-column';
import { chiudiModaleComanda, DIALOG, whenClosed } from './closing';
import {
  assegnaUscitaManuale,
  assegnaUscitaRiga,
  chiamaUscitaKDS,
  confermaChiamataUscita,
  courseCall,
} from './courses';
import {
  cambiaCopertiComanda,
  coversKeypad,
  impostaCoperti,
  impostaCopertiManuale,
  showCovers,
} from './covers';
import { apriTavolo, drawEntryDialog } from './dialog';
import {
  keepCategoryOpen,
  renderCategoriePOS,
  renderProdottiPOS,
  selezionaCategoriaPOS,
  showSeats,
} from './dish-grid';
import { hasUnsentChanges } from './draft';
import { entry, whenEntryChanges } from './entry';
import { cambiaPostiAycePOS, getStatoAycePOS } from './formula-seats';
import { confermaRitiroPiatti, ritiraSingoloPiatto } from './pick-up';
import { checkUnconfirmedOrder, inviaComanda } from './sending';
import { takeaway } from './takeaway-values';
import {
  cambiaStatoIngrediente,
  chiudiModaleVariazioni,
  disegnaListaExtraVariazioni,
  disegnaListaIngredientiVariazioni,
  notaRigaCarrello,
  salvaVariazioniIntelligenti,
  toggleExtraVariazione,
  variations,
  variationsSheet,
} from './variations';

const sheets = [coversKeypad, courseCall, variationsSheet];

/** Closes the dialogs for taking orders, so that nothing of one store stays open in the next. */
function closeOrderDialogs() {
  hide(...sheets.map(({ id }) => id));
  chiudiModaleComanda(true);
}

/** Taking an order, at a table or at the counter. */
export const orderEntry = {
  sheets,
  operations: {
    apriTavolo,
    ritiraSingoloPiatto,
    closeOrderDialogs,
  },
  outside: {
    chiudiModaleComanda,
    cambiaCopertiComanda,
    impostaCoperti,
    impostaCopertiManuale,
    renderCategoriePOS,
    selezionaCategoriaPOS,
    renderProdottiPOS,
    aggiungiAlCarrello,
    modificaQtaCarrello,
    assegnaUscitaRiga,
    assegnaUscitaManuale,
    chiamaUscitaKDS,
    confermaChiamataUscita,
    notaRigaCarrello,
    disegnaListaIngredientiVariazioni,
    disegnaListaExtraVariazioni,
    cambiaStatoIngrediente,
    toggleExtraVariazione,
    chiudiModaleVariazioni,
    salvaVariazioniIntelligenti,
    renderCarrelloPOS,
    getStatoAycePOS,
    cambiaPostiAycePOS,
    inviaComanda,
    confermaRitiroPiatti,
  },
  ready() {
    exposeValues(entry);
    exposeValues(takeaway);
    exposeValues(variations);
    drawEntryDialog();
    whenEntryChanges(showCovers);
    whenEntryChanges(renderCarrelloPOS);
    const whileOpen = (draw: () => void) => () => isDisplayed(DIALOG) && draw();
    whenEntryChanges(showSeats);
    CONFIG_MENU.whenSet(whileOpen(keepCategoryOpen));
    for (const shown of [CONFIG_MENU, COMANDE_ATTIVE_MAP, CONFIG_COMANDE_PREFS, ordersTrouble])
      shown.whenSet(whileOpen(renderCarrelloPOS));
    whenClosed(checkUnconfirmedOrder);
    COMANDE_ATTIVE_MAP.whenSet(() => isDisplayed(DIALOG) || checkUnconfirmedOrder());
    whenStoreIsLeft(closeOrderDialogs);
    addUnsavedCheck(() => isDisplayed(DIALOG) && hasUnsentChanges());
  },
} satisfies Subsystem;
