import { html, render, type TemplateResult } from 'lit-html';
import type { StoreCard } from '../frame/subsystem';
import { operations } from '../ground/operations';
import { element } from '../ground/page';
import { whenStoreIsLeft } from '../ground/state';
import { label, spokenLabel } from '../shell/dictionary';
import { gasHubFields } from './module-switches';

interface Card {
  id: StoreCard;
  heading: TemplateResult;
  /** This subsystem's own fields, shown above the content that another subsystem provides. */
  head?: TemplateResult;
  /** Runs each time the user unfolds this card of a store's configuration. */
  opened?: () => void;
}

/** The cards of a store's configuration. Other subsystems provide most of their content. */
const CARDS: Card[] = [
  { id: 'card-config-turni', heading: html`⏱️ ${label('opt_orari_turni_testo')}` },
  {
    id: 'card-config-checklist',
    heading: html`✅ ${label('opt_check_op_testo')}`,
    opened: () => operations.renderChecklistAdmin(),
  },
  {
    id: 'card-config-prodotti',
    heading: html`🥩 <span>${label('opt_prod_audit_testo')}<span id="heading-minibar" class="hidden">: Minibar</span></span>`,
  },
  {
    id: 'card-config-macchinari',
    heading: html`<span id="heading-macchinari"></span>`,
  },
  { id: 'loc-config-merci-card', heading: html`📦 ${label('opt_conf_ricevimento_testo')}` },
  { id: 'loc-config-laundry-card', heading: html`🧺 ${label('opt_conf_laundry_testo')}` },
  { id: 'loc-config-gas-card', heading: html`💨 ${label('opt_conf_gas_testo')}`, head: gasHubFields },
  {
    id: 'loc-config-olio-card',
    heading: html`🛢️ ${spokenLabel('Config. Smaltimento Oli', 'Used Oil Disposal')}`,
    opened: () => operations.loadOlioConfigAdmin(),
  },
  { id: 'loc-config-pulizie-card', heading: html`🧹 ${label('opt_conf_pulizie_testo')}` },
  {
    id: 'loc-config-stampanti-card',
    heading: html`🖨️ ${spokenLabel('Configurazione Stampanti (Rete IP)', 'Printers (IP Network)')}`,
    opened: () => {
      operations.loadPrintersConfig();
      operations.showPrintQueue();
    },
  },
];

export const storeCards = html`<div id="store-cards" class="stack"></div>`;

/** Calls the function `opened` of each unfolded card: the card may still show the previous store. */
export function refreshUnfolded() {
  for (const { id, opened } of CARDS) if (element<HTMLDetailsElement>(id)!.open) opened?.();
}

/** Removes unsaved text that the user has typed for the previous store. */
function clearTypedText() {
  // Skip unchanged fields: once a script has set a field's value, the field no longer shows a new `defaultValue`.
  for (const field of element('store-cards')!.querySelectorAll<HTMLInputElement>(
    '[type="text"], [type="number"]',
  ))
    if (field.value !== field.defaultValue) field.value = field.defaultValue;
}

/** Draws the cards of a store's configuration. Other subsystems provide their content. */
export function drawStoreCards(contents: Record<StoreCard, TemplateResult>) {
  const unfolded =
    ({ opened }: Card) =>
    (event: Event) => {
      if ((event.currentTarget as HTMLDetailsElement).open) opened?.();
    };
  render(
    CARDS.map(
      (card) => html`
        <details id=${card.id} class="fold" @toggle=${unfolded(card)}>
          <summary>${card.heading}</summary>
          <div class="stack">${card.head} ${contents[card.id]}</div>
        </details>
      `,
    ),
    element('store-cards')!,
  );
  whenStoreIsLeft(clearTypedText);
}
