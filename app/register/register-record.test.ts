import { describe, expect, test } from 'vitest';
import { findConfigInMap } from './register-record';

type Known = Record<string, { name?: string; nome?: string; nomi_precedenti?: string[] }>;

const named = (...names: string[]): Known => Object.fromEntries(names.map((name) => [name, { name }]));

describe("a record's equipment is found by name, even if the name was changed or typed differently", () => {
  test.each<[string, Known | undefined, string | undefined]>([
    ['Frigo 1', named('Cella', 'Frigo 1'), 'Frigo 1'],
    ['Frigo 10', named('Frigo 1', 'Frigo 10'), 'Frigo 10'],
    ['❄️ FRIGO-1', named('Frigo 1'), 'Frigo 1'],
    ['Frigo Bar', named('Frigo'), 'Frigo'],
    ['Zona Bar', named('Bar'), undefined],
    ['Frigo', named('Frigo Bar'), undefined],
    ['Frigo', { old: { nome: 'frigo' } }, 'old'],
    ['Fryer 1', { ...named('Fryer'), new: { name: 'Fritti sala', nomi_precedenti: ['Fryer 1'] } }, 'new'],
    ['Fryer 1', { new: { name: 'Fritti', nomi_precedenti: ['Fryer 1'] }, ...named('Fryer 1') }, 'Fryer 1'],
    // The names of this cold room and this freezer differ only in the sign: "+" or "-".
    ['Cella -', named('Cella +', 'Cella -'), 'Cella -'],
    ['Cella -', { ...named('Cella +'), new: { name: 'Freezer', nomi_precedenti: ['Cella -'] } }, 'new'],
    ['炸炉', named('冰箱', '炸炉'), '炸炉'],
    ['炸炉 1', named('冰箱 1'), undefined],
    ['❄️', named('🍟'), undefined],
    ['', named('Frigo'), undefined],
    ['Frigo', undefined, undefined],
  ])('about "%s" among %j: %s', (subject, equipment, found) => {
    expect(findConfigInMap(subject, equipment)).toBe(found && equipment?.[found]);
  });
});
