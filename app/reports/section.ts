import { html, nothing, type TemplateResult } from 'lit-html';
import { pause } from '../ground/timeouts';
import { doneAt, type RegisterKind } from '../register/register-record';
import { dateText, timeText } from '../shell/dates';
import { footerSpace } from '../shell/print';
import { getPrintText } from '../shell/print-texts';
import type { Choice } from './choices';
import { markupOf } from './markup';
import type { Progress, ReportData, ReportedRecord } from './report-data';

export interface Column<Row> {
  heading: string;
  /** Width of the column, in percent of the table. */
  width?: number;
  /** CSS classes of the column's cells. */
  look?: 'strong' | 'small' | 'text-center' | 'text-center strong' | 'text-center small';
  /** Whether the column is only printed in a report of all stores. */
  isOfGroup?: boolean;
  cell(row: Row): unknown;
  isAlarm?(row: Row): boolean;
}

/** A section of a report: its rows and columns. `drawSection` draws it. */
export interface Section<Row = unknown> {
  /** The kind of report to which this section belongs. The report that contains everything includes it, too. */
  choice: Choice;
  title: string;
  rows(gathered: ReportData): Row[];
  columns: Column<Row>[];
  /** Content that the report shows above the section's table. */
  above?(): Promise<TemplateResult>;
  /** Footer of the table, on each page. */
  total?(rows: Row[]): TemplateResult;
  /** Whether the section shows the current state, not the records of the period. */
  isOfNow?: boolean;
  look?: 'ticket-table-mini' | 'table-small' | 'table-smallest';
}

export const ofKind =
  (...kinds: RegisterKind[]) =>
  ({ records }: ReportData) =>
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
  cell: (record) => html`${dateText(doneAt(record))}<br />${timeText(doneAt(record))}`,
});

export const operatorColumn = (heading: string, width?: number): Column<ReportedRecord> => ({
  heading,
  width,
  look: 'text-center small',
  cell: ({ operatore }) => `👤 ${operatore}`,
});

/** Rows per table. The longer a table, the longer each of its pages takes to print: ten thousand rows never finish. */
const MAX_TABLE_ROWS = 250;

/** After this time in ms, drawing pauses, so that the page can react to the user. */
const MAX_BLOCKING_TIME = 40;

export async function drawSection<Row>(
  section: Section<Row>,
  rows: Row[],
  isOfGroup: boolean,
  progress: Progress,
) {
  const columns = section.columns.filter((column) => isOfGroup || !column.isOfGroup);
  const head = markupOf(html`<thead><tr>${columns.map(headingOf)}</tr></thead>`);
  const foot = markupOf(html`
    <tfoot>
      ${section.total ? html`<tr><td class="report-total" colspan=${columns.length}>${section.total(rows)}</td></tr>` : nothing}
      ${footerSpace(columns.length)}
    </tfoot>
  `);
  const above = await section.above?.();
  const tables: HTMLTableElement[] = [];
  let began = performance.now();
  for (let done = 0; done < rows.length; done += MAX_TABLE_ROWS) {
    const table = document.createElement('table');
    table.className = `report-table ${section.look ?? ''}`;
    const body = rows.slice(done, done + MAX_TABLE_ROWS).map((row) => rowOf(columns, row));
    table.innerHTML = `${head}<tbody>${body.join('')}</tbody>${foot}`;
    tables.push(table);
    if (performance.now() - began < MAX_BLOCKING_TIME) continue;
    progress(done / rows.length);
    await pause(0);
    began = performance.now();
  }
  return html`<section class="section-container">${section.title && html`<h3>${section.title}</h3>`}${above} ${tables}</section>`;
}

const headingOf = <Row>({ heading, width, look }: Column<Row>) => html`
  <th class=${look?.startsWith('text-center') ? 'text-center' : ''} style=${width ? `width: ${width}%` : ''}>${heading}</th>
`;

function rowOf<Row>(columns: Column<Row>[], row: Row) {
  const cells = columns.map(({ look = '', cell, isAlarm }) => {
    const looks = isAlarm?.(row) ? `${look} print-danger` : look;
    return `<td class="${looks}">${markupOf(cell(row))}</td>`;
  });
  return `<tr>${cells.join('')}</tr>`;
}
