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
 * The one way to paper: a document is drawn into the print area of the page and handed to the device's print dialog. A
 * till has no such dialog: there it is shown in a tab of its own, to read.
 */

/** A document to be printed. Its classes are those of `paper.css`; whatever it needs beyond stands in its page style. */
export interface Paper {
  /** Heads the tab on a till. */
  title: string;
  /**
   * What it is, whose, and of which days. It stands on each page beside its number, since pages get separated, and a saved
   * document is called like this.
   */
  onEachPage?: string;
  /** Page size, margins and what only this document has, as CSS. */
  pageStyle: string;
  content: TemplateResult;
  /** What a till says beside the tab. */
  notice?: Text;
  /** What a till says when its browser refuses the tab. */
  refused?: Text;
  /** How wide the sheet is in the tab, in pixels. */
  width?: number;
}

export interface Printer {
  /** Prints the document, or shows it. `false` when there is no tab for it. */
  print(paper: Paper): boolean;
  /** There is nothing to print after all. */
  cancel(): void;
}

/**
 * Begins to print. It is called as soon as a button is pressed, before anything is read: a till's browser opens a tab for
 * a press, and none for an answer that comes later.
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

const STYLE = 'page-orientation-style';

/** What the page is called while it prints nothing. */
let usualTitle: string | undefined;

/** One document after the other: the second waits until the first has been handed over, or has failed. */
let earlier = Promise.resolve();
let present: object | undefined;

/** The print dialog takes what stands in the page at that moment, so the page needs time to draw it. */
const TIME_TO_DRAW = 500;

/**
 * Waits until somebody touches the page again, which nobody can while the print dialog is open. Until then it needs what it prints:
 * an iPad lets the page go on, says at once that printing has ended, and reads everything anew for the printer that is chosen then.
 */
export const dialogIsGone = () =>
  new Promise<void>((done) => {
    for (const touch of ['pointerdown', 'keydown'])
      addEventListener(touch, () => done(), { capture: true, once: true });
  });

function printOnPaper(paper: Paper) {
  earlier = earlier
    .then(() => handOver(paper))
    .catch((error) => void showFailure(text('js_errore'), error, text('js_errore_di_stampa')));
  return true;
}

/** Any text as a style sheet takes it: each sign by its number, whatever it would mean there. */
const asStyleText = (text: string) =>
  `"${text.replace(/[^\w ]/gu, (sign) => `\\${sign.codePointAt(0)!.toString(16)} `)}"`;

const pageLine = (text: string) => `
  @page {
    @top-right {
      content: ${asStyleText(`${text} · `)} counter(page) " / " counter(pages);
      color: #64748b;
      font: 9px "Helvetica Neue", Arial, sans-serif;
    }
  }
`;

async function handOver({ title, onEachPage, pageStyle, content }: Paper) {
  const mine = {};
  present = mine;
  document.getElementById(STYLE)?.remove();
  const style = document.createElement('style');
  style.id = STYLE;
  style.textContent = `${paperStyle}\n${pageStyle}\n${onEachPage ? pageLine(onEachPage) : ''}`;
  document.head.append(style);
  usualTitle ??= document.title;
  document.title = (onEachPage ?? title).replaceAll('/', '-');
  render(html`<div class="paper">${content}</div>`, element('print-content')!);
  await pause(TIME_TO_DRAW);
  openPrintDialog();

  dialogIsGone().then(() => {
    if (present !== mine) return;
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
  // Whoever has closed it meanwhile does not want it any more.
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

/** The rows of a table, and below them who signs it: on a page by itself a signature would confirm nothing. */
export const signedRows = (rows: TemplateResult[], columns: number, signatures: TemplateResult) => html`
  <tbody>${rows.slice(0, -1)}</tbody>
  <tbody class="signed">
    ${rows.slice(-1)}
    <tr><td colspan=${columns}>${signatures}</td></tr>
  </tbody>
`;

/** The last row of a table that may go on over several pages, in its foot: it keeps the footer of each page clear. */
export const footerSpace = (columns: number) =>
  html`<tr><td class="table-spacer" colspan=${columns}></td></tr>`;

/** The number under which a printed document is found again: its family, and the moment at which it was begun. */
export const reportId = (family: `${string}-` | 'MCS_', moment = +storeNow()) =>
  family + moment.toString(36).toUpperCase();
