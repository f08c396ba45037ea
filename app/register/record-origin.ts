import { html } from 'lit-html';

/** When something was recorded, and by whom. Where both need a line of their own, the dot between them goes. */
export const recordOrigin = (moment: string, operator: string) => html`
  <p class="record-origin"><span>${moment}</span><span><i> • </i>👤 ${operator}</span></p>
`;
