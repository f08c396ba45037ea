import { serverNow } from '../../ground/clock';
import { release, stopOf } from '../../ground/listeners';
import { element, keepFresh, write } from '../../ground/page';
import { pause } from '../../ground/silence';
import { followGroupSince, type GroupRecord, readGroupSince } from '../../headoffice/register/group-record';
import { knowOrigins, type Origins } from '../../headoffice/register/origins';
import { startOfDay } from '../../shell/dates';
import { followOpenTickets } from '../../tickets/ticket-record';
import { alarmsIn, isBadReading } from './alarms';

const TICKETS = 'unsubWelcomeTickets';
const TODAY = 'unsubWelcomeLogs';

const AN_HOUR = 3_600_000;

/** What is counted now: of which day, and by which listener. */
let counting: { midnight: number; stop: (() => void) | null } | undefined;

/** Keeps count, on the menu of the head office, of what needs somebody: open tickets, and the alarms of today. */
export function countForMenu() {
  followOpenTickets(undefined, (count) => showCount('badge-welcome-nc', count), TICKETS);

  const midnight = startOfDay();
  const today = new Map<string, GroupRecord>();
  const isWanted = () => mine === stopOf(TODAY);
  // Most days have no alarm at all: only then it matters what the machines are.
  let origins: Origins | undefined;
  let isWhole = false;
  let isDue = false;
  const take = (records: GroupRecord[]) => {
    for (const record of records) today.set(record.docId, record);
    // Hundreds of devices save several records each second: they are counted together.
    if (isDue) return;
    isDue = true;
    pause(500).then(async () => {
      isDue = false;
      if (!origins && [...today.values()].some(isBadReading)) origins = knowOrigins();
      await origins?.areRead;
      // The last hour alone would pass for the whole day.
      if (!isWhole || !isWanted()) return;
      const { temperature, oil, late } = alarmsIn(today.values(), (record) => origins?.of(record).machine);
      showCount('badge-welcome-temp', temperature);
      showCount('badge-welcome-tpm', oil);
      showCount('badge-welcome-ritardi', late);
    });
  };
  // A large company has thousands of records by the evening: those are read at once, and only what comes is followed.
  followGroupSince(TODAY, new Date(Math.max(midnight.getTime(), +serverNow() - AN_HOUR)), take);
  const mine = stopOf(TODAY);
  counting = { midnight: midnight.getTime(), stop: mine };
  readGroupSince(midnight, 'menu').then(
    (records) => {
      isWhole = true;
      take(records);
    },
    (error) => {
      console.warn(error);
      if (isWanted()) release(TODAY);
    },
  );
}

/** Whoever works in a store leaves the menu's listeners behind, and a day ends: the menu counts on when it is seen again. */
export const goOnCounting = () =>
  keepFresh(
    'superadmin-menu-card',
    () => {
      if (!counting) return;
      const isOfToday = counting.midnight === startOfDay().getTime();
      if (!isOfToday || !counting.stop || counting.stop !== stopOf(TODAY)) countForMenu();
    },
    2000,
  );

function showCount(id: string, count: number) {
  write(id, String(count));
  element(id)?.classList.toggle('counts', count > 0);
}
