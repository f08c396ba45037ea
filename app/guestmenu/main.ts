import { html, render } from 'lit-html';
import { expose, exposeValues } from '../ground/globals';
import { element, field, write } from '../ground/page';
import type { OpenOrder } from '../ordering/order';
import { CURRENT_LOCALE, forgetPaymentOutcome, paymentOutcome, SALA_QR, TAVOLO_QR } from './address';
import * as filter from './allergen-filter';
import * as assistance from './assistance';
import * as bill from './bill-sheet';
import * as cart from './cart';
import { connect } from './connection';
import * as customise from './customise';
import { redraw } from './drawing';
import { cambiaPostiFormulaAyce } from './formula-banner';
import {
  followMenu,
  followServiceOptions,
  followTable,
  readAllergenSheets,
  readCompanyName,
} from './guest-record';
import * as head from './head';
import * as menu from './menu';
import { COLOURS, mostraAvvisoZelu } from './notice';
import { inviaOrdineDalTavolo } from './send';
import { awaited, page } from './state';

exposeValues(page);
expose({
  ...assistance,
  ...bill,
  ...filter,
  ...cart,
  ...customise,
  ...head,
  ...menu,
  cambiaPostiFormulaAyce,
  mostraAvvisoZelu,
  inviaOrdineDalTavolo,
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

tellPaymentOutcome();
if (CURRENT_LOCALE && !CURRENT_LOCALE.includes('/')) await start();
else showNoStore();

async function start() {
  head.aggiornaBadgeTavoloUI();
  write('md-nome-locale', CURRENT_LOCALE);
  await connect();

  // All is asked for at once. The menu is drawn when the allergens of its dishes are known.
  readAllergenSheets((sheets) => {
    page.MD_CATALOGO_MAP = sheets;
    awaited.delete('sheets');
    redraw('menu');
  });
  if (SALA_QR && TAVOLO_QR) {
    awaited.add('table');
    const isKnown = () => void (awaited.delete('table') && redraw('menu'));
    const take = (order: OpenOrder | null) => {
      bill.takeOrder(order);
      isKnown();
    };
    followTable(CURRENT_LOCALE, { sala: SALA_QR, tavolo: TAVOLO_QR }, take, isKnown);
  }
  followServiceOptions(CURRENT_LOCALE, (options) => {
    if (options) page.MD_PREFS = options;
    awaited.delete('options');
    head.aggiornaBottoneTornaSitoUI();
    head.aggiornaBadgeTavoloUI();
    redraw('footer', 'cart bar', 'menu');
  });
  followMenu(CURRENT_LOCALE, (categories) => {
    page.MD_MENU = categories;
    awaited.delete('menu');
    redraw('categories', 'chips', 'menu');
  });
  const company = await readCompanyName().catch(() => undefined);
  if (!company) return;
  page.NOME_AZIENDA = company;
  write('md-nome-locale', company);
}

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

/** Tells the guest who comes back from an online payment how it has ended. */
function tellPaymentOutcome() {
  const notices: Record<string, () => void> = {
    completato: () =>
      mostraAvvisoZelu(
        html`Il pagamento online è andato a buon fine. Il tuo tavolo risulta saldato e la cassa ha ricevuto la notifica.<br /><br /><strong>Grazie e buon appetito!</strong>`,
        'Pagamento Ricevuto!',
        '✅',
      ),
    annullato: () =>
      mostraAvvisoZelu(
        "Il pagamento è stato annullato. Potrai riprovare dal bottone 'Il tuo Conto' o pagare in cassa.",
        'Pagamento Annullato',
        '⚠️',
        COLOURS.limit,
      ),
  };
  const tell = notices[paymentOutcome ?? ''];
  if (!tell) return;
  forgetPaymentOutcome();
  setTimeout(tell, 1000);
}
