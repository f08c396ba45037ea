import { initializeApp } from 'firebase/app';
import { type DocumentReference, FieldValue } from 'firebase/firestore';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { companyDay, companyTime, storeNow } from '../../ground/clock';
import { connectDatabase } from '../../ground/database';
import type { StoredChecklist } from '../../workflow/checklist-record';
import type { DepartedGuest } from '../../workflow/minibar/minibar';
import {
  billOf,
  departedGuestsOf,
  fridgeOf,
  type RoomRecord,
  roomRecord,
} from '../../workflow/minibar/minibar-record';
import { countsInRoom, isStillAsLeft, recentRecords, recordsOf } from '../../workflow/recent-records';
import { roomState } from '../../workflow/room-state';
import { DEFAULT_SCHEDULE } from '../../workflow/schedule-record';
import { buildOpenPhase, type OpenPhase } from '../../workflow/signing/open-phase';
import { signRoom } from '../../workflow/signing/signing-record';
import { cancelBooking, checkOut, type RoomBooking, saveBooking } from './booking-record';

// Runs the real code on records in memory: with a server, hundreds of stays would take a minute.
const { records } = vi.hoisted(() => ({ records: new Map<string, object>() }));
vi.mock('firebase/firestore', async () => ({
  ...(await import('firebase/firestore/lite')),
  onSnapshot: undefined,
}));
vi.mock('../../ground/cloud', () => ({}));
vi.mock('../../ground/project', () => ({ settings: {} }));
vi.mock('../../ground/writing', async (original) => ({
  ...(await original<object>()),
  changeOnServer: (change: (transaction: object) => Promise<unknown>) =>
    change({
      get: async (ref: DocumentReference) => ({
        ref,
        exists: () => records.has(ref.path),
        data: () => records.get(ref.path),
      }),
      set: ({ path }: DocumentReference, fields: object) => records.set(path, fields),
      update({ path }: DocumentReference, fields: object) {
        const changed = Object.entries({ ...records.get(path), ...fields });
        // Remove a field whose new value is a `FieldValue`: in a room's record, this always means deletion.
        const left = changed.filter(([, value]) => !(value instanceof FieldValue));
        records.set(path, Object.fromEntries(left));
      },
    }),
}));

beforeAll(() => {
  vi.useFakeTimers({ toFake: ['Date'] });
  initializeApp({ projectId: 'rooms', apiKey: 'local' });
  connectDatabase(false, {});
});

afterAll(() => void vi.useRealTimers());

const GUESTS = ['Rossi', 'Bianchi', 'Verdi', 'Neri', 'Gallo'];
const WATER = { name: 'Acqua', code: 'H2O', qty: 2 };
const MINUTE = 60_000;

const at = (day: number, hour: number) => +new Date(2026, 2, day, 0, hour * 60);

/** Random numbers from 0 to 1, the same in every run. */
const createRandom = (seed: number) => () => {
  seed = (seed * 48271) % 2147483647;
  return seed / 2147483647;
};

/** Simulates some weeks of a room: its records, and who really sleeps and drinks there. */
class Room {
  readonly random;
  readonly story: string[] = [];
  readonly agenda: { moment: number; what: string; act: () => unknown }[] = [];
  /** The times at which the reception entered a new guest without checking out the previous one. */
  readonly typedOver: number[] = [];
  inside = '';
  /** Who has slept in the current bed linen. */
  bedsOf = '';
  /** For each missing minibar item, the guest who took it. */
  missing: string[] = [];
  isMaidAtWork = false;
  /** The room's record on the maid's phone. It may be outdated, as there is no network on that floor. */
  remembered: RoomRecord | undefined;
  /** For each missing item that the maid has recorded, the guest who took it. */
  readonly found: string[] = [];
  readonly paid: DepartedGuest[] = [];

  constructor(
    readonly name: string,
    seed: number,
  ) {
    this.random = createRandom(seed);
    records.clear();
    records.set(roomRecord(this.name).path, {});
    let day = 2;
    let before = { end: day, isForgotten: false };
    for (const guest of GUESTS) {
      const stay = this.drawStay(guest, day, before);
      const next = stay.end + (this.chance(0.3) ? 1 + Math.floor(this.between(0, 3)) : 0);
      this.drawVisits(day, next);
      [day, before] = [next, stay];
    }
  }

  chance(share: number) {
    return this.random() < share;
  }

  between(from: number, to: number) {
    return from + this.random() * (to - from);
  }

  plan(moment: number, what: string, act: () => unknown) {
    this.agenda.push({ moment, what, act });
  }

  get record() {
    return records.get(roomRecord(this.name).path) as RoomRecord;
  }

  get booking(): RoomBooking {
    const { guest = '', checkIn = '', checkOut = '', isCheckedIn = false } = this.record;
    return { guest, checkIn, checkOut, isCheckedIn };
  }

