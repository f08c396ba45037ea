import { html, nothing, render, type TemplateResult } from 'lit-html';
import { pause } from '../ground/silence';
import type { RegisterKind } from '../register/register-record';
import { dateText, timeText } from '../shell/dates';
import { footerSpace } from '../shell/print';
import { getPrintText } from '../shell/print-texts';
import type { Choice } from './choices';
import type { Gathered, Progress, ReportedRecord } from './gathering';

export interface Column<Row> {
  heading: string;
  /** As a share of the table, in percent. */
  width?: number;
  isCentred?: boolean;
  /** Stands only in a report of all stores. */
  isOfGroup?: boolean;
  cell(row: Row): unknown;
  isAlarm?(row: Row): boolean;
}

/** A part of a report: which rows it has, and what stands in them. `drawSection` alone draws it. */
export interface Section<Row = unknown> {
  /** It is printed in the report of this choice, and in that of everything. */
  choice: Choice;
  title: string;
  rows(gathered: Gathered): Row[];
  columns: Column<Row>[];
  /** What stands above the table. */
  above?(): Promise<TemplateResult>;
  /** What the foot of the table says on each page. */
  total?(rows: Row[]): TemplateResult;
  /** It tells what there is now: that alone is no report of a period. */
  isOfNow?: boolean;
  look?: 'ticket-table-mini';
}

export const ofKind =
  (...kinds: RegisterKind[]) =>
  ({ records }: Gathered) =>
    records.filter(({ type }) => kinds.includes(type));

export const storeColumn = (
  heading = getPrintText('js_locale_tab'),
  width?: number,
): Column<{ locale: string }> => ({
  heading,
  width,
  isOfGroup: true,
  cell: ({ locale }) => locale,
});

export const timeColumn = (heading: string, width?: number): Column<ReportedRecord> => ({
  heading,
  width,
  cell: ({ timestamp }) => html`${dateText(timestamp)}<br />${timeText(timestamp)}`,
});

export const operatorColumn = (heading: string, width?: number): Column<ReportedRecord> => ({
  heading,
  width,
  isCentred: true,
  cell: ({ operatore }) => html`<small>👤 ${operatore}</small>`,
});

/** So many rows are drawn in one go, and for so long: then the page answers whoever uses it meanwhile. */
const A_PORTION = 100;
const LONGEST_WORK = 40;

export async function drawSection<Row>(
  { title, columns: all, above, total, look }: Section<Row>,
  rows: Row[],
  isOfGroup: boolean,
  progress: Progress,
) {
  const columns = all.filter((column) => isOfGroup || !column.isOfGroup);
  const stock = await above?.();
  const bodies: HTMLElement[] = [];
  let began = performance.now();
  for (let done = 0; done < rows.length; done += A_PORTION) {
    const body = document.createElement('tbody');
    render(
      rows.slice(done, done + A_PORTION).map((row) => drawRow(columns, row)),
      body,
    );
    bodies.push(body);
    if (performance.now() - began < LONGEST_WORK) continue;
    progress(done / rows.length);
    await pause(0);
    began = performance.now();
  }
  return html`
    <section class="section-container">
      <h3>${title}</h3>
      ${stock ?? nothing}
      <table class="report-table ${look ?? ''}">
        <thead>
          <tr>
            ${columns.map(
              ({ heading, width, isCentred }) => html`
                <th class=${isCentred ? 'text-center' : ''} style=${width ? `width: ${width}%` : ''}>${heading}</th>
              `,
            )}
          </tr>
        </thead>
        ${bodies}
        <tfoot>
          ${total ? html`<tr><td class="report-total" colspan=${columns.length}>${total(rows)}</td></tr>` : nothing}
          ${footerSpace(columns.length)}
        </tfoot>
      </table>
    </section>
  `;
}

const drawRow = <Row>(columns: Column<Row>[], row: Row) =>
  html`<tr>${columns.map(
    ({ cell, isCentred, isAlarm }) =>
      html`<td class="${isCentred ? 'text-center' : ''} ${isAlarm?.(row) ? 'print-danger' : ''}">${cell(row)}</td>`,
  )}</tr>`;
