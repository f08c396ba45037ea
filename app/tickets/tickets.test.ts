import { describe, expect, test } from 'vitest';
import { type ClosedFilter, daysOfFilter } from './closed-period';
import { checkStep, mayTake, type Step } from './steps';
import { type ListedTicket, TICKET_STATES, type TicketState } from './ticket-record';
import { findingOf, officeNote, openedAt } from './ticket-texts';

test.each<[ClosedFilter, string, string, string]>([
  ['oggi', '2026-03-01T09:00', '2026-03-01', '2026-03-01'],
  ['ieri', '2026-03-01T09:00', '2026-02-28', '2026-02-28'],
  ['mese_corso', '2026-03-31T23:59', '2026-03-01', '2026-03-31'],
  ['mese_prec', '2026-03-31T09:00', '2026-02-01', '2026-02-28'],
  ['mese_prec', '2026-01-01T00:00', '2025-12-01', '2025-12-31'],
  ['anno', '2026-03-01T09:00', '2026-01-01', '2026-03-01'],
])('period "%s", chosen on %s, lasts from %s to %s', (filter, now, first, last) => {
  expect(daysOfFilter(filter, new Date(now))).toEqual([
    new Date(`${first}T00:00`).getTime(),
    new Date(`${last}T23:59:59.999`).getTime(),
  ]);
});

test.each<[string, (ticket: ListedTicket) => string, Partial<ListedTicket>, string]>([
  [
    'the note of an assignment is shown without the worker',
    officeNote,
    {
      note_presa_carico:
        'Intervento assegnato al tecnico: l@x.it. Note ufficio: Subito. Note ufficio: a voce ',
    },
    'Subito. Note ufficio: a voce',
  ],
  [
    'any other note is shown as it is',
    officeNote,
    { note_presa_carico: 'Chiamato frigorista' },
    'Chiamato frigorista',
  ],
  [
    'a reading shows its temperature and its outcome',
    findingOf,
    { temperatura_rilevata: 9.5, stato_rilevamento: 'FUORI' },
    '9.5°C - FUORI',
  ],
  [
    'a pool also shows chlorine and pH, even 0',
    findingOf,
    { temperatura_rilevata: 28, cloro: 0, ph: 7.2, stato_rilevamento: 'FUORI' },
    '28°C | Cl: 0 | pH: 7.2 - FUORI',
  ],
  [
    'zero degrees are shown',
    findingOf,
    { temperatura_rilevata: 0, stato_rilevamento: 'FUORI' },
    '0°C - FUORI',
  ],
  ['a pest shows only its outcome', findingOf, { stato_rilevamento: 'Positivo' }, 'Positivo'],
  [
    'a date from an American browser is shown in Italian',
    openedAt,
    {
      data_stringa_apertura: '2/1/2026, 9:00:00 AM',
      timestamp_apertura: new Date('2026-02-01T09:00').getTime(),
    },
    '1/2/2026, 09:00:00',
  ],
  [
    'a ticket without a stored date shows its timestamp',
    openedAt,
    { timestamp_apertura: new Date('2026-02-01T09:00').getTime() },
    '1/2/2026, 09:00:00',
  ],
  ['a missing date is left empty', openedAt, { timestamp_apertura: 0 }, ''],
  [
    'a date stored only as text is shown as it is',
    openedAt,
    { data_apertura: '1/2/2026', timestamp_apertura: 0 },
    '1/2/2026',
  ],
])('%s', (_, textOf, fields, expected) => {
  expect(textOf({ ...fields, id: '1' })).toBe(expected);
});

describe('a ticket step is possible only in certain states, and only for certain roles', () => {
  const { open, inCharge, assigned, repaired, verified, closed } = TICKET_STATES;
  const role = { takeCharge: 'tech', report: 'manutentore', verify: 'utente', close: 'superadmin' } as const;

  test.each<[Step, TicketState[]]>([
    ['takeCharge', [open]],
    ['report', [assigned]],
    ['verify', [repaired]],
    ['close', [inCharge, assigned, repaired, verified]],
  ])('%s needs the right state and role', (step, from) => {
    const isPossible = (now?: TicketState) => {
      try {
        checkStep(step, now, role[step]);
        return true;
      } catch {
        return false;
      }
    };
    expect([open, inCharge, assigned, repaired, verified, closed, undefined].filter(isPossible)).toEqual(
      from,
    );
    for (const other of ['lettore', 'receptionist'] as const) expect(mayTake(step, other)).toBe(false);
  });
});
