import { html, nothing, render } from 'lit-html';
import { element } from '../../ground/page';
import { safely } from '../../shell/listed';
import type { GroupRecord } from './group-record';
import { GLOBAL_LOGS_CACHE, listRecords } from './listed-records';
import type { Origins } from './origins';
import { registerRow } from './register-row';

const place = () => element('list')!;

/** Says something in the place of the records. */
export const say = (words: string) => render(html`<p class="empty">${words}</p>`, place());

/** There may be tens of thousands: so many are drawn at once, and more whenever the end of the list comes into sight. */
const AT_ONCE = 60;
let drawn = AT_ONCE;

export const startAtTop = () => {
  drawn = AT_ONCE;
};

/** Lists records. What is still on its way is told below them. */
export function list(records: GroupRecord[], origins: Origins, onTheWay: string | undefined) {
  listRecords(records, origins);
  draw(origins, onTheWay);
}

let end: IntersectionObserver | undefined;

function draw(origins: Origins, onTheWay: string | undefined) {
  const row = safely(([position, record]: [number, GroupRecord]) =>
    registerRow(record, origins.of(record), position),
  );
  const rows = [...GLOBAL_LOGS_CACHE.slice(0, drawn).entries()].map(row);
  render(
    html`
      <ol class="records group-records">${rows}</ol>
      <p id="group-register-end" class="muted">${onTheWay ?? nothing}</p>
    `,
    place(),
  );
  end?.disconnect();
  if (drawn >= GLOBAL_LOGS_CACHE.length) return;
  end = new IntersectionObserver(([seen]) => {
    if (!seen!.isIntersecting) return;
    drawn += AT_ONCE;
    draw(origins, onTheWay);
  });
  end.observe(element('group-register-end')!);
}
