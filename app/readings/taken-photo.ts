import { perStore } from '../ground/state';

/** The photo of the reading that is being taken, and what it has brought. */
export const taken = perStore(() => ({
  /** The scaled photo, as a data URL. */
  photo: null as string | null,
  /** Goes on until the photo that was taken last is scaled: seconds, on a slow phone. */
  scaling: Promise.resolve() as Promise<unknown>,
  /** Whose display it shows: it is no evidence for any other machine. */
  machine: '',
  /** The recognition whose answer still counts: of the last photo, until the reading ends. */
  awaited: null as symbol | null,
  originalOcrValue: null as number | null,
  /** The value was typed although the photo should have given it. */
  isManualOverride: false,
}));
