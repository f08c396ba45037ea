import { perStore } from '../ground/state';

/** The data of the current reading that is not in the form's fields, such as its photo. */
export const currentReading = perStore(() => ({
  machine: '',
  /** When the user last changed a field of the form, in epoch ms; 0 for never. */
  touched: 0,
  /** Counts how often the form was set up, such as when the user chose a machine. */
  beginnings: 0,
  /** The scaled photo, as a data URL. */
  photo: null as string | null,
  /** The scaled photo as a promise, as scaling takes seconds on a slow phone. */
  scaling: Promise.resolve(null) as Promise<string | null>,
  /** The pending text recognition. Answers for earlier photos are ignored. */
  awaited: null as symbol | null,
  originalOcrValue: null as number | null,
  /**
   * `true` if the user has unlocked the value field, or if the photo could not be read because there was no network.
   */
  isManualOverride: false,
}));
