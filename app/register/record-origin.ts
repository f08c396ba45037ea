import { html } from 'lit-html';

/** When something was recorded, and by whom. Where both need a line of their own, the dot between them goes. */
export const recordOrigin = (moment: string, operator: string) => html`
  <p class="record-origin"><span>${moment}</span><span><i> • </i>👤\u00a0${inParts(operator)}</span></p>
`;

/** A long name goes on in the next line after its dot, not in the middle of a word. */
const inParts = (name: string) => name.replaceAll('.', '.\u200b');
