import { expect, test, vi } from 'vitest';
import { forgetStore, perStore, state } from './state';

test('leaving a store clears its data and redraws all screens, even if one redraw fails', () => {
  const fault = vi.spyOn(console, 'error').mockImplementation(() => {});
  const machines = perStore<string[]>(() => []);
  const phases = perStore<string | null>(() => null);
  machines.value = ['Frigo'];
  phases.value = 'APERTURA';
  state.CURRENT_LOCALE_FEATURES = { gas: true };
  const seen: unknown[] = [];
  machines.whenSet(() => {
    throw new Error('cannot draw');
  });
  machines.whenSet((left) => seen.push([left, phases.value]));

  forgetStore();
  expect(seen).toEqual([[[], null]]);
  expect(fault).toHaveBeenCalledOnce();
  expect(state.CURRENT_LOCALE_FEATURES).toBeNull();
  fault.mockRestore();
});
