import { html, nothing } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { repeat } from 'lit-html/directives/repeat.js';
import { LAST_DAY } from '../../register/period';
import { spoken, text } from '../../shell/dictionary';
import { autoSaveWorkflow, openPhase } from '../signing/opened-phase';
import './minibar.css';
import { hasExpiry, inFridge, isFull, type Minibar, type MinibarLot, type MinibarProduct } from './minibar';

/** Changes the pieces of one product in the open room's minibar. */
function changeLots(name: string, how: (lots: MinibarLot[], product: MinibarProduct) => unknown) {
  const open = openPhase.value;
  const product = Object.entries(open?.minibar ?? {}).find(([of]) => of === name)?.[1];
  if (!product || open?.isBeingSigned) return;
  how(product.lots, product);
  autoSaveWorkflow();
}

const changeLot = (name: string, place: number, changed: Partial<MinibarLot>) =>
  changeLots(name, (lots) => lots[place] && Object.assign(lots[place], changed));

/** Adds a piece of a product to the minibar, unless the minibar already holds enough of them. */
export const addMinibarLot = (name: string) =>
  changeLots(
    name,
    (lots, product) =>
      isFull(product) || lots.push({ lotto: '', scadenza: '', consumed: false, isNew: true, error: false }),
  );

export const removeMinibarLot = (name: string, place: number) =>
  changeLots(name, (lots) => lots.splice(place, 1));

/** Marks a piece as taken by the guest. */
export const consumeMinibarLot = (name: string, place: number) => changeLot(name, place, { consumed: true });

export const undoConsumeMinibarLot = (name: string, place: number) =>
  changeLot(name, place, { consumed: false });

export const updateMinibarInput = (name: string, place: number, field: 'lotto' | 'scadenza', value: string) =>
  changeLot(name, place, { [field]: value, error: false });

/** The minibar in a room's open phase: what the guest has taken, and the refills. */
export const minibarSection = (minibar: Minibar) => {
  const products = Object.entries(minibar);
  if (!products.length) return nothing;
  return html`
    <section class="stack">
      <header>
        <h2>${spoken('🍹 Gestione Minibar & Consumi', '🍹 Minibar & Consumption')}</h2>
        <p class="muted small">
          ${spoken(
            "Scarica le consumazioni e aggiungi le nuove ricariche con il relativo lotto per l'HACCP.",
            'Mark what was consumed, and add refills with their batch for HACCP.',
          )}
        </p>
      </header>
      ${products.map(([name, product]) => productBlock(name, product))}
    </section>
  `;
};

const productBlock = (name: string, product: MinibarProduct) => html`
  <article class="minibar-product">
    <header class="toolbar">
      <div class="push">
        <h3>${name}</h3>
        <p class="muted small">
          ${spoken('Dotazione', 'Full Stock')}: ${product.maxQty} | ${spoken('In Frigo', 'In Fridge')}: ${inFridge(product).length}
        </p>
      </div>
      <button
        type="button"
        class="btn btn-quiet"
        aria-label="${spoken('Carico (Aggiungi)', 'Refill (Add)')}: ${name}"
        ?disabled=${isFull(product)}
        @click=${(event: Event) => refill(name, event)}
      >${spoken('➕ CARICO (Aggiungi)', '➕ REFILL (Add)')}</button>
    </header>
    ${
      product.lots.length
        ? html`<ul class="list">${repeat(
            product.lots,
            (lot) => lot,
            (lot, place) => lotRow(name, lot, place),
          )}</ul>`
        : html`<p class="muted small">${spoken('Frigorifero vuoto. Esegui il primo carico.', 'The fridge is empty. Make the first refill.')}</p>`
    }
  </article>
`;

/** Adds a refilled piece to the minibar, and focuses the field for its batch number. */
function refill(name: string, { currentTarget }: Event) {
  const product = (currentTarget as Element).closest('article')!;
  addMinibarLot(name);
  product.querySelector<HTMLElement>('li:last-child input')?.focus();
}

function lotRow(name: string, lot: MinibarLot, place: number) {
  const { lotto, scadenza, consumed, isNew } = lot;
  if (consumed)
    return html`
      <li class="piece taken">
        <span class="push">❌ <s>Lotto: ${lotto || '?'} | Scad: ${scadenza || '?'}</s></span>
        <button type="button" class="btn btn-quiet" @click=${() => undoConsumeMinibarLot(name, place)}>
          ${text('js_annulla_btn')}
        </button>
      </li>
    `;
  const field = (which: 'lotto' | 'scadenza', caption: string, type: string) => html`
    <input
      type=${type}
      max=${LAST_DAY}
      autocomplete="off"
      placeholder=${caption}
      aria-label="${caption}: ${name}"
      aria-invalid=${Boolean(lot.error) && !(which === 'lotto' ? lotto.trim() : hasExpiry(lot))}
      .value=${live(lot[which])}
      @input=${(event: Event) => updateMinibarInput(name, place, which, (event.target as HTMLInputElement).value)}
    />
  `;
  const [sign, hint, press] = isNew
    ? (['🗑️', spoken('Annulla Carico', 'Undo Refill'), removeMinibarLot] as const)
    : ([
        '🔽 Scarico',
        spoken('Segna consumato dal cliente', 'Mark as taken by the guest'),
        consumeMinibarLot,
      ] as const);
  return html`
    <li class="piece" ?data-lacks=${lot.error}>
      <span aria-hidden="true">${isNew ? '🆕' : '✔️'}</span>
      ${field('lotto', text('js_lotto'), 'text')} ${field('scadenza', text('js_scadenza'), 'date')}
      <button type="button" class="btn btn-quiet" title=${hint} aria-label="${sign} ${hint}: ${name} ${lotto}" @click=${() => press(name, place)}>
        ${sign}
      </button>
    </li>
  `;
}
