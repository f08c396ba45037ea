import { html, nothing } from 'lit-html';
import { field, write } from '../../ground/page';
import { readLaundries } from '../../hotel/laundry/catalogue-record';
import type { ItemCounts, Movement } from '../../hotel/laundry/linen-stock';
import { dateAndTimeText, startOfDay } from '../../shell/dates';
import { type Message, showCustomAlert } from '../../shell/dialogs';
import { label, spoken, type TextKey, text } from '../../shell/dictionary';
import type { Company } from './company';
import { figure } from './figure';
import { type CompanyLinen, companyLinen, EMPTY_BOOK, sumOf } from './linen';
import { readBook, readLatest } from './linen-book';

interface LinenFigure {
  value: string;
  box: string;
  caption: TextKey;
  icon: string;
  /** `true`: shows "OFF" if the company has no laundry of its own. `false`: shows "OFF" if it uses no outside one. */
  ofHub: boolean;
  count: (linen: CompanyLinen) => number;
  title: () => string;
  detail: (linen: CompanyLinen) => unknown[];
  none: () => string;
}

const FIGURES: LinenFigure[] = [
  {
    value: 'park-laundry-pulito',
    box: 'laundry-kpi-pulito-box',
    caption: 'cr_laundry_pulito',
    icon: '🧺',
    ofHub: true,
    count: ({ hub, stores }) => sumOf([...hub, ...stores], 'pulito'),
    title: () =>
      spoken('Giacenze Pulito HUB e in uso nei Locali', 'Clean Linen in the Hub and in Use in the Stores'),
    detail: ({ hub, stores }) => [
      ...hub
        .filter(({ pulito }) => pulito > 0)
        .map((place) =>
          line(
            `👑 ${spoken('Hub Centrale', 'Central Hub')} (${place.name})`,
            place.pulito,
            place.dettaglioPulito,
          ),
        ),
      ...stores
        .filter(({ name, pulito }) => pulito > 0 && withLinen.has(name))
        .map((store) =>
          line(`📍 ${spoken('Unità', 'Store')}: ${store.name}`, store.pulito, store.dettaglioPulito),
        ),
    ],
    none: () =>
      spoken(
        'Nessun capo pulito registrato nelle unità operative attive.',
        'No clean linen recorded in the active stores.',
      ),
  },
  {
    value: 'park-laundry-sporco',
    box: 'laundry-kpi-sporco-box',
    caption: 'cr_laundry_sporco_hub',
    icon: '🧺',
    ofHub: true,
    count: ({ hub }) => sumOf(hub, 'sporco'),
    title: () =>
      `${spoken('Giacenza Sporco in Hub', 'Dirty Linen in the Hub')}: ${sumOf(linen?.hub ?? [], 'sporco')} ${text('js_gas_pz')}`,
    detail: ({ hub, senders, toHub }) => [
      ...hub
        .filter(({ sporco }) => sporco > 0)
        .map((place) =>
          line(
            spoken("🔴 Giacenza FISICA attuale nell'HUB", '🔴 In the HUB right now'),
            place.sporco,
            place.dettaglioSporco,
          ),
        ),
      sumOf(hub, 'sporco') > 0
        ? []
        : html`<li>${spoken("L'Hub è attualmente vuoto da capi sporchi.", 'There is no dirty linen in the hub.')}</li>`,
      heading(spoken('Storico Ricezione (Da dove sono arrivati):', 'Received so far, by sender:')),
      ...senders.map(([sender, pieces]) => line(`📍 ${from()}: ${sender}`, pieces)),
      ...loads(spoken('📋 ULTIMI 4 CARICHI RICEVUTI:', '📋 LAST 4 LOADS RECEIVED:'), toHub),
    ],
    none: () => '',
  },
  {
    value: 'park-laundry-scarti',
    box: 'laundry-kpi-scarti-box',
    caption: 'cr_laundry_scarti',
    icon: '⚠️',
    ofHub: true,
    count: ({ places }) => sumOf(places, 'scarti'),
    title: () => spoken('Scarti e Danni dichiarati', 'Linen Discarded or Damaged'),
    detail: ({ places }) =>
      places
        .filter(({ scarti }) => scarti > 0)
        .map(({ name, scarti, dettaglioScarti }) =>
          line(`📍 ${spoken('Segnalati da', 'Reported by')}: ${name}`, scarti, dettaglioScarti),
        ),
    none: () => spoken('Nessun capo scartato o danneggiato.', 'No linen discarded or damaged.'),
  },
  {
    value: 'park-laundry-uscito',
    box: 'laundry-kpi-uscito-box',
    caption: 'cr_laundry_sporco_ext',
    icon: '🚚',
    ofHub: false,
    count: ({ outside }) => sumOf(outside, 'sporco'),
    title: () => spoken('Giacenza Sporco Esterno (Da Lavare)', 'Linen Out for Washing'),
    detail: ({ outside }) =>
      outside
        .filter(({ sporco }) => sporco > 0)
        .map(({ name, sporco, dettaglioSporco }) =>
          line(`🏭 ${spoken('Inviati A', 'Sent to')}: ${name}`, sporco, dettaglioSporco),
        ),
    none: () =>
      spoken('Nessuna giacenza di sporco presso fornitori esterni.', 'No dirty linen at outside laundries.'),
  },
  {
    value: 'park-laundry-entrato',
    box: 'laundry-kpi-entrato-box',
    caption: 'cr_laundry_rientrato',
    icon: '✨',
    ofHub: false,
    count: ({ places }) => sumOf(places, 'entratoEsterno'),
    title: () => spoken('Pulito Rientrato OGGI', 'Clean Linen Back TODAY'),
    detail: ({ outside, fromOutside }) => [
      ...outside
        .filter(({ entratoEsterno }) => entratoEsterno > 0)
        .map(
          ({ name, entratoEsterno }) =>
            html`<li><p>🏭 ${from()}: ${name}</p><b>${entratoEsterno} ${text('js_gas_pz')} ${spoken('Oggi', 'Today')}</b></li>`,
        ),
      ...loads(spoken('📋 ULTIMI CARICHI RIENTRATI:', '📋 LAST LOADS BACK:'), fromOutside, true),
    ],
    none: () =>
      spoken(
        'Nessun capo pulito rientrato oggi da fornitori esterni.',
        'No clean linen came back from outside laundries today.',
      ),
  },
];

