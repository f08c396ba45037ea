import { describe, expect, it } from 'vitest';
import { isTillOnly, moduleTabs, type SidebarContext, sidebarFor } from './tabs';

describe('a store’s type and modules decide which module tabs it shows', () => {
  it.each([
    [
      'a room has its readings even if they are switched off',
      'rooms',
      { macchinari: false },
      ['tab-rilevazione'],
    ],
    ['a van receives no goods', 'mobile', { merci: true, macchinari: true }, ['tab-rilevazione']],
    ['a fixed store has labels by default', 'fisso', {}, ['tab-labels']],
    ['labels can be switched off', 'fisso', { etichette: false, merci: true }, ['tab-merci']],
    ['allergens are off by default', 'fisso', { etichette: false }, []],
    ['a fixed store has no tabs before its record arrives', 'fisso', null, []],
    ['a room has its readings even before its record arrives', 'rooms', null, ['tab-rilevazione']],
  ] as const)('%s', (_, type, modules, expected) => {
    expect([...moduleTabs(type, modules)].sort()).toEqual([...expected].sort());
  });
});

describe('the user’s role, workspace and store decide which sidebar entries are shown', () => {
  const store: SidebarContext = {
    role: 'utente',
    mode: null,
    inStore: true,
    type: 'fisso',
    modules: { etichette: false, macchinari: true },
  };
  const till = { etichette: false, comande: true, pos_only: true };

  it.each([
    ['staff see neither reports nor options', store, 'dashboard registro rilevazione'],
    [
      'an administrator also sees reports and options',
      { ...store, role: 'admin' },
      'dashboard opzioni registro report rilevazione',
    ],
    ['staff at a till only see the orders', { ...store, modules: till }, 'comande'],
    [
      'an administrator at a till also sees the options',
      { ...store, role: 'admin', modules: till },
      'comande opzioni',
    ],
    [
      'a till without the orders module is a usual store',
      { ...store, modules: { ...till, comande: false } },
      'dashboard registro',
    ],
    [
      'in a store, the head office sees reports, but no options',
      { ...store, role: 'superadmin', mode: 'LOCALE' },
      'back dashboard registro report rilevazione',
    ],
    [
      'in a store, a receptionist sees neither reports nor options',
      { ...store, role: 'receptionist', mode: 'LOCALE' },
      'back dashboard registro rilevazione',
    ],
    [
      'the group view has no home screen and no module tabs',
      { ...store, role: 'receptionist', mode: 'VIEW', inStore: false },
      'back parco registro report',
    ],
    [
      'a reader cannot go back to the workspace menu',
      { ...store, role: 'lettore', mode: 'VIEW', inStore: false },
      'parco registro report',
    ],
    ['full management has one tab, the options', { ...store, role: 'tech', mode: 'FULL' }, 'back opzioni'],
    [
      'full management of a till does not show the orders',
      { ...store, role: 'tech', mode: 'FULL', modules: till },
      'back opzioni',
    ],
  ] as [string, SidebarContext, string][])('%s', (_, standing, expected) => {
    const names = [...sidebarFor(standing)].map((id) =>
      id.replace('tab-', '').replace('btn-back-sa-app', 'back'),
    );
    expect(names.sort().join(' ')).toBe(expected);
  });

  it('a user counts as working at a till only inside the store, and not while managing it', () => {
    expect(isTillOnly({ ...store, modules: till })).toBe(true);
    expect(isTillOnly({ ...store, modules: till, mode: 'FULL' })).toBe(false);
    expect(isTillOnly({ ...store, modules: till, inStore: false })).toBe(false);
  });
});
