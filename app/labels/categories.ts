import { spoken, type TextKey, text } from '../shell/dictionary';

interface Category {
  value: string;
  icon: string;
  /** What it is called where it is chosen, with examples. */
  key: TextKey;
  english: string;
}

export const CATEGORIES = [
  { value: 'Freschi', icon: '🥗', key: 'opt_cat_freschi', english: 'FRESH' },
  { value: 'Congelati', icon: '❄️', key: 'opt_cat_congelati', english: 'FROZEN' },
  { value: 'Secchi', icon: '📦', key: 'opt_cat_secchi', english: 'DRY' },
  { value: 'Varie', icon: '🏷️', key: 'opt_cat_altro', english: 'MISC' },
] as const satisfies readonly Category[];

/** The category of what belongs to no other. */
export const UNSORTED = 'Varie';

const known = (value: string): Category | undefined =>
  CATEGORIES.find((category) => category.value === value);

export const iconOf = (value: string) => known(value)?.icon ?? '🏷️';

/** Freschi: the first word of the name by which it is chosen. */
export const wordFor = (value: string) => {
  const category = known(value);
  return category ? text(category.key).split(' ')[0]! : value;
};

/** FRESCHI */
export const badgeFor = (value: string) =>
  spoken(value.toUpperCase(), known(value)?.english ?? value.toUpperCase());