/** The linen at the last refresh. `withLinen`: the stores that use the linen module. */
let linen: CompanyLinen | undefined;
let withLinen = new Set<string>();

/** The figures that tell where the company's linen is. */
export const linenFigures = html`
  <section class="card stack">
    <h2>🧺 ${label('cr_laundry_titolo')}</h2>
    <div class="park-figures">${FIGURES.map((one) => figure({ ...one, open: () => openLinen(one) }))}</div>
  </section>
`;

/** Computes where the linen is. If that takes long, it lets the `headline` figures load first. */
export async function readLinen(listed: Promise<Company['stores']>, headline: Promise<unknown>) {
  const [{ main_hub, destinations }, stores, latest] = await Promise.all([
    readLaundries().catch(() => ({ main_hub: '', destinations: [] })),
    listed,
    readLatest(),
  ]);
  const company = {
    hub: main_hub,
    stores: stores.map(({ id }) => id),
    today: startOfDay(),
    unknown: text('js_sconosciuto'),
  };
  const isUsed = main_hub !== '' || destinations.length > 0;
  const found = companyLinen(isUsed ? await readBook(company, latest, headline) : EMPTY_BOOK, company);
  return { found, main_hub, destinations, stores };
}

export function showLinen({ found, main_hub, destinations, stores }: Awaited<ReturnType<typeof readLinen>>) {
  linen = found;
  withLinen = new Set(stores.filter(({ features }) => features?.hotel_laundry).map(({ id }) => id));
  for (const { value, box, ofHub, count } of FIGURES) {
    const isOn = ofHub ? main_hub !== '' : destinations.length > 0;
    field<HTMLButtonElement>(box).disabled = !isOn;
    write(value, isOn ? String(count(found)) : 'OFF');
  }
}

function openLinen({ title, icon, detail, none }: LinenFigure) {
  if (!linen) return;
  const lines = detail(linen).flat();
  const content: Message = lines.length ? html`<ul class="park-list">${lines}</ul>` : html`${none()}`;
  showCustomAlert(content, title(), icon, text('js_ok_btn'));
}

const from = () => spoken('Da', 'From');

const heading = (words: string) => html`<li><b>${words}</b></li>`;

/**
 * A line with a number of linen pieces. If `items` are given, the user can unfold it to see the number of each item.
 */
const line = (words: string, pieces: number, items?: ItemCounts) => html`
  <li>
    ${items ? html`<details><summary>${words}</summary>${itemList(items)}</details>` : html`<p>${words}</p>`}
    <b>${pieces} ${text('js_gas_pz')}</b>
  </li>
`;

function itemList(items: ItemCounts) {
  const held = [...items].filter(([, count]) => count > 0).sort(([one], [other]) => (one < other ? -1 : 1));
  if (!held.length) return html`<p class="small">${spoken('Nessun dettaglio specifico.', 'No details.')}</p>`;
  return html`
    <p class="small"><b>${spoken('Dettaglio Giacenza:', 'Items:')}</b></p>
    ${held.map(([name, count]) => html`<p class="small">${name} x${count}</p>`)}
  `;
}

const loads = (words: string, movements: Movement[], withReceiver = false) =>
  movements.length ? [heading(words), ...movements.map((one) => load(one, withReceiver))] : [];

const load = ({ timestamp, from: sender, to, items }: Movement, withReceiver: boolean) => html`
  <li>
    <p>
      <small>📅 ${dateAndTimeText(timestamp)}</small><br />
      📍 ${from()}: ${sender || 'N/D'} ${withReceiver ? html`➡️ ${to || 'N/D'}` : nothing}<br />
      <small>
        ${items.length ? items.map(({ nome, quantita }) => `${nome} (x${quantita})`).join(', ') : spoken('Nessun dettaglio salvato.', 'No detail saved.')}
      </small>
    </p>
  </li>
`;
