import { html, render } from 'lit-html';
import type { RegisterView } from '../frame/subsystem';
import { latestOnly } from '../ground/latest';
import { element, field, refill } from '../ground/page';
import { openStore, stay } from '../ground/state';
import { calendarDay, dateText, endOfDay, startOfDay } from '../shell/dates';
import { reasonOf } from '../shell/dialogs';
import { filledText, label, spoken, text } from '../shell/dictionary';
import { GRADES, type Rating, rateSuppliers } from './rating';
import { readReceipts } from './receipt-record';

const rate = async (store: string, first: string, last: string) =>
  rateSuppliers(await readReceipts(store, startOfDay(first), endOfDay(last)), text('js_sconosciuto'));

/** Shows the ratings of the open store's suppliers, from their deliveries of the chosen year. */
export async function loadAlboFornitori() {
  const store = openStore();
  if (!store) return;
  const thisYear = Number(calendarDay().slice(0, 4));
  const years = [thisYear - 1, thisYear, thisYear + 1].map(String);
  refill(
    'rating-year',
    years.map((year) => [year, year] as const),
    field('rating-year').value || String(thisYear),
  );
  const year = field('rating-year').value;
  const mine = stay;
  const show = (content: unknown) => {
    // The user may have chosen another year or store meanwhile.
    if (mine === stay && field('rating-year').value === year) render(content, element('rating-list')!);
  };

  show(html`<p class="empty">${spoken('Analisi consegne in corso...', 'Analyzing deliveries...')}</p>`);
  try {
    const ratings = await rate(store, `${year}-01-01`, `${year}-12-31`);
    show(
      ratings.length
        ? html`<ul class="ratings">${ratings.map(ratingOfYear)}</ul>`
        : html`<p class="empty">${filledText('js_nessuna_consegna_anno', [year])}</p>`,
    );
  } catch (error) {
    show(html`<p class="notice bad">${text('js_errore_analisi')} ${reasonOf(error as Error)}</p>`);
  }
}

const ratingOfYear = ({ name, total, returns, score, grade }: Rating) => html`
  <li class="card rating ${GRADES[grade].tone}">
    <h3>${name}</h3>
    <p class="chip ${GRADES[grade].tone}">${grade} ${text(GRADES[grade].label)}</p>
    <p class="muted small">${text('js_consegne_totali')} ${total}</p>
    <progress max="100" value=${score}></progress>
    <p class="small">${text('js_affidabilita')} <b>${score}%</b></p>
    ${returnsLine(returns.length, `${text('js_non_conformita')}: ${returns.map((day) => dateText(day)).join(', ')}`)}
  </li>
`;

const returnsLine = (count: number, words: string) =>
  count
    ? html`<p class="small bad">⚠️ ${count} ${words}</p>`
    : html`<p class="small ok">✅ ${text('js_zero_nc')}</p>`;

const nextRating = latestOnly();

/** Shows a store's supplier ratings in place of the group register's records. */
export async function loadSAAlboFornitori(store: string) {
  const here = stay;
  const isLatest = nextRating();
  const show = (content: unknown) => {
    // The user may have chosen another store, period or filter meanwhile.
    if (here === stay && isLatest()) render(content, element('list')!);
  };
  if (store === 'ALL') return show(html`<p class="empty">⚠️ ${text('js_seleziona_locale_albo')}</p>`);
  const [first, last] = [field('sa-reg-start'), field('sa-reg-end')];
  for (const day of [first, last]) day.value ||= calendarDay();
  const period = [dateText(first.value), dateText(last.value)];

  show(html`<p class="empty">📡 ${filledText('js_analisi_consegne', period)}</p>`);
  try {
    const ratings = await rate(store, first.value, last.value);
    show(
      ratings.length
        ? html`
            <section class="stack">
              <h2>🏆 ${text('js_rating_fornitori')} (${store})</h2>
              <ul class="ratings">${ratings.map(ratingOfPeriod)}</ul>
            </section>
          `
        : html`<p class="empty">${text('js_nessuna_consegna_periodo')}</p>`,
    );
  } catch (error) {
    show(html`<p class="notice bad">${text('js_errore_db')} ${reasonOf(error as Error)}</p>`);
  }
}

const ratingOfPeriod = ({ name, total, returns, score, grade }: Rating) => html`
  <li class="card rating ${GRADES[grade].tone}">
    <h3>${name}</h3>
    <p class="rating-grade ${GRADES[grade].tone}"><b>${grade}</b> ${score}%</p>
    <p class="muted small">${text('js_consegne_analizzate')} ${total}</p>
    ${returnsLine(returns.length, text('js_nc_resi'))}
  </li>
`;

/** The tab of the store's register that shows the ratings of its suppliers. */
export const ratingView: RegisterView = {
  id: 'fornitori',
  tab: { id: 'btn-reg-fornitori', icon: '🏆', name: 'reg_tab_fornitori' },
  content: html`
    <header class="toolbar">
      <div class="push">
        <h2>${label('reg_qualifica_fornitori')}</h2>
        <p class="muted small">${label('reg_analisi_resi')}</p>
      </div>
      <select id="rating-year" data-i18n-label="reg_anno" @change=${loadAlboFornitori}></select>
    </header>
    <div id="rating-list"></div>
  `,
  ofPeriod: false,
  load: loadAlboFornitori,
};
