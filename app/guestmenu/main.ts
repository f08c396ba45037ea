import '../ground/older-browsers';
import '../ground/webkit';
import { html, render } from 'lit-html';
import { expose, exposeValues } from '../ground/globals';
import { element, field } from '../ground/page';
import { ignoreStrayTaps } from '../shell/stray-taps';
import { closeWithEscape, keepFocusOnTop } from '../shell/top-layer';
import * as address from './address';
import * as filter from './allergen-filter';
import { normalizzaAllergeniDaDB } from './allergens';
import * as assistance from './assistance';
import { connectWayBack } from './back-button';
import * as bill from './bill-sheet';
import * as cart from './cart';
import * as customise from './customise';
import { cambiaPostiFormulaAyce } from './formula-banner';
import * as formulas from './formulas';
import * as head from './head';
import { live } from './lazy-live';
import * as menu from './menu';
import { mostraAvvisoZelu, tellNoNetwork } from './notice';
import { tellPaymentOutcome } from './payment-outcome';
import { avviaListenerTavoloAttivo, caricaCatalogoAllergeni, start } from './start';
import { page } from './state';

async function inviaOrdineDalTavolo() {
  const sending = await live().catch(tellNoNetwork);
  await sending?.inviaOrdineDalTavolo();
}

exposeValues(page);
expose({
  ...address,
  ...assistance,
  ...bill,
  ...filter,
  ...cart,
  ...customise,
  ...formulas,
  ...head,
  ...menu,
  cambiaPostiFormulaAyce,
  mostraAvvisoZelu,
  normalizzaAllergeniDaDB,
  inviaOrdineDalTavolo,
  caricaCatalogoAllergeni,
  avviaListenerTavoloAttivo,
});

const pressed: Record<string, () => void> = {
  'btn-toggle-allergeni': filter.toggleAllergeniDrawer,
  'btn-reset-allergeni': filter.resetFiltroAllergeni,
  'btn-open-cart': cart.apriModaleCarrelloCliente,
  'btn-confirm-customize': customise.confermaAggiuntaPersonalizzata,
  'btn-send-self-order': inviaOrdineDalTavolo,
  'md-btn-conto-live': bill.apriModaleContoTavolo,
  'btn-close-conto': bill.chiudiModaleContoTavolo,
  'md-btn-chiama-servizio': assistance.apriMenuChiamataCameriere,
};
for (const [id, run] of Object.entries(pressed)) element(id)?.addEventListener('click', run);
for (const cross of document.querySelectorAll('.cross'))
  cross.addEventListener('click', () => cross.closest('.shade')?.classList.add('hidden'));
field('md-search').addEventListener('input', menu.renderMenuDigitale);

ignoreStrayTaps();
keepFocusOnTop();
closeWithEscape();
connectWayBack();
tellPaymentOutcome();
const store = address.CURRENT_LOCALE;
if (store && !store.includes('/')) await start(store);
else showNoStore();

function showNoStore() {
  document.querySelector('.loading')?.remove();
  render(
    html`
      <div class="panel panel-bad">
        <h2>⚠️ Locale Non Specificato</h2>
        <p>Apri il menu dal sito web del locale oppure inquadra il QR Code sul tavolo.</p>
      </div>
    `,
    field('md-content'),
  );
}
