import { html } from 'lit-html';
import { managementTiles, managementViews } from './management-views';

/** The options: the list of the stores, one store's configuration, and what is managed for all of them. */
export const optionsScreen = html`
  <section id="admin-view-locali" class="stack">${managementTiles}</section>
  ${managementViews}
`;
