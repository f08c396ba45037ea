import { html } from 'lit-html';

/** What a screen is for, and the button beside its heading that loads it anew. */
export const screenHead = (purpose: unknown, refresh: unknown, load: () => unknown) => html`
  <button type="button" class="btn btn-quiet refresh" @click=${load}>🔄 ${refresh}</button>
  <p class="muted small purpose">${purpose}</p>
`;
