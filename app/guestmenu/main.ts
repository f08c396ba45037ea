import { html, render } from 'lit-html';
import { expose, exposeValues } from '../ground/globals';
import { element, field, write } from '../ground/page';
import { pause } from '../ground/silence';
import type { Category } from '../ordering/menu';
import type { ServiceOptions } from '../ordering/service-options';
import { CURRENT_LOCALE, forgetPaymentOutcome, paymentOutcome, SALA_QR, TAVOLO_QR } from './address';
import * as filter from './allergen-filter';
import * as assistance from './assistance';
import * as bill from './bill-sheet';
import * as cart from './cart';
import { connect } from './connection';
import * as customise from './customise';
import { redraw } from './drawing';
import { cambiaPostiFormulaAyce } from './formula-banner';
import * as head from './head';
import { live } from './later';
import * as menu from './menu';
import { COLOURS, mostraAvvisoZelu } from './notice';
import * as opening from './opening-record';
import { awaited, page } from './state';

/** A network that says nothing for so long keeps the menu waiting no more. */
const PATIENCE = 8000;

const inviaOrdineDalTavolo = async () => (await live()).inviaOrdineDalTavolo();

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
if (CURRENT_LOCALE && !CURRENT_LOCALE.includes('/')) await start(CURRENT_LOCALE);
else showNoStore();

async function start(store: string) {
  head.aggiornaBadgeTavoloUI();
  write('md-nome-locale', store);
  await connect();
  const table = SALA_QR && TAVOLO_QR ? { sala: SALA_QR, tavolo: TAVOLO_QR } : undefined;

  // All is asked for at once. The menu is drawn when the allergens of its dishes are known.
  const sheets = new Promise<void>((known) =>
    opening.readAllergenSheets((sheets) => {
      page.MD_CATALOGO_MAP = sheets;
      known();
      redraw('menu');
    }),
  );
  const reads = [
    opening.readServiceOptions(store).then(takeOptions),
    opening.readMenu(store).then(takeMenu),
    table && opening.readTable(store, table).then(bill.takeOrder),
  ];
  opening.readCompanyName().then(takeCompany, console.warn);
  await Promise.race([Promise.allSettled([sheets, ...reads]), pause(PATIENCE)]);
  awaited.delete('first answers');
  redraw('menu');

  // From now on every change is heard, and what could not be read comes as well.
  const { followMenu, followServiceOptions, followTable } = await live();
  if (table) followTable(store, table, bill.takeOrder);
  followServiceOptions(store, takeOptions);
  followMenu(store, takeMenu);
}

function takeCompany(name?: string) {
  if (!name) return;
  page.NOME_AZIENDA = name;
  write('md-nome-locale', name);
}

function takeOptions(options: Partial<ServiceOptions> | undefined) {
  if (options) page.MD_PREFS = options;
  head.aggiornaBottoneTornaSitoUI();
  head.aggiornaBadgeTavoloUI();
  redraw('footer', 'cart bar', 'menu');
}

function takeMenu(categories: Category[]) {
  // What is followed begins with what has been read already.
  const isKnown = !awaited.delete('menu') && JSON.stringify(categories) === JSON.stringify(page.MD_MENU);
  if (isKnown) return;
  page.MD_MENU = categories;
  redraw('categories', 'chips', 'menu');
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
