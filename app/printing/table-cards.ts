import { html, nothing, render } from 'lit-html';
import { nameOnPaper } from '../company/name-on-paper';
import { field } from '../ground/page';
import { openStore } from '../ground/state';
import { knownRooms } from '../orders/room/rooms-record';
import { showCustomAlert, showFailure } from '../shell/dialogs';
import { spoken, text } from '../shell/dictionary';
import { guestAddress, hostOutOfReach } from './guest-address';
import cardStyle from './table-cards.css?inline';

interface TableCard {
  sala: string;
  tavolo: string;
  /** QR code as data URL. */
  code: string;
}

/** The texts that invite guests to scan the QR code on their table's card. */
const INVITATIONS = {
  toRead: [
    '📖 MENU DIGITALE',
    'Inquadra il QR Code con la fotocamera per consultare il nostro Menu Digitale aggiornato e verificare gli ingredienti e gli allergeni.',
  ],
  toOrder: [
    '📱 MENU & ORDINA QUI',
    'Inquadra il QR Code con la fotocamera per sfogliare il Menu, consultare gli allergeni e ordinare comodamente dal tuo tavolo!',
  ],
};

/** Opens a tab with a printable card for each table, whose QR code opens the menu for that table. */
export async function stampaQRTavoli() {
  const store = openStore();
  if (!store) return;
  const rooms = await knownRooms(store);
  if (!rooms.length)
    return showCustomAlert(
      spoken(
        html`Prima di generare i QR Code, configura almeno una Sala e i relativi tavoli!`,
        html`Set up a room and its tables before you make their QR codes!`,
      ),
      spoken('Nessun Tavolo', 'No table'),
      '⚠️',
    );
  // Read the switch in the dialog: the user may have changed the option without saving it yet.
  const call = field('option-self_order_attivo').checked ? INVITATIONS.toOrder : INVITATIONS.toRead;
  // Open the tab before the slow work: later the browser would block it.
  const tab = window.open('', '_blank');
  if (!tab)
    return showCustomAlert(
      spoken(
        html`Abilita i pop-up nel browser per aprire la pagina di stampa dei QR Code.`,
        html`Allow pop-ups in the browser to open the page with the QR codes.`,
      ),
      spoken('Pop-up Bloccato', 'Pop-up blocked'),
      '⚠️',
    );
  try {
    const tables = rooms.flatMap(({ nome, tavoli }) => tavoli.map((tavolo) => ({ sala: nome, tavolo })));
    const [company, cards] = await Promise.all([nameOnPaper(store), withCodes(store, tables)]);
    showCards(tab, company, cards, call);
  } catch (error) {
    console.warn(error);
    tab.close();
    return showFailure(text('js_errore'), error);
  }
}

async function withCodes(store: string, tables: Omit<TableCard, 'code'>[]): Promise<TableCard[]> {
  const { toString: drawn } = await import('qrcode');
  return Promise.all(
    tables.map(async (table) => {
      const picture = await drawn(guestAddress(store, table), { type: 'svg', margin: 2 });
      return { ...table, code: `data:image/svg+xml,${encodeURIComponent(picture)}` };
    }),
  );
}

function showCards(tab: Window, company: string, cards: TableCard[], [call, description]: string[]) {
  const page = tab.document;
  const host = hostOutOfReach();
  page.documentElement.lang = 'it';
  page.title = `Segnatavoli QR Code - ${company}`;
  const style = page.createElement('style');
  style.textContent = cardStyle;
  page.head.append(style);
  render(
    html`
      <header>
        <h1>🖨️ Segnatavoli QR Code Pronti per la Stampa</h1>
        <p>Ogni QR Code contiene già l'indicazione automatica della Sala e del Numero del Tavolo.</p>
        ${host ? html`<p class="warning" role="alert">${unreachableWarning(host)}</p>` : nothing}
        <button type="button" @click=${() => tab.print()}>🖨️ STAMPA ORA (Formato A4)</button>
      </header>
      <main>
        ${cards.map(
          ({ sala, tavolo, code }) => html`
            <article>
              <h2>${company}</h2>
              <p class="room">${sala}</p>
              <p class="table">TAVOLO ${tavolo}</p>
              <img src=${code} alt="QR Tavolo ${tavolo}" width="180" height="180" />
              <p class="call">${call}</p>
              <p>${description}</p>
            </article>
          `,
        )}
      </main>
    `,
    page.body,
  );
}

const unreachableWarning = (host: string) =>
  spoken(
    html`⚠️ Questi codici portano a <b>${host}</b>, che nessun telefono può raggiungere. Apri l'applicazione all'indirizzo che il server ha in rete, o avvia il server con <b>Zelu_MENU_DOMAIN</b>, e poi stampali.`,
    html`⚠️ These codes lead to <b>${host}</b>, which no phone can reach. Open the application at the server's address in the network, or start the server with <b>Zelu_MENU_DOMAIN</b>, and then print them.`,
  );

/** Opens the menu as guests see it at a table. Orders made there are real. */
export function apriAnteprimaMenuDigitale() {
  const store = openStore();
  if (store) window.open(guestAddress(store, { sala: 'Sala Test', tavolo: '1' }), '_blank');
}

/** Opens the menu as guests see it from the store's website. */
export function apriAnteprimaMenuNoQR() {
  const store = openStore();
  if (store) window.open(guestAddress(store), '_blank');
}