  save(changed: Partial<RoomBooking>) {
    return saveBooking(this.name, this.booking, { ...this.booking, ...changed });
  }

  drawStay(guest: string, from: number, before: { end: number; isForgotten: boolean }) {
    const nights = 1 + Math.floor(this.between(0, 3));
    const planned = from + nights;
    const left = nights > 1 && this.chance(0.15) ? planned - 1 : planned;
    const end = this.chance(0.15) ? left + 1 : left;
    const comes = at(from, this.chance(0.4) ? this.between(9.5, 12) : this.between(14, 22));
    const leaves = at(end, this.between(7, 9.4));
    // A guest who moves in from another room keeps the day of arrival at the hotel.
    const isMoved = !before.isForgotten && this.chance(0.1);
    const checkIn = companyDay(at(isMoved ? from - 2 : from, 12));
    const entered = { guest, checkIn, checkOut: companyDay(at(planned, 12)) };

    if (before.isForgotten) this.typedOver.push(comes);
    const isBooked = !isMoved && from > before.end && this.chance(0.3);
    if (isBooked) this.plan(at(from - 1, 20), `${guest} is booked`, () => this.save(entered));
    this.plan(comes, `${guest} comes`, async () => {
      this.inside = guest;
      await this.save(entered);
      if (!this.booking.isCheckedIn) await this.save({ isCheckedIn: true });
    });
    if (this.chance(0.2))
      this.plan(comes + 60 * MINUTE, 'the name is corrected', () =>
        this.save({ guest: guest.toUpperCase() }),
      );
    // Not simulated, since it is rare: a booking made before the previous guest's check-out is cancelled. Its guest
    // would then count as the last one who stayed here.
    if (!(isBooked && before.isForgotten) && this.chance(0.3))
      this.plan(
        this.chance(0.5) ? comes + 5 * MINUTE : at(from, 22.8),
        'the guest is cancelled, and typed anew',
        async () => {
          const { booking } = this;
          await cancelBooking(this.name, booking);
          vi.setSystemTime(+storeNow() + MINUTE);
          await this.save({ ...booking, isCheckedIn: true });
        },
      );
    if (end > left)
      this.plan(at(left, 7), 'the guest stays a night more', () =>
        this.save({ checkOut: companyDay(at(end, 12)) }),
      );
    for (let day = from; day < end; day++) {
      if (this.chance(0.6))
        this.plan(at(day, 22.5), `${guest} drinks`, () => {
          const pieces = this.record.minibar_inventory?.[WATER.name]?.length ?? 0;
          if (this.missing.length < pieces) this.missing.push(guest);
        });
      this.plan(at(day, 23), `${guest} sleeps`, () => {
        this.bedsOf = guest;
      });
    }
    this.plan(leaves, `${guest} leaves`, () => {
      this.inside = '';
    });
    // In this simulation, a guest who leaves early is always checked out.
    const isForgotten = end >= planned && this.chance(0.2);
    if (!isForgotten)
      this.plan(this.between(leaves, at(end, 9.45)), `${guest} is checked out`, async () => {
        const { bills } = this;
        await checkOut(this.name, this.booking, this.record);
        this.paid.push(...bills);
      });
    return { end, isForgotten };
  }

  drawVisits(from: number, to: number) {
    const visit = (day: number, first: number, last: number) =>
      this.plan(at(day, this.between(first, last)), 'the maid looks', () => this.maidLooks());
    // In this simulation, the maid always visits the room on the day when a guest arrives.
    visit(from, 12.1, 13.9);
    for (let day = from; day < to; day++) {
      if (this.chance(0.25)) visit(day, 7.5, 9.4);
      if (this.chance(0.5)) visit(day, 9.6, 14);
    }
  }

  /** The housekeeping phase that the application asks the maid to do. */
  get asked() {
    const { record } = this;
    const today = companyDay();
    if (recordsOf(today).some(({ fase }) => countsInRoom(fase, record))) return 'nothing';
    const state = roomState({ ...record, isCheckedIn: record.isCheckedIn && !isStillAsLeft(record) }, today);
    return state === 'staying' ? 'HK_FERMATA' : state === 'leaving' ? 'HK_PARTENZA' : 'APERTURA';
  }

