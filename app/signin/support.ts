import { settings } from '../ground/project';

/** The address that opens a letter to support; the subject says where the question comes from. */
export const supportLetter = (subject: string) =>
  `mailto:${settings.support}?subject=${encodeURIComponent(subject)}`;
