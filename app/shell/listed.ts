import { html } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';

/**
 * Records as a list, or what stands in its place while there are none. Each row stays with its record, or a press while
 * the list changes could reach the neighbour's buttons.
 */
export const listed = <T extends { id: string }>(
  records: readonly T[],
  row: (record: T) => unknown,
  none: string,
  look: 'list' | 'records' = 'list',
) =>
  records.length
    ? html`<ul class=${look}>${repeat(records, ({ id }) => id, row)}</ul>`
    : html`<p class="empty">${none}</p>`;
