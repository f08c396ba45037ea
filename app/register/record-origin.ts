import { html } from 'lit-html';

/** The time of a record and its operator. The dot between them disappears if they take separate lines. */
export const recordOrigin = (moment: string, operator: string) => html`
  <p class="record-origin"><span>${moment}</span><span><i> • </i>👤\u00a0${wrapAtDots(operator)}</span></p>
`;

/** Lets a long name wrap after its dots. */
const wrapAtDots = (name: string) => name.replaceAll('.', '.\u200b');
