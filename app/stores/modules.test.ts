import { describe, expect, it } from 'vitest';
import type { ModuleMap, StoreType } from '../ground/state';
import {
  changedModules,
  DAILY_WORK,
  DOCUMENTS,
  isSwitchedOn,
  moduleCards,
  moduleMapOf,
  withDefaults,
} from './modules';

const shownAsOn = (modules: ModuleMap, type: StoreType) =>
  [...DAILY_WORK, ...DOCUMENTS]
    .map(([module]) => module)
    .filter((module) => isSwitchedOn(modules, module, type));

describe('a module switch shows the stored choice, or else a default', () => {
  it.each([
    ['a fixed site has labels by default', 'fisso', {}, 'allergeni etichette sds pest_control'],
    ['a vehicle has no labels by default', 'mobile', {}, 'allergeni sds pest_control'],
    [
      'modules that are switched off stay off',
      'fisso',
      { etichette: false, allergeni: false, sds: false, pest_control: false },
      '',
    ],
    [
      'a room can have labels switched on',
      'rooms',
      { etichette: true, merci: true, sds: false },
      'merci allergeni etichette pest_control',
    ],
  ] as [string, StoreType, ModuleMap, string][])('%s', (_, type, modules, expected) => {
    expect(shownAsOn(modules, type).join(' ')).toBe(expected);
  });
});

describe('saving the module switches does not change the legionella module', () => {
  const hub = { gas_hub_mode: 'SLAVE', gas_hub_servente: 'Centrale' } as const;
  const saved = moduleMapOf((id) => ['feat-switch-laundry', 'feat-switch-pest'].includes(id), hub);

  it('each module is saved as on or off, except the legionella module', () => {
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

  it('only modules that the user has switched are saved, or all if none are stored yet', () => {
    const stored: ModuleMap = { macchinari: true, legionella_control: true };
    const switches = { ...withDefaults(stored, 'fisso'), merci: true, allergeni: false };
    expect(changedModules(switches, stored, 'fisso')).toEqual({ merci: true, allergeni: false });
    expect(changedModules(saved, undefined, 'fisso')).toEqual(saved);
  });
});

it("a store's settings show cards only for active modules, but a room always shows its pools", () => {
  const shown = (modules: ModuleMap, type: StoreType) =>
    moduleCards(modules, type).flatMap(([card, isShown]) => (isShown ? [card] : []));
  expect(shown({ merci: true, gas: false }, 'fisso')).toEqual(['loc-config-merci-card']);
  expect(shown({}, 'rooms')).toEqual(['card-config-macchinari']);
});
