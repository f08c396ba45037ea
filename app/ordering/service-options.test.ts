import { expect, test } from 'vitest';
import { hearTheHour } from '../ground/clock';
import { coverCharge, optionsFrom, type ServiceOptions, withEarlierCharge } from './service-options';

const HOUR = 3_600_000;

test('A table keeps the cover charge with which it began, unless that was a slip', () => {
  // At one o'clock from 2 to 3, at two by mistake to 40, and at once to 4.
  const changes = [
    [1, 3],
    [2, 40],
    [2.05, 4],
  ] as const;
  let options = { costo_coperto: 2 } as ServiceOptions;
  for (const [hour, costo_coperto] of changes) {
    const changed = withEarlierCharge({ ...options, costo_coperto }, options, hour * HOUR);
    options = optionsFrom(JSON.parse(JSON.stringify(changed))) as ServiceOptions;
  }
  const at = (hour: number) => coverCharge(options, { timestamp_invio: hour * HOUR });
  expect([0.5, 1.5, 2.01, 3].map(at)).toEqual([2, 3, 4, 4]);
  expect(coverCharge(options)).toBe(4);
});

test('What nobody could read was charged to nobody, and what is only saved again is no change', () => {
  const before = optionsFrom({ costo_coperto: 'due' }) as ServiceOptions;
  const read = withEarlierCharge({ ...before, costo_coperto: 2 }, before, HOUR);
  expect(coverCharge(read, { timestamp_invio: 1 })).toBe(2);
  expect(withEarlierCharge(read, read, 2 * HOUR)).toEqual(read);
});

test('A change that was entered while a clock was a year ahead holds from now on, and can be changed again', () => {
  const now = Date.now();
  hearTheHour(new Headers({ date: new Date(now).toUTCString() }), now);
  const before = { costo_coperto: 2 } as ServiceOptions;
  const changed = withEarlierCharge({ ...before, costo_coperto: 3 }, before, now + 365 * 24 * HOUR);
  const again = withEarlierCharge({ ...changed, costo_coperto: 4 }, changed, now);
  const at = (options: ServiceOptions, moment: number) => coverCharge(options, { timestamp_invio: moment });
  expect([at(changed, now), at(again, now - HOUR), at(again, now + 1)]).toEqual([3, 3, 4]);
});
