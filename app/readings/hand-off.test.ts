import { expect, test } from 'vitest';
import { byName, CONFIG_MACCHINARI, fromRecord } from './equipment-record';
import { markMeasured, readOnRound } from './hand-off';

test('a machine that was renamed on a round is not asked for again', () => {
  const named = (name: string, ...earlier: string[]) => fromRecord({ name, nomi_precedenti: earlier });
  CONFIG_MACCHINARI.value = byName([named('Cella carni', 'Cella 2'), named('Frigo')]);
  markMeasured('Cella 2', { hasPhoto: false, valore: 3, cloro: '--', ph: '--', isAlarm: false });
  expect(['Cella carni', 'Frigo'].map((name) => readOnRound(name)?.valore)).toEqual([3, undefined]);
});