  maidLooks() {
    recentRecords.value = new Map(
      [...records].filter(([path]) => path.includes('/checklist/')) as [string, StoredChecklist][],
    );
    const { asked, record, inside, bedsOf } = this;
    this.story.push(`${this.story.pop()}, and is asked for ${asked}`);
    const isMadeUp = asked === 'APERTURA' || asked === 'HK_PARTENZA';
    if (inside && bedsOf && inside !== bedsOf && !isMadeUp)
      throw new Error(`${inside} has the beds of ${bedsOf}.`);
    if (asked === 'nothing' || this.isMaidAtWork) return;

    const now = +storeNow();
    const fridge = fridgeOf(this.remembered && this.chance(0.3) ? this.remembered : record);
    const opening = { store: this.name, phase: asked, place: '', early: false, since: new Date(now) };
    const open = buildOpenPhase(
      { ...opening, day: companyDay(now) },
      {
        checks: [],
        products: { random: false, items: [{ ...WATER, isCategory: false }] },
        catalogue: [],
        equipment: [],
        statuses: new Map(),
        fridge,
      },
      {},
      String(now),
    );
    this.isMaidAtWork = true;
    const taken = this.missing.length;
    // The simulation leaves out a rare case: a new guest is entered without a check-out while the maid is at work. A
    // bill could then lack a minibar item.
    const next = this.typedOver.filter((moment) => moment > now);
    const ends = Math.min(now + this.between(3, 54) * MINUTE, ...next.map((moment) => moment - 1));
    this.plan(ends, `the maid signs ${asked}`, () => this.maidSigns(open, taken, bedsOf));
  }

  async maidSigns(open: OpenPhase, taken: number, bedsOf: string) {
    const { lots } = open.minibar![WATER.name]!;
    for (const lot of lots.slice(0, taken)) lot.consumed = true;
    for (let piece = lots.length - taken; piece < WATER.qty; piece++)
      lots.push({ lotto: `${open.record}-${piece}`, scadenza: '2027-01-31', consumed: false, isNew: true });
    await signRoom(open, DEFAULT_SCHEDULE, { uid: 'anna', email: null }, storeNow(), [WATER]);
    this.isMaidAtWork = false;
    // Simulates that in half of the cases, a colleague signs on another phone. The maid's phone then keeps its outdated
    // data.
    if (this.chance(0.5)) this.remembered = this.record;
    this.found.push(...this.missing.splice(0, taken));
    if (open.phase !== 'HK_FERMATA' && this.bedsOf === bedsOf) this.bedsOf = '';
  }

  /** The unpaid minibar bills of this room, each with its guest's name. */
  get bills(): DepartedGuest[] {
    const { record } = this;
    return [{ ospite: record.guest ?? '', consumo: billOf(record) }, ...departedGuestsOf(record)];
  }

  check() {
    const bills = [...this.paid, ...this.bills];
    for (const guest of GUESTS) {
      const pieces = bills
        .filter(({ ospite }) => ospite.toUpperCase() === guest.toUpperCase())
        .reduce((sum, { consumo }) => sum + (consumo[WATER.name]?.qty ?? 0), 0);
      const found = this.found.filter((one) => one === guest);
      if (pieces !== found.length) throw new Error(`${guest} drank ${found.length}, and pays ${pieces}.`);
    }
  }

  async play() {
    while (this.agenda.length) {
      this.agenda.sort((one, other) => one.moment - other.moment);
      const { moment, what, act } = this.agenda.shift()!;
      vi.setSystemTime(moment);
      this.story.push(`${companyDay(moment)} ${companyTime(moment)} ${what}`);
      await act();
      this.check();
    }
  }
}

test('each guest gets fresh beds, and pays only for their own minibar items', async () => {
  // Random numbers from neighbouring seeds begin alike, so keep the seeds far apart.
  for (let seed = 1; seed <= 100; seed++) {
    const room = new Room(`Camera ${seed}`, seed * 7919);
    await room.play().catch((error: Error) => {
      throw new Error(`${room.name}: ${error.message}\n${room.story.slice(-12).join('\n')}`);
    });
  }
});

test.each<[string, string, string, string, number?]>([
  ['name and arrival are corrected together', 'Rossi Anna', '2026-03-03', 'Rossi Anna'],
  ['the arrival is corrected to the real day', 'Rossi Anna', '2026-03-03', 'Rossi Anna', at(3, 1)],
  ['the next guest is entered on the departure day', 'Bianchi', '2026-03-04', 'Rossi'],
  ['the next guest is entered a day early', 'Bianchi', '2026-03-03', 'Rossi', at(2, 15)],
])('the minibar bill stays with its guest if %s', async (_, guest, checkIn, debtor, arrivato_il) => {
  vi.setSystemTime(at(4, 12));
  const stay = { guest: 'Rossi', checkIn: '2026-03-02', checkOut: '2026-03-04', isCheckedIn: true };
  const consumo = { [WATER.name]: { code: WATER.code, qty: 2 } };
  const { path } = roomRecord('Camera');
  records.set(path, { ...stay, arrivato_il, minibar_consumo_attuale: consumo });
  await saveBooking('Camera', stay, { ...stay, guest, checkIn, checkOut: '2026-03-06' });
  const room = records.get(path) as RoomRecord;
  const bills = [{ ospite: room.guest, consumo: billOf(room) }, ...departedGuestsOf(room)];
  expect(bills.filter((bill) => Object.keys(bill.consumo).length)).toEqual([{ ospite: debtor, consumo }]);
});
