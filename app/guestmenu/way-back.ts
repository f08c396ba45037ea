/**
 * The browser's back button closes the sheet that lies on top, as its own button does, and leaves the page only from the
 * menu itself: with the page its cart is gone. Each open sheet is a step of the browser's history.
 */

const openSheets = () => [...document.querySelectorAll<HTMLElement>('.shade:not(.hidden), .layer')];

const stepOfBrowser = () => (history.state as { sheets?: number } | null)?.sheets ?? 0;

/** Whether the page itself is taking the browser back, after a sheet was closed by its button. */
let isReturning = false;

export function connectWayBack() {
  addEventListener('popstate', () => {
    if (!isReturning) for (const sheet of openSheets().slice(stepOfBrowser()).reverse()) close(sheet);
    isReturning = false;
    keepStep();
  });
  const changes = new MutationObserver(keepStep);
  changes.observe(document.body, { childList: true });
  for (const sheet of document.querySelectorAll('.shade'))
    changes.observe(sheet, { attributeFilter: ['class'] });
  keepStep();
}

/** Presses the cross. A notice has none: its last button is the one that does nothing else. */
const close = (sheet: HTMLElement) =>
  (sheet.querySelector<HTMLElement>('.cross') ?? [...sheet.querySelectorAll('button')].at(-1))?.click();

function keepStep() {
  if (isReturning) return;
  const open = openSheets().length;
  isReturning = open < stepOfBrowser();
  if (isReturning) history.go(open - stepOfBrowser());
  while (stepOfBrowser() < open) history.pushState({ sheets: stepOfBrowser() + 1 }, '');
}
