import { html, nothing } from 'lit-html';
import { isUnknown } from '../ground/stored';
import { type FormulaState, freeCovers } from '../ordering/formulas';
import { euro } from '../shell/prices';
import { redraw } from './drawing';
import { chooseSeats, drinksTaken, type getStatoAyceTavolo } from './formulas';

export type TableFormulas = ReturnType<typeof getStatoAyceTavolo>;

/** Whether all guests at the table have already chosen other formulas. */
export const isBlocked = ({ postiEffettivi }: FormulaState, { list, coperti }: TableFormulas) =>
  postiEffettivi === 0 && freeCovers(list, coperti) === 0;

/** How many of the drinks included in a formula can still be chosen. */
export const drinksLeft = (formula: FormulaState) =>
  Math.max(0, formula.postiEffettivi - drinksTaken(formula));

export function cambiaPostiFormulaAyce(formula: string, change: 1 | -1) {
  if (chooseSeats(formula, change)) redraw('menu', 'cart bar');
}

export const formulaBanner = (formula: FormulaState, table: TableFormulas) => html`
  <aside class="formula">
    <p class="formula-title">
      <strong>♾️ FORMULA ALL YOU CAN EAT</strong> <span class="formula-price">${euro(formula.prezzo)} / pers.</span>
    </p>
    <p>Prezzo fisso unico • 1 piatto Food a persona per giro • Extra a parte • 1 bibita inclusa solo nel 1° giro.</p>
    ${seatRow(formula, table)} ${formula.postiEffettivi > 0 ? drinkLine(formula) : nothing}
    ${
      formula.inAttesaConsegna
        ? html`<p class="formula-note">⏳ Ordine in corso — Potrai ordinare il giro successivo non appena il cameriere avrà consegnato i piatti al tavolo.</p>`
        : nothing
    }
  </aside>
`;

function seatRow(formula: FormulaState, table: TableFormulas) {
  const { nome, postiDb, postiEffettivi, giriInviati } = formula;
  const free = freeCovers(table.list, table.coperti);
  if (isUnknown(formula.prezzo))
    return html`<p class="formula-note">🔒 Chiedi il prezzo al personale, che attiva la formula per te.</p>`;
  if (isBlocked(formula, table))
    return html`<p class="formula-note">🔒 Tutti i coperti del tavolo (${table.coperti}) hanno già attivato altre formule. Non è possibile cambiare formula.</p>`;
  // All guests have a seat in a formula, and this formula's seats were already sent: none can be added or removed.
  if (postiDb > 0 && free === 0 && postiEffettivi === postiDb)
    return html`
      <p class="formula-seats">
        <span>🔒 Formula attiva per ${postiDb} ${postiDb === 1 ? 'persona' : 'persone'} (Prezzo fisso già applicato)</span>
        <strong>Giro #${giriInviati + 1}</strong>
      </p>
    `;
  return html`
    <div class="formula-seats">
      <span>${
        postiDb > 0
          ? `👥 Coperti Formula (${postiDb} attivi • ${free} liberi al tavolo):`
          : `👥 Quante persone scelgono questa formula? (${free} liberi):`
      }</span>
      ${stepper(postiEffettivi, (change) => cambiaPostiFormulaAyce(nome, change), `Persone per ${nome}`)}
    </div>
  `;
}

function drinkLine(formula: FormulaState) {
  const left = drinksLeft(formula);
  if (left > 0)
    return html`<p class="formula-note">🍹 1° Giro: scegli ${left} bibita/e inclusa/e nella sezione Bibite qui sotto (${euro(0)}).</p>`;
  return formula.giriInviati > 0
    ? html`<p class="formula-note">🔒 Bibita inclusa già utilizzata nel 1° giro (eventuali bibite extra dal menu Bar sono a pagamento).</p>`
    : nothing;
}

/** Shows a number between a "-" and a "+" button, which change it. */
export const stepper = (value: number, change: (by: 1 | -1) => void, what: string) => html`
  <span class="stepper" role="group" aria-label=${what}>
    <button type="button" aria-label="Uno in meno" @click=${() => change(-1)}>-</button>
    <output>${value}</output>
    <button type="button" aria-label="Uno in più" @click=${() => change(1)}>+</button>
  </span>
`;
