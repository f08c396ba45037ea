import { spoken, type TextKey } from '../shell/dictionary';

interface Category {
  value: string;
  icon: string;
  /** The category's name in selection lists, with examples. */
  key: TextKey;
  english: string;
}

export const CATEGORIES = [
  { value: 'Freschi', icon: '🥗', key: 'opt_cat_freschi', english: 'Fresh' },
  { value: 'Congelati', icon: '❄️', key: 'opt_cat_congelati', english: 'Frozen' },
  { value: 'Secchi', icon: '📦', key: 'opt_cat_secchi', english: 'Dry' },
  { value: 'Varie', icon: '🏷️', key: 'opt_cat_altro', english: 'Misc' },
] as const satisfies readonly Category[];

/** The category of products that fit into no other. */
export const UNSORTED = 'Varie';

const known = (value: string): Category | undefined =>
  CATEGORIES.find((category) => category.value === value);

export const iconOf = (value: string) => known(value)?.icon ?? '🏷️';

/** The category's name in the user's language, such as "Freschi". */
export const wordFor = (value: string) => spoken(value, known(value)?.english ?? value);

/** The category's name in capitals, such as "FRESCHI". */
export const badgeFor = (value: string) => wordFor(value).toUpperCase();
