import { html, nothing, render } from 'lit-html';
import { element } from '../../ground/page';
import { safely } from '../../shell/listed';
import type { GroupRecord } from './group-record';
import { GLOBAL_LOGS_CACHE, listRecords } from './listed-records';
import type { Origins } from './origins';
import { registerRow } from './register-row';

const place = () => element('list')!;

/** Shows a text in place of the records. */
export const say = (words: string) => render(html`<p class="empty">${words}</p>`, place());

/** Number of rows to draw at first, and to add whenever the user reaches the end: there may be tens of thousands. */
const PAGE_SIZE = 60;
let drawnCount = PAGE_SIZE;

export const startAtTop = () => {
  drawnCount = PAGE_SIZE;
};

/** Lists records, with `loadingText` below them while more are loading. */
export function list(records: GroupRecord[], origins: Origins, loadingText: string | undefined) {
  listRecords(records, origins);
  draw(origins, loadingText);
}

let end: IntersectionObserver | undefined;

function draw(origins: Origins, loadingText: string | undefined) {
  const row = safely(([position, record]: [number, GroupRecord]) =>
    registerRow(record, origins.of(record), position),
  );
  const rows = [...GLOBAL_LOGS_CACHE.slice(0, drawnCount).entries()].map(row);
  render(
    html`
      <ol class="records group-records">${rows}</ol>
      <p id="group-register-end" class="muted">${loadingText ?? nothing}</p>
    `,
    place(),
  );
  end?.disconnect();
  if (drawnCount >= GLOBAL_LOGS_CACHE.length) return;
  end = new IntersectionObserver(([seen]) => {
    if (!seen!.isIntersecting) return;
    drawnCount += PAGE_SIZE;
    draw(origins, loadingText);
  });
  end.observe(element('group-register-end')!);
}
