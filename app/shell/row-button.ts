import { html } from 'lit-html';

/** An icon button in the row of a list. For screen readers, its label contains the name of the row. */
export const rowButton = (symbol: string, purpose: string, row: string, press: () => void) => html`
  <button
    type="button"
    class="btn btn-quiet btn-icon"
    title=${purpose}
    aria-label="${purpose}: ${row}"
    @click=${press}
  >${symbol}</button>
`;
