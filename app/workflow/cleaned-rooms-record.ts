import { divided, MAX_IDS_PER_QUERY } from '../ground/chunks';
import { companyPeriod } from '../ground/clock';
import { follow, release, stopOf } from '../ground/listeners';
import { isAnswer } from '../ground/reading';
import { during, select } from '../ground/selection';
import { asText } from '../ground/stored';
import { type RegisterRecord, registerRecords } from '../register/register-record';

/** What the phases are called that tell of a room made ready. */
const PHASES = ['APERTURA', 'HK_FERMATA', 'HK_PARTENZA', 'FASE UNICA'];

/** Here a question names pairs of a room and a phase. */
const MOST_ROOMS = Math.floor(MAX_IDS_PER_QUERY / PHASES.length);

const slotOf = (portion: number) => `unsubCleanedRooms${portion}`;

/** What was done in a room, or missed. */
export type RoomPhase = RegisterRecord & { fase?: string; is_lost?: boolean };

/**
 * Follows what was done in some rooms on a day to make them ready, as the group register tells it, for as long as no store is
 * entered or left. `show` hears of it once all is known.
 */
export function followCleanedRooms(rooms: string[], day: string, show: (phases: RoomPhase[]) => void) {
  const [from, to] = companyPeriod(day);
  const portions = divided(rooms, MOST_ROOMS);
  const answers = new Map<string[], RoomPhase[]>();
  portions.forEach((portion, place) => {
    const phases = select({
      from: registerRecords<RoomPhase>({ fase: asText }),
      where: [['locale', 'in', portion], ['fase', 'in', PHASES], ...during(from.getTime(), to.getTime())],
    });
    follow(slotOf(place), phases, (found) => {
      if (!isAnswer(found)) return;
      answers.set(
        portion,
        found.docs.map((record) => record.data()),
      );
      if (answers.size === portions.length) show([...answers.values()].flat());
    });
  });
  for (let place = portions.length; stopOf(slotOf(place)); place++) release(slotOf(place));
}
