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
  /** The classes of its cells. */
  look?: 'strong' | 'small' | 'text-center' | 'text-center strong' | 'text-center small';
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
  look: 'text-center small',
  cell: ({ operatore }) => `👤 ${operatore}`,
});

/** A browser takes for each page as long as its table is: one of ten thousand rows could not be printed at all. */
const LONGEST_TABLE = 250;

/** So long the page may be at work before it answers whoever uses it meanwhile. */
const LONGEST_WORK = 40;

export async function drawSection<Row>(
  section: Section<Row>,
  rows: Row[],
  isOfGroup: boolean,
  progress: Progress,
) {
  const columns = section.columns.filter((column) => isOfGroup || !column.isOfGroup);
  const heading = columns.map(headingOf);
  const drawRow = rowsOf(columns);
  const foot = html`
    ${section.total ? html`<tr><td class="report-total" colspan=${columns.length}>${section.total(rows)}</td></tr>` : nothing}
    ${footerSpace(columns.length)}
  `;
  const above = await section.above?.();
  const tables: DocumentFragment[] = [];
  let began = performance.now();
  for (let done = 0; done < rows.length; done += LONGEST_TABLE) {
    const table = document.createDocumentFragment();
    render(
      html`
        <table class="report-table ${section.look ?? ''}">
          <thead><tr>${heading}</tr></thead>
          <tbody>${rows.slice(done, done + LONGEST_TABLE).map(drawRow)}</tbody>
          <tfoot>${foot}</tfoot>
        </table>
      `,
      table,
    );
    tables.push(table);
    if (performance.now() - began < LONGEST_WORK) continue;
    progress(done / rows.length);
    await pause(0);
    began = performance.now();
  }
  return html`<section class="section-container"><h3>${section.title}</h3>${above} ${tables}</section>`;
}

const headingOf = <Row>({ heading, width, look }: Column<Row>) => html`
  <th class=${look?.startsWith('text-center') ? 'text-center' : ''} style=${width ? `width: ${width}%` : ''}>${heading}</th>
`;

/** Draws rows cell by cell. There are tens of thousands: templates are for the few cells that need more than a text. */
function rowsOf<Row>(columns: Column<Row>[]) {
  const empty = document.createElement('tr');
  for (const { look = '' } of columns) empty.insertCell().className = look;
  return (row: Row) => {
    const line = empty.cloneNode(true) as HTMLTableRowElement;
    for (const [place, { cell, isAlarm }] of columns.entries()) {
      const content = cell(row);
      const drawn = line.cells[place]!;
      if (isAlarm?.(row)) drawn.classList.add('print-danger');
      if (typeof content === 'object') render(content, drawn);
      else drawn.textContent = String(content ?? '');
    }
    return line;
  };
}
