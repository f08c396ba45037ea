import type { Subsystem } from '../frame/subsystem';
import { exposeValues } from '../ground/globals';
import { whenStoreIsLeft } from '../ground/state';
import { CONFIG_MENU } from '../menu/menu-record';
import { display } from './display-state';
import {
  apriModaleKDS,
  chiudiModaleKDS,
  drawKitchenDisplay,
  impostaPartitaKDS,
  refreshDisplay,
  renderSchermataKDS,
  renderTicketsKDSFullscreen,
  renderViewKDS,
  switchKDSView,
} from './kitchen-display';
import { ripristinaUscitaKDS, smarcaUscitaKDS, toggleStatoPiattoKDS } from './marking';
import { prepareSounds, suonaNotifica } from './notification-sounds';
import {
  apriModaleEsauritiKDS,
  chiudiModaleEsauritiKDS,
  impostaScortaKDS,
  refreshStock,
  stockPanel,
  toggleEsauritoKDS,
} from './stock-panel';

/** The kitchen display, the notification sounds, and the stock. */
export const kitchen = {
  sheets: [stockPanel],
  operations: { renderViewKDS, renderSchermataKDS },
  outside: {
    suonaNotifica,
    apriModaleKDS,
    chiudiModaleKDS,
    impostaPartitaKDS,
    switchKDSView,
    renderTicketsKDSFullscreen,
    toggleStatoPiattoKDS,
    smarcaUscitaKDS,
    ripristinaUscitaKDS,
    apriModaleEsauritiKDS,
    chiudiModaleEsauritiKDS,
    impostaScortaKDS,
    toggleEsauritoKDS,
  },
  ready() {
    exposeValues(display);
    drawKitchenDisplay();
    prepareSounds();
    CONFIG_MENU.whenSet(refreshDisplay);
    CONFIG_MENU.whenSet(refreshStock);
    whenStoreIsLeft(chiudiModaleEsauritiKDS);
    whenStoreIsLeft(chiudiModaleKDS);
  },
} satisfies Subsystem;
