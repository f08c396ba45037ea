import { describe, expect, test } from 'vitest';
import { pickValue } from './display-text';
import { type Equipment, equipmentFrom } from './equipment-record';

const freezer: Partial<Equipment> = { min: -22, max: -18 };
const room: Partial<Equipment> = { min: 0, max: 4 };
const locked = { locked: true };

describe('the likely reading is picked from the text on a photo of a display', () => {
  test.each<[string, Partial<Equipment> | null, number | null]>([
    ['-40 -18.2', { ...freezer, ...locked }, -18.2],
    ['2.0', { ...freezer, ...locked }, null],
    ['2.0 -19', freezer, -19],
    ['2026-03-24 3.5', { min: 0, max: 10 }, 3.5],
    ['24/03/26 4,2', room, 4.2],
    ['24/03/2026 4,2', room, 4.2],
    ['12:30 3.5', room, 12],
    ['T1 3.5', room, 1],
    ['150', room, 150],
    ['150', { ...room, ...locked }, null],
    ['0.0', { ...room, ...locked }, 0],
    ['19 -15 4', room, 4],
    ['40 39.5', { type: 'olio', max: 25 }, 39.5],
    ['Err', room, null],
    ['70 12', null, 12],
  ])('a display with "%s" is read, with the limits %o, as %s', (read, record, value) => {
    const equipment = record ? equipmentFrom({ name: 'Frigo', ...record }) : undefined;
    expect(pickValue(read, equipment)).toBe(value);
  });
});
