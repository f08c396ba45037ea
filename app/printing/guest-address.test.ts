import { beforeEach, expect, test, vi } from 'vitest';
import { settings } from '../ground/project';
import { guestAddress, hostOutOfReach } from './guest-address';

vi.mock('../ground/project', () => ({ settings: {} }));

beforeEach(() => void vi.unstubAllGlobals());

test.each([
  ['http://localhost:8080/', undefined, 'http://localhost:8080/', 'localhost'],
  ['https://zelu.example.com/app/?x=1', '', 'https://zelu.example.com/app/', undefined],
  ['http://localhost:8080/', 'https://menu.example.com', 'https://menu.example.com/', undefined],
  ['http://localhost:8080/', 'https://example.com/menu', 'https://example.com/menu/', undefined],
])('page at %s, public address %s: the menu is at %s', (href, domain, place, unreachable) => {
  vi.stubGlobal('location', { href });
  settings.Zelu_MENU_DOMAIN = domain;
  expect(guestAddress('Bar & Co', { sala: 'Sala', tavolo: '1' })).toBe(
    `${place}menu_digitale?locale=Bar%20%26%20Co&sala=Sala&tavolo=1`,
  );
  expect(hostOutOfReach()).toBe(unreachable);
});
