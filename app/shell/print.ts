import { html, render, type TemplateResult } from 'lit-html';
import { storeNow } from '../ground/clock';
import { element } from '../ground/page';
import { pause } from '../ground/timeouts';
import { openPrintDialog } from '../ground/webkit';
import { showCustomAlert, showFailure } from './dialogs';
import { spoken, type Text, text } from './dictionary';
import { isKiosk } from './kiosk';
import paperStyle from './paper.css?inline';
import './print.css';

/*
 * Prints reports and similar documents: draws them into the page's print area, and opens the device's print dialog. A
 * kiosk, such as a till, has no such dialog, and shows the document in a new tab.
 */

/** A document to be printed, with the classes of `paper.css`. It adds its own styles in `pageStyle`. */
export interface Paper {
  /** On a kiosk, the title of the new tab. Elsewhere, the suggested file name, unless `onEachPage` replaces it. */
  title: string;
  /**
   * What the document is about, such as its name, store and period. Printed on each page if the browser can do that,
   * since pages may get separated.
   */
  onEachPage?: string;
  /** CSS: page size, margins and the document's own styles. */
  pageStyle: string;
  content: TemplateResult;
  /** Message that the application shows on a kiosk, after it has opened the document in a new tab. */
  notice?: Text;
  /** Message on a kiosk if the browser blocks the new tab for the document. */
  refused?: Text;
  /** On a kiosk, the document's maximum width in its tab, in pixels. */
  width?: number;
}

export interface Printer {
  /**
   * Prints the document, or shows it in a tab. Returns `false` if the browser blocked the tab or the user has closed
   * it.
   */
  print(paper: Paper): boolean;
  /** On a kiosk, closes the tab that was opened for printing. Call it if nothing gets printed, as after an error. */
  cancel(): void;
}

/**
 * Prepares printing: the returned `print` then prints. Call it at the beginning of a click handler, before reading any
 * data: a kiosk's browser opens a tab for a click, but not later.
 */
export function beginPrint(): Printer {
  if (!isKiosk()) return { print: printOnPaper, cancel() {} };
  const tab = window.open('', '_blank');
  if (tab) tab.document.body.textContent = spoken('Caricamento...', 'Loading...');
  return {
    print: (paper) => showInTab(tab, paper),
    cancel: () => tab?.close(),
  };
}

const STYLE_ID = 'page-orientation-style';

/** The page's usual title, which returns after printing. */
let usualTitle: string | undefined;

/** Documents are printed one at a time: each waits for the previous one. */
let previousPrint = Promise.resolve();
let currentPrint: object | undefined;

/**
 * Time for the page to draw the document before the print dialog opens, in ms. The dialog prints what the page shows
 * at that moment.
 */
const TIME_TO_DRAW = 500;

/**
 * Resolves at the next touch or key press, which the page only receives once the print dialog is closed. The browser's
 * own event is no help: an iPad fires it too early.
 */
export const untilPrintDialogCloses = () =>
  new Promise<void>((done) => {
    for (const touch of ['pointerdown', 'keydown'])
      addEventListener(touch, () => done(), { capture: true, once: true });
  });

function printOnPaper(paper: Paper) {
  previousPrint = previousPrint
    .then(() => printDocument(paper))
    .catch((error) => void showFailure(text('js_errore'), error, text('js_errore_di_stampa')));
  return true;
}

/** Quotes a text for CSS. Special characters are replaced by their code, so they have no effect. */
const asCssString = (text: string) =>
  `"${text.replace(/[^\w ]/gu, (sign) => `\\${sign.codePointAt(0)!.toString(16)} `)}"`;

const pageLine = (text: string) => `
  @page {
    @top-right {
      content: ${asCssString(`${text} · `)} counter(page) " / " counter(pages);
      color: #64748b;
      font: 9px "Helvetica Neue", Arial, sans-serif;
    }
  }
`;

async function printDocument({ title, onEachPage, pageStyle, content }: Paper) {
  const mine = {};
  currentPrint = mine;
  document.getElementById(STYLE_ID)?.remove();
  const style = document.createElement('style');
  style.id = STYLE_ID;
  style.textContent = `${paperStyle}\n${pageStyle}\n${onEachPage ? pageLine(onEachPage) : ''}`;
  document.head.append(style);
  usualTitle ??= document.title;
  document.title = (onEachPage ?? title).replaceAll('/', '-');
  render(html`<div class="paper">${content}</div>`, element('print-content')!);
  await pause(TIME_TO_DRAW);
  openPrintDialog();

  untilPrintDialogCloses().then(() => {
    if (currentPrint !== mine) return;
    style.remove();
    document.title = usualTitle!;
    render(null, element('print-content')!);
  });
}

function showInTab(tab: Window | null, paper: Paper) {
  if (!tab) {
    showCustomAlert(paper.refused ?? text('js_err_popup'), text('js_attenzione'));
    return false;
  }
  // The user has closed the tab meanwhile.
  if (tab.closed) return false;
  const { title, pageStyle, content, width = 1100, notice } = paper;
  tab.document.title = title;
  const style = tab.document.createElement('style');
  style.textContent = `${paperStyle}\n${pageStyle}`;
  tab.document.head.append(style);
  tab.document.body.replaceChildren();
  render(html`<main class="paper" style="--sheet: ${width}px">${content}</main>`, tab.document.body);
  if (notice) showCustomAlert(notice, text('js_titolo_pos_protetta'));
  return true;
}

/** Keeps the signatures on the same page as the table's last row. Alone on a page, they would confirm nothing. */
export const signedRows = (rows: TemplateResult[], columns: number, signatures: TemplateResult) => html`
  <tbody>${rows.slice(0, -1)}</tbody>
  <tbody class="signed">
    ${rows.slice(-1)}
    <tr><td colspan=${columns}>${signatures}</td></tr>
  </tbody>
`;

/** The last row in the foot of a table that may have several pages: it keeps space for the footer of each page. */
export const footerSpace = (columns: number) =>
  html`<tr><td class="table-spacer" colspan=${columns}></td></tr>`;

/**
 * Returns an ID for a printed document or a cleaning task: a prefix for its kind, and the time at which it was created.
 */
export const reportId = (family: `${string}-` | 'MCS_', moment = +storeNow()) =>
  family + moment.toString(36).toUpperCase();
