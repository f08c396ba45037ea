import { html } from 'lit-html';

/** A button in the row of a list: a symbol, its purpose, and the name of the row for whoever cannot see it. */
export const rowButton = (symbol: string, purpose: string, row: string, press: () => void) => html`
  <button
    type="button"
    class="btn btn-quiet btn-icon"
    title=${purpose}
    aria-label="${purpose}: ${row}"
    @click=${press}
  >${symbol}</button>
`;
