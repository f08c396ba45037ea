import { expect, test, vi } from 'vitest';
import { forgetStore, perStore, state } from './state';

test('nothing of a store outlives it, and each screen is told, whatever another makes of it', () => {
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
