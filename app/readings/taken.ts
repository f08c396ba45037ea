import { perStore } from '../ground/state';

/** The reading that is being taken, beside what its form holds: above all its photo, and what that has brought. */
export const taken = perStore(() => ({
  /** The equipment that it is taken of, and when somebody last did something about it, in epoch milliseconds. */
  machine: '',
  touched: 0,
  /** How often the form was set up: by a choice, or because the screen was opened again. */
  beginnings: 0,
  /** The scaled photo, as a data URL. */
  photo: null as string | null,
  /** The same for whoever does not wait until it is scaled: that takes seconds, on a slow phone. */
  scaling: Promise.resolve(null) as Promise<string | null>,
  /** The recognition whose answer still counts: of the last photo, until the reading ends. */
  awaited: null as symbol | null,
  originalOcrValue: null as number | null,
  /** The value was typed although the photo should have given it. */
  isManualOverride: false,
}));
