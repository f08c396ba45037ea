import { html } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { spoken } from './dictionary';

/** What stands where a list will be in a moment. */
export const AWAITED = html`<div class="awaited"><i></i><i></i><i></i></div>`;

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
    ? html`<ul class=${look}>${repeat(records, ({ id }) => id, safely(row))}</ul>`
    : html`<p class="empty">${none}</p>`;

/** A record that is too odd to be drawn says so itself, and takes none of the others with it. */
export const safely =
  <T>(row: (record: T) => unknown) =>
  (record: T) => {
    try {
      return row(record);
    } catch (error) {
      console.warn('This record cannot be shown:', record, error);
      return html`<li class="muted">⚠️ ${spoken('Registrazione illeggibile', 'Unreadable record')}</li>`;
    }
  };
