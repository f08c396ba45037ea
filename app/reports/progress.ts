import { element } from '../ground/page';

const BAR = 'report-progress';

/** Shows a report's progress (0 to 1) at the top of the page, so that the user can work elsewhere meanwhile. */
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
