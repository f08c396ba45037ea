/**
 * The browser's back button closes the topmost dialog. It leaves the page only if no dialog is open, since the cart is
 * lost with the page. Each open dialog is an entry in the browser's history.
 */

const openSheets = () => [...document.querySelectorAll<HTMLElement>('.shade:not(.hidden), .layer')];

const stepOfBrowser = () => (history.state as { sheets?: number } | null)?.sheets ?? 0;

/** Set while the page itself goes back in the history, after a dialog was closed without the back button. */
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

/** Closes a dialog by pressing its cross. A notice has no cross, so this presses its last button. */
const close = (sheet: HTMLElement) =>
  (sheet.querySelector<HTMLElement>('.cross') ?? [...sheet.querySelectorAll('button')].at(-1))?.click();

function keepStep() {
  if (isReturning) return;
  const open = openSheets().length;
  isReturning = open < stepOfBrowser();
  if (isReturning) history.go(open - stepOfBrowser());
  while (stepOfBrowser() < open) history.pushState({ sheets: stepOfBrowser() + 1 }, '');
}
