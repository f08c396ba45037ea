import { companyPeriod, isToCome } from '../ground/clock';
import { follow, release, stopOf } from '../ground/listeners';
import { isAnswer } from '../ground/reading';
import { during, select } from '../ground/selection';
import { asText } from '../ground/stored';
import { type RegisterRecord, registerRecords } from '../register/register-record';
import { tellsOfCleaning } from './room-state';

/** What the phases are called that tell of a room made ready. */
const PHASES = ['APERTURA', 'HK_FERMATA', 'HK_PARTENZA', 'FASE UNICA'];

/** A question may name thirty pairs of a room and a phase. */
const MOST_ROOMS = Math.floor(30 / PHASES.length);

const slotOf = (portion: number) => `unsubCleanedRooms${portion}`;

/**
 * Follows which of some rooms have been made ready on a day, as the group register tells it, for as long as no store is
 * entered or left. `show` hears of them once all are known.
 */
export function followCleanedRooms(rooms: string[], day: string, show: (cleaned: Set<string>) => void) {
  const [from, to] = companyPeriod(day);
  const portions = Array.from({ length: Math.ceil(rooms.length / MOST_ROOMS) }, (_, portion) =>
    rooms.slice(portion * MOST_ROOMS, (portion + 1) * MOST_ROOMS),
  );
  const answers = new Map<string[], string[]>();
  portions.forEach((portion, place) => {
    const phases = select({
      from: registerRecords<RegisterRecord & { fase?: string }>({ fase: asText }),
      where: [['locale', 'in', portion], ['fase', 'in', PHASES], ...during(from.getTime(), to.getTime())],
    });
    follow(slotOf(place), phases, (found) => {
      if (!isAnswer(found)) return;
      const records = found.docs.map((record) => record.data());
      answers.set(
        portion,
        records
          .filter(({ fase, timestamp }) => tellsOfCleaning(fase) && !isToCome(timestamp))
          .map(({ locale }) => locale),
      );
      if (answers.size === portions.length) show(new Set([...answers.values()].flat()));
    });
  });
  for (let place = portions.length; stopOf(slotOf(place)); place++) release(slotOf(place));
}
