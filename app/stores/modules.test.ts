import { describe, expect, it } from 'vitest';
import type { ModuleMap, StoreType } from '../ground/state';
import { completed, DAILY_WORK, DOCUMENTS, moduleCards, moduleMapOf, showsAsOn, switched } from './modules';

const shownAsOn = (modules: ModuleMap, type: StoreType) =>
  [...DAILY_WORK, ...DOCUMENTS]
    .map(([module]) => module)
    .filter((module) => showsAsOn(modules, module, type));

describe('switches', () => {
  it.each([
    ['a fixed site also prints labels', 'fisso', {}, 'allergeni etichette sds pest_control'],
    ['a vehicle does not', 'mobile', {}, 'allergeni sds pest_control'],
    [
      'what was switched off stays off',
      'fisso',
      { etichette: false, allergeni: false, sds: false, pest_control: false },
      '',
    ],
    [
      'a room that prints labels all the same',
      'rooms',
      { etichette: true, merci: true, sds: false },
      'merci allergeni etichette pest_control',
    ],
  ] as [string, StoreType, ModuleMap, string][])('%s', (_, type, modules, expected) => {
    expect(shownAsOn(modules, type).join(' ')).toBe(expected);
  });
});

describe('the map that is saved', () => {
  const hub = { gas_hub_mode: 'SLAVE', gas_hub_servente: 'Centrale' } as const;
  const saved = moduleMapOf((id) => ['feat-switch-laundry', 'feat-switch-pest'].includes(id), hub);

  it('says something about every module, and keeps its hands off the legionella register', () => {
    expect(Object.keys(saved)).toHaveLength(22);
    expect(saved).toMatchObject({
      hotel_laundry: true,
      pest_control: true,
      merci: false,
      pos_only: false,
      ...hub,
    });
    expect(saved).not.toHaveProperty('legionella_control');
  });

  it('changes what somebody has switched, however little the record says, and everything where it says nothing', () => {
    const stored: ModuleMap = { macchinari: true, legionella_control: true };
    const switches = { ...completed(stored, 'fisso'), merci: true, allergeni: false };
    expect(switched(switches, stored, 'fisso')).toEqual({ merci: true, allergeni: false });
    expect(switched(saved, undefined, 'fisso')).toEqual(saved);
  });
});

it('shows the cards of the modules in use; a room always has its pools', () => {
  const shown = (modules: ModuleMap, type: StoreType) =>
    moduleCards(modules, type).flatMap(([card, isShown]) => (isShown ? [card] : []));
  expect(shown({ merci: true, gas: false }, 'fisso')).toEqual(['loc-config-merci-card']);
  expect(shown({}, 'rooms')).toEqual(['card-config-macchinari']);
});
