import { divided, MAX_IDS_PER_QUERY } from '../ground/chunks';
import { companyPeriod } from '../ground/clock';
import { follow, release, stopOf } from '../ground/listeners';
import { isAnswer } from '../ground/reading';
import { during, select } from '../ground/selection';
import { asText } from '../ground/stored';
import { type RegisterRecord, registerRecords } from '../register/register-record';

/** The phases whose record can mean that a room is ready. */
const CLEANING_PHASES = ['APERTURA', 'HK_FERMATA', 'HK_PARTENZA', 'FASE UNICA'];

/** The database counts each pair of a room and a phase as one condition, and limits the conditions of a query. */
const MAX_ROOMS_PER_QUERY = Math.floor(MAX_IDS_PER_QUERY / CLEANING_PHASES.length);

const slotOf = (portion: number) => `unsubCleanedRooms${portion}`;

/** The record of a phase in a hotel room, done or missed. */
export type RoomPhase = RegisterRecord & { fase?: string; is_lost?: boolean };

/**
 * Listens to the cleaning phases of these rooms on a day. Calls `show` when all queries have answered, and on each
 * later change.
 */
export function followCleanedRooms(rooms: string[], day: string, show: (phases: RoomPhase[]) => void) {
  const [from, to] = companyPeriod(day);
  const portions = divided(rooms, MAX_ROOMS_PER_QUERY);
  const answers = new Map<string[], RoomPhase[]>();
  portions.forEach((portion, place) => {
    const phases = select({
      from: registerRecords<RoomPhase>({ fase: asText }),
      where: [
        ['locale', 'in', portion],
        ['fase', 'in', CLEANING_PHASES],
        ...during(from.getTime(), to.getTime()),
      ],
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
