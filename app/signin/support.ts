import { settings } from '../ground/project';

/** A `mailto:` link to support. The subject tells where the user has clicked it. */
export const supportLetter = (subject: string) =>
  `mailto:${settings.support}?subject=${encodeURIComponent(subject)}`;
