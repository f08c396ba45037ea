import type { Subsystem } from '../frame/subsystem';
import { exposeValues } from '../ground/globals';
import { hide } from '../ground/page';
import { whenStoreIsLeft } from '../ground/state';
import { calcolaPrezzoComponibile } from '../ordering/composed';
import { stationOf } from '../ordering/menu';
import type { OrderLine } from '../ordering/order';
import {
  apriModificaCategoria,
  categoryDialog,
  indiceCategoriaInModifica,
  salvaModificaCategoria,
} from './category-dialog';
import { addCategoriaMenu, toggleCampiAyceNuovaCat } from './category-form';
import { type PressedDish, placeOf, placeOfDish } from './changes';
import {
  aggiornaMetaGruppoComp,
  aggiornaSupplementoOpzioneComp,
  aggiungiGruppoComponibileAdmin,
  aggiungiOpzioneGruppoComp,
  caricaMateriePrimeCatalogo,
  filtraSelectMateriaPrimaComp,
  renderGruppiComponibileAdmin,
  rimuoviGruppoComponibileAdmin,
  rimuoviOpzioneGruppoComp,
} from './choice-groups';
import {
  apriGestioneComponibileMenu,
  clonaConfigComponibileAdmin,
  compositionDialog,
  salvaConfigComponibileAdmin,
} from './composition';
import { composition } from './composition-state';
import { descriptionDialog, modificaDescrizioneProdottoMenu } from './description-dialog';
import { renderProdottiMenu, rimuoviProdottoMenu, toggleTipoProdottoAyce } from './dish-column';
import {
  eliminaCategoriaMenu,
  menuEditor,
  openConfiguraProdotti,
  refreshEditor,
  renderCategorieMenu,
  selezionaCategoria,
} from './editor';
import {
  aggiungiNuovoExtra,
  aggiungiVarianteImpasto,
  apriGestioneExtraCategoria,
  chiudiModaleExtraCategoria,
  disegnaListaExtraCategoria,
  extended,
  extras,
  extrasDialog,
  rimuoviExtraDallaLista,
  salvaExtraCategoria,
} from './extras';
import { salvaConfigAyceCategoria } from './formula-banner';
import { apriImportazioneProdotto, importDialog, salvaProdottoImportato } from './import';
import { CONFIG_MENU, caricaConfigMenu, isMenuRead } from './menu-record';
import { modificaPrezzoProdottoMenu, priceDialog, priced, salvaModificaPrezzo } from './price-dialog';
import {
  apriGestioneRicettaMenu,
  chiudiModaleGestioneRicetta,
  disegnaListaRicettaEssenziali,
  protectedDish,
  recipe,
  recipeDialog,
  salvaIngredientiEssenziali,
  toggleIngredienteEssenziale,
} from './recipe-dialog';
import { saveMenuConfigToDB } from './saving';
import { selection } from './selection';

const sheets = [
  menuEditor,
  categoryDialog,
  importDialog,
  priceDialog,
  descriptionDialog,
  recipeDialog,
  extrasDialog,
  compositionDialog,
];

const placeOfCategory = (dish: PressedDish | undefined) =>
  dish ? placeOf(CONFIG_MENU.value, dish.category) : null;
const placeInCategory = (dish: PressedDish | undefined) =>
  dish ? placeOfDish(CONFIG_MENU.value, dish) : null;

/** The editor for a store's menu. */
export const menu = {
  sheets,
  operations: { openConfiguraProdotti },
  outside: {
    getPartitaPiatto: (id: string, line?: OrderLine) => stationOf(CONFIG_MENU.value, id, line),
    get indiceCategoriaAttiva() {
      return selection.position;
    },
    get indiceCategoriaInModifica() {
      return indiceCategoriaInModifica();
    },
    get indiceCategoriaPrezzo() {
      return placeOfCategory(priced);
    },
    get indiceProdottoPrezzo() {
      return placeInCategory(priced);
    },
    get indiceCategoriaRicetta() {
      return placeOfCategory(protectedDish);
    },
    get indiceProdottoRicetta() {
      return placeInCategory(protectedDish);
    },
    get indiceCategoriaExtra() {
      return extended ? placeOf(CONFIG_MENU.value, extended) : null;
    },
    caricaConfigMenu,
    saveMenuConfigToDB,
    toggleCampiAyceNuovaCat,
    addCategoriaMenu,
    renderCategorieMenu,
    selezionaCategoria,
    apriModificaCategoria,
    salvaModificaCategoria,
    eliminaCategoriaMenu,
    salvaConfigAyceCategoria,
    renderProdottiMenu,
    apriImportazioneProdotto,
    salvaProdottoImportato,
    toggleTipoProdottoAyce,
    modificaPrezzoProdottoMenu,
    salvaModificaPrezzo,
    modificaDescrizioneProdottoMenu,
    apriGestioneRicettaMenu,
    disegnaListaRicettaEssenziali,
    toggleIngredienteEssenziale,
    chiudiModaleGestioneRicetta,
    salvaIngredientiEssenziali,
    rimuoviProdottoMenu,
    apriGestioneExtraCategoria,
    disegnaListaExtraCategoria,
    aggiungiNuovoExtra,
    aggiungiVarianteImpasto,
    rimuoviExtraDallaLista,
    salvaExtraCategoria,
    chiudiModaleExtraCategoria,
    calcolaPrezzoComponibile,
    caricaMateriePrimeCatalogo,
    apriGestioneComponibileMenu,
    aggiungiGruppoComponibileAdmin,
    rimuoviGruppoComponibileAdmin,
    aggiornaMetaGruppoComp,
    filtraSelectMateriaPrimaComp,
    aggiungiOpzioneGruppoComp,
    rimuoviOpzioneGruppoComp,
    aggiornaSupplementoOpzioneComp,
    clonaConfigComponibileAdmin,
    renderGruppiComponibileAdmin,
    salvaConfigComponibileAdmin,
  },
  ready() {
    exposeValues(recipe);
    exposeValues(extras);
    exposeValues(composition);
    for (const shown of [CONFIG_MENU, isMenuRead]) shown.whenSet(refreshEditor);
    whenStoreIsLeft(() => hide(...sheets.map(({ id }) => id)));
  },
} satisfies Subsystem;
