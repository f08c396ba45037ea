import { beforeAll, expect, it, test } from 'vitest';
import { loadTable } from '../../shell/dictionary';
import { dayOfOpened } from '../completed-today';
import { CONFIG_FASI, DEFAULT_SCHEDULE } from '../schedule-record';
import type { Answer, OpenPhase } from './open-phase';
import { isSignedAt, missingIn, signedRecords } from './signature';

beforeAll(() => loadTable('it'));

const at = (day: number, hour: number, minute = 0) => new Date(2026, 2, day, hour, minute);

const YES = { status: true, note: '' };
const no = (note: string) => ({ status: false, note });
const milk = { code: 'M1', name: 'Latte', loc: '', qty: 0, lotto: ' L1 ', scadenza: '2027-01-31' };

/** A phase with two questions, one product and one machine. The machine is in two lists, and already has a reading. */
const phase = (answers: Record<string, Answer>, changed: Partial<OpenPhase> = {}): OpenPhase => ({
  store: 'Trattoria',
  phase: 'APERTURA',
  place: '',
  early: false,
  since: new Date(2026, 2, 24, 8),
  day: '2026-03-24',
  questions: ['Luci', 'Gas', 'Luci'],
  answers: new Map(Object.entries(answers)),
  products: [milk],
  isSample: false,
  minibar: null,
  fridgeBefore: null,
  blocks: [
    { title: 'Tutti', machines: ['Frigo'] },
    { title: 'Frigo', machines: ['Frigo'] },
  ],
  machines: new Map([
    [
      'Frigo',
      {
        type: 'freddo',
        photoRule: 'OPTIONAL',
        status: { done: true, hasPhoto: false, valore: 3, cloro: '--', ph: '--', isAlarm: false },
      },
    ],
  ]),
  notes: 'Tutto bene',
  isTried: false,
  isBeingSigned: false,
  record: 'a',
  ...changed,
});

test.each<[string, OpenPhase, unknown]>([
  ['an answer to the last question', phase({}), { what: 'answer', question: 'Luci' }],
  ['a reason', phase({ Luci: YES, Gas: no('  ') }), { what: 'reason', question: 'Gas' }],
  ['a reading', phase({ Luci: YES, Gas: YES }, { machines: new Map(), products: [] }), { what: 'readings' }],
  [
    'a complete year',
    phase({ Luci: YES, Gas: YES }, { products: [{ ...milk, scadenza: '0527-01-31' }] }),
    { what: 'lots' },
  ],
  ['a lot', phase({ Luci: YES, Gas: YES }, { products: [{ ...milk, lotto: ' ' }] }), { what: 'lots' }],
  ['nothing', phase({ Luci: YES, Gas: no('Guasto') }), null],
])('what is missing before a phase can be signed: %s', (_, open, missing) => {
  expect(missingIn(open)).toEqual(missing);
});

it('the answers in a signed phase are recorded in the store and in the register', () => {
  const open = phase({ Luci: YES, Gas: no(' Guasto ') });
  const signer = { uid: 'u1', email: 'anna.rossi@example.com' };
  const moment = new Date(2026, 2, 24, 11);
  const { storeCopy, registerCopy } = signedRecords(open, DEFAULT_SCHEDULE, signer, moment);
  expect(storeCopy).toMatchObject({
    checklist: { Luci: YES, Gas: no('Guasto') },
    controlli_eseguiti: [
      '✅ Luci',
      '⚠️ NO: Gas (Motivo: Guasto)',
      '✅ Luci',
      '📦 Latte (M1)  (L: L1 - Scad: 2027-01-31)',
      'RILEVAZIONE PARAMETRI COMPLETA (2 Macchine)',
    ],
    email: 'anna.rossi@example.com',
    is_late: true,
    firmato: true,
  });
  expect(registerCopy).toMatchObject({ esito: 'RITARDO', operatore: 'anna.rossi', note: 'Tutto bene' });
  expect(registerCopy.dati).toEqual([
    { task: 'Latte (M1) ', esito: 1, tipo: 'prodotto', lotto: 'L1', scadenza: '2027-01-31' },
    { task: 'Luci', esito: 1, valore: '', tipo: 'check' },
    { task: 'Gas', esito: 0, valore: 'Guasto', tipo: 'check' },
    { task: 'Rilevazione Parametri', esito: 1, valore: '2/2 Macchine', tipo: 'macchinari' },
  ]);
});

it('questions of any length and wording can be recorded', () => {
  const questions = ['è'.repeat(2000), '__proto__'];
  const open = phase(Object.fromEntries(questions.map((question) => [question, YES])), { questions });
  open.answers.set('__proto__', YES);
  const { storeCopy, registerCopy } = signedRecords(
    open,
    DEFAULT_SCHEDULE,
    { uid: 'u1', email: null },
    at(24, 8),
  );
  const names = Object.keys(storeCopy.checklist);
  expect(names.map((name) => new TextEncoder().encode(name).length)).toEqual([998, 10]);
  expect(registerCopy.dati.filter(({ tipo }) => tipo === 'check').map(({ task }) => task)).toEqual(questions);
});

test.each<[string, string, Date, boolean, Date]>([
  ['in its hours', '2026-03-24', at(24, 22, 30), false, at(24, 22, 30)],
  ['after midnight', '2026-03-24', at(25, 0, 10), false, new Date(+at(25, 0) - 1)],
  ['the next morning', '2026-03-24', at(25, 8), true, new Date(+at(25, 0) - 1)],
  ['at 03:59, after the clock change', '2026-03-28', at(29, 3, 59), false, new Date(+at(29, 0) - 1)],
  ['after 04:00, after the clock change', '2026-03-28', at(29, 4, 5), true, new Date(+at(29, 0) - 1)],
])('a closing signed %s is dated within its own evening', (_, day, now, isOld, recorded) => {
  const closing = phase({ Luci: YES, Gas: YES }, { phase: 'CHIUSURA', day });
  CONFIG_FASI.value = DEFAULT_SCHEDULE;
  expect(dayOfOpened(closing, now) !== day).toBe(isOld);
  const { storeCopy, registerCopy } = signedRecords(
    closing,
    DEFAULT_SCHEDULE,
    { uid: 'u1', email: null },
    now,
  );
  expect(storeCopy.timestamp.toDate()).toEqual(recorded);
  expect(storeCopy.data_stringa).toBe(recorded.toLocaleString());
  expect(storeCopy.is_late).toBe(recorded.getHours() === 23);
  // Only a record with exactly this time is the page's own: one signed two seconds later may come from another tab.
  expect([0, 2000].map((later) => isSignedAt(storeCopy, new Date(+now + later)))).toEqual([true, false]);
  // If the record is dated earlier than it was signed, both copies also contain the real time of signing.
  for (const copy of [storeCopy, registerCopy]) expect(copy.firmato_il ?? +recorded).toBe(+now);
});
