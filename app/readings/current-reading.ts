import { perStore } from '../ground/state';

/** What belongs to the current reading besides its form fields, such as the photo and the value read from it. */
export const currentReading = perStore(() => ({
  machine: '',
  /** When the user last changed a field of the form, in epoch ms; 0 for never. */
  touched: 0,
  /** Increases each time the form is set up, such as when the user chooses a machine. */
  beginnings: 0,
  /** The scaled photo, as a data URL. */
  photo: null as string | null,
  /** The scaled photo as a promise, as scaling takes seconds on a slow phone. */
  scaling: Promise.resolve(null) as Promise<string | null>,
  /** The pending text recognition. Answers for earlier photos are ignored. */
  awaited: null as symbol | null,
  originalOcrValue: null as number | null,
  /** The user has unlocked the value, or the photo could not be read because there was no network. */
  isManualOverride: false,
}));
