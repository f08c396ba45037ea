import { settings } from '../ground/project';

/** A `mailto:` link to support. */
export const supportLetter = (subject: string) =>
  `mailto:${settings.support}?subject=${encodeURIComponent(subject)}`;
