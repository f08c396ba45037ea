import { html } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { spoken } from './dictionary';

export const LOADING_PLACEHOLDER = html`<div class="awaited"><i></i><i></i><i></i></div>`;

/**
 * Renders records as a list, or the text `none` if there are none. Each record keeps its own row element. Otherwise, a
 * click while the list changes could act on another record.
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

/** If a record cannot be drawn, only its own row shows an error. */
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
