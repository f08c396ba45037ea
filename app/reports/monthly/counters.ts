import { stopOf } from '../../ground/listeners';
import { element, write } from '../../ground/page';
import { pause } from '../../ground/silence';
import { followGroupSince, type GroupRecord, readGroupSince } from '../../headoffice/register/group-record';
import { startOfDay } from '../../shell/dates';
import { followOpenTickets } from '../../tickets/ticket-record';
import { alarmsIn } from './alarms';

const TICKETS = 'unsubWelcomeTickets';
const TODAY = 'unsubWelcomeLogs';

const AN_HOUR = 3_600_000;

/** Keeps count, on the menu of the head office, of what needs somebody: open tickets, and the alarms of today. */
export function countForMenu() {
  followOpenTickets(undefined, (count) => showCount('badge-welcome-nc', count), TICKETS);

  const midnight = startOfDay();
  const today = new Map<string, GroupRecord>();
  const count = () => {
    const { temperature, oil, late } = alarmsIn(today.values());
    showCount('badge-welcome-temp', temperature);
    showCount('badge-welcome-tpm', oil);
    showCount('badge-welcome-ritardi', late);
  };
  let isDue = false;
  const take = (records: GroupRecord[]) => {
    for (const record of records) today.set(record.docId, record);
    // Hundreds of devices save several records each second: they are counted together.
    if (isDue) return;
    isDue = true;
    pause(500).then(() => {
      isDue = false;
      if (mine === stopOf(TODAY)) count();
    });
  };
  // A large company has thousands of records by the evening: those are read at once, and only what comes is followed.
  followGroupSince(TODAY, new Date(Math.max(midnight.getTime(), Date.now() - AN_HOUR)), take);
  const mine = stopOf(TODAY);
  readGroupSince(midnight, 'menu').then(take, console.warn);
}

function showCount(id: string, count: number) {
  write(id, String(count));
  element(id)?.classList.toggle('counts', count > 0);
}
