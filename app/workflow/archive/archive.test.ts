import { beforeAll, beforeEach, describe, expect, test } from 'vitest';
import { loadAllTables, setLanguage } from '../../shell/dictionary';
import { setOnePhaseCheck } from '../../shell/print-texts';
import { archivedPhase, failedChecks, outcomeOf } from './checklist-facts';
import { completion, type DayRecord, toneOf } from './completion';

beforeAll(loadAllTables);
beforeEach(() => {
  setLanguage('it');
  setOnePhaseCheck(() => false);
});

describe('the archive shows the names of phases and their failed checks', () => {
  test.each([
    ['HK_FERMATA', true, 'RASSETTO FERMATA'],
    ['hk_partenza', true, 'PULIZIA PARTENZA'],
    ['APERTURA', true, 'PULIZIA COMPLETA (Arrivo)'],
    ['APERTURA', false, 'APERTURA'],
    ['SOSTA', false, 'SOSTA'],
  ])('phase %s, in a room: %s, is shown as "%s"', (phase, isRoom, called) => {
    expect(archivedPhase(phase, isRoom)).toBe(called);
  });

  test('an opening phase is shown as "FASE UNICA" if the store now has a single daily phase', () => {
    setOnePhaseCheck(() => true);
    expect(archivedPhase('APERTURA', false)).toBe('FASE UNICA');
  });

  test('failed checks are listed, also from older records without reasons', () => {
    const checklist = { Forno: { status: false, note: 'Rotto' }, Luci: { status: true, note: '' } };
    expect(failedChecks({ checklist })).toEqual([{ check: 'Forno', reason: 'Rotto' }]);
    const bare = { Forno: true, Luci: false } as never;
    expect(failedChecks({ checklist: bare })).toEqual([{ check: 'Luci', reason: '' }]);
    expect(outcomeOf({ checklist })).toEqual(['⚠️ ANOMALIE', 'bad']);
    expect(outcomeOf({ checklist: {} })).toEqual(['✅ PERFETTO', 'ok']);
    expect(outcomeOf({ checklist, is_lost: true, giustificata: true })).toEqual(['⚠️ GIUSTIFICATA', 'warn']);
  });
});

describe('the day log shows how much of each phase is done', () => {
  const question = (text: string) => ({ text, type: 'standard' });
  const fridges = { text: 'Frigoriferi', type: 'tipo_freddo' };
  const checklists = { APERTURA: ['Luci', 'Forno'].map(question), CHIUSURA: [question('Gas '), fridges] };

  test.each<[string, DayRecord[], opening: number, closing: number]>([
    ['no records', [], 0, 0],
    [
      'a check that failed',
      [
        {
          fase: 'APERTURA',
          dati: [
            { task: 'Luci', esito: 1 },
            { task: 'Forno', esito: 0 },
          ],
        },
      ],
      50,
      0,
    ],
    [
      'a phase that was signed twice',
      Array(2).fill({
        fase: 'APERTURA',
        dati: [
          { task: 'luci', esito: 1 },
          { item: 'Forno', status: 'SÌ' },
        ],
      }),
      100,
      0,
    ],
    ['a check of another phase', [{ fase: 'APERTURA', dati: [{ nome: 'gas', esito: 'Conforme' }] }], 0, 100],
    ['an unknown check', [{ fase: 'chiusura', dati: [{ task: 'Acqua', esito: true }] }], 0, 100],
    [
      'products and machines',
      [
        {
          fase: 'APERTURA',
          dati: [
            { task: 'Luci', tipo: 'prodotto', esito: 1 },
            { task: 'Forno', tipo: 'macchinari', esito: 1 },
          ],
        },
      ],
      0,
      0,
    ],
    ['an old record', [{ type: 'checklist', fase: 'APERTURA', esito: 'COMPLETED' }], 100, 0],
    ['invalid records', [{ dati: 'x' as never }, { dati: [null as never] }], 0, 0],
  ])('how much of the opening and the closing is done: %s', (_, records, opening, closing) => {
    expect(completion(records, checklists)).toEqual({ APERTURA: opening, TURNO: null, CHIUSURA: closing });
  });

  test('only a fully completed phase is shown in green', () => {
    expect([0, 40, 41, 99, 100].map(toneOf)).toEqual(['bad', 'bad', 'warn', 'warn', 'ok']);
  });
});
