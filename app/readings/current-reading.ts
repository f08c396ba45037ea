import { perStore } from '../ground/state';

/** What belongs to the current reading besides its form fields, such as the photo and the value read from it. */
export const currentReading = perStore(() => ({
  /** The machine, and when the user last changed a field of the form, in epoch ms (0 for never). */
  machine: '',
  touched: 0,
  /** How often the form was set up, such as by choosing a machine or reopening the screen. */
  beginnings: 0,
  /** The scaled photo, as a data URL. */
  photo: null as string | null,
  /** The scaled photo as a promise, as scaling takes seconds on a slow phone. */
  scaling: Promise.resolve(null) as Promise<string | null>,
  /** The pending text recognition. Answers for earlier photos are ignored. */
  awaited: null as symbol | null,
  originalOcrValue: null as number | null,
  /** The user has unlocked the value to type it, or the photo could not be read without a network. */
  isManualOverride: false,
}));
