import { stopOf } from '../../ground/listeners';
import { element, isDisplayed, keepFresh, write } from '../../ground/page';
import { pause } from '../../ground/timeouts';
import { readGroupSince, whenGroupRecords } from '../../headoffice/register/group-record';
import { loadOrigins, type Origins } from '../../headoffice/register/origins';
import { followOpenTickets } from '../../tickets/ticket-record';
import { startOfCompanyDay } from '../../workflow/working-day';
import { alarmsIn, isBadReading } from './alarms';

const TICKETS = 'unsubWelcomeTickets';
const MENU = 'superadmin-menu-card';

/** The running count of today's alarms, and the listener for the tickets. */
interface Count {
  midnight: Date;
  stop: (() => void) | null;
  /** Which machines are fryers. Only read once there is a bad reading. */
  origins?: Origins;
  hasFailed?: boolean;
}

let counting: Count | undefined;

/** Shows the numbers of open tickets and of today's alarms on the head office's main menu. */
export function countForMenu() {
  followOpenTickets(undefined, (count) => showCount('badge-welcome-nc', count), TICKETS);
  counting = { midnight: startOfCompanyDay().midnight, stop: stopOf(TICKETS) };
  countAlarms(counting);
}

async function countAlarms(mine: Count) {
  try {
    const today = await readGroupSince(mine.midnight, 'menu');
    if (today.some(isBadReading)) mine.origins ??= loadOrigins();
    await mine.origins?.areRead;
    if (mine !== counting) return;
    const { temperature, oil, late } = alarmsIn(today, (record) => mine.origins?.of(record).machine);
    showCount('badge-welcome-temp', temperature);
    showCount('badge-welcome-tpm', oil);
    showCount('badge-welcome-ritardi', late);
  } catch (error) {
    console.warn(error);
    mine.hasFailed = true;
  }
}

/** Keeps the counters of the main menu current, even on a new day or after the user has opened a store. */
export function keepCountersRunning() {
  let isDue = false;
  whenGroupRecords(async () => {
    // Hundreds of devices save several records per second: count again at most every half second.
    if (isDue || !counting || !isDisplayed(MENU)) return;
    isDue = true;
    await pause(500);
    isDue = false;
    countAlarms(counting);
  });
  const look = () => {
    if (!counting) return;
    const isOfToday = +counting.midnight === +startOfCompanyDay().midnight;
    if (!isOfToday || counting.hasFailed || !counting.stop || counting.stop !== stopOf(TICKETS))
      countForMenu();
  };
  keepFresh(MENU, look, 2000);
}

function showCount(id: string, count: number) {
  write(id, String(count));
  element(id)?.classList.toggle('counts', count > 0);
}
