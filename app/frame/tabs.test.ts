import { describe, expect, it } from 'vitest';
import { isTillOnly, moduleTabs, type Standing, sidebarFor } from './tabs';

describe('module tabs', () => {
  it.each([
    ['a room shows its readings whatever its map says', 'rooms', { macchinari: false }, ['tab-rilevazione']],
    ['a van receives no goods', 'mobile', { merci: true, macchinari: true }, ['tab-rilevazione']],
    ['a fixed store prints labels unless told otherwise', 'fisso', {}, ['tab-labels']],
    ['labels can be switched off', 'fisso', { etichette: false, merci: true }, ['tab-merci']],
    ['a missing allergen switch is off', 'fisso', { etichette: false }, []],
    ['nothing is known before the record arrives', 'fisso', null, []],
    ['but a room always has its readings', 'rooms', null, ['tab-rilevazione']],
  ] as const)('%s', (_, type, modules, expected) => {
    expect([...moduleTabs(type, modules)].sort()).toEqual([...expected].sort());
  });
});

describe('sidebar', () => {
  const store: Standing = {
    role: 'utente',
    mode: null,
    inStore: true,
    type: 'fisso',
    modules: { etichette: false, macchinari: true },
  };
  const till = { etichette: false, comande: true, pos_only: true };

  it.each([
    ['staff', store, 'dashboard registro rilevazione'],
    ['administrator', { ...store, role: 'admin' }, 'dashboard opzioni registro report rilevazione'],
    ['staff at a till', { ...store, modules: till }, 'comande'],
    ['administrator at a till', { ...store, role: 'admin', modules: till }, 'comande opzioni'],
    [
      'till switch without orders changes nothing',
      { ...store, modules: { ...till, comande: false } },
      'dashboard registro',
    ],
    [
      'head office in a store',
      { ...store, role: 'superadmin', mode: 'LOCALE' },
      'back dashboard registro report rilevazione',
    ],
    [
      'receptionist in a store',
      { ...store, role: 'receptionist', mode: 'LOCALE' },
      'back dashboard registro rilevazione',
    ],
    [
      'group view',
      { ...store, role: 'receptionist', mode: 'VIEW', inStore: false },
      'back parco registro report',
    ],
    ['reader', { ...store, role: 'lettore', mode: 'VIEW', inStore: false }, 'parco registro report'],
    ['total management', { ...store, role: 'tech', mode: 'FULL' }, 'back opzioni'],
    ['total management of a till', { ...store, role: 'tech', mode: 'FULL', modules: till }, 'back opzioni'],
  ] as [string, Standing, string][])('%s', (_, standing, expected) => {
    const names = [...sidebarFor(standing)].map((id) =>
      id.replace('tab-', '').replace('btn-back-sa-app', 'back'),
    );
    expect(names.sort().join(' ')).toBe(expected);
  });

  it('counts a store as a till only for those who work in it', () => {
    expect(isTillOnly({ ...store, modules: till })).toBe(true);
    expect(isTillOnly({ ...store, modules: till, mode: 'FULL' })).toBe(false);
    expect(isTillOnly({ ...store, modules: till, inStore: false })).toBe(false);
  });
});
