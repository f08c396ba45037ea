import { element } from '../ground/page';

const BAR = 'report-progress';

/** Shows at the upper edge of the page, from 0 to 1, how far a report is: whoever waits for it may work on elsewhere. */
export function showProgress(share: number | null) {
  const bar = element<HTMLProgressElement>(BAR) ?? newBar();
  bar.hidden = share === null;
  bar.value = share ?? 0;
}

function newBar() {
  const bar = document.createElement('progress');
  bar.id = BAR;
  bar.ariaLabel = 'Report';
  document.body.append(bar);
  return bar;
}
