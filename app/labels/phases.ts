import { typedWhole } from '../ground/numbers';
import { isUnknown } from '../ground/stored';
import type { TextKey } from '../shell/dictionary';

/** The durations of a label, in the order of the parameters of `startLabelWizard`. */
export const HOUR_FIELDS = [
  // From the start of thawing until the product is ready. Only valid if `ore_scongelamento_scadenza` is set, too.
  'ore_scongelamento_pronto',
  'ore_scongelamento_scadenza',
  'ore_apertura',
  'ore_linea',
  'ore_cottura',
] as const;

/**
 * Durations in hours, counted from labelling. If the time until expiry after a step such as thawing is missing or 0,
 * the product does not have this step.
 */
export type Hours = { [Field in (typeof HOUR_FIELDS)[number]]?: number };

/** A step in the kitchen that starts a new shelf life. */
export interface Phase {
  id: 'thaw' | 'open' | 'line' | 'cook';
  icon: string;
  expiry: Exclude<keyof Hours, 'ore_scongelamento_pronto'>;
  ready?: 'ore_scongelamento_pronto';
  /** Name of the kitchen step, such as thawing, on the label and in the wizard that prints the label. */
  key: TextKey;
  /** The step's name in the group's catalogue: `listedAs` with its icon, `inCatalogue` without it. */
  listedAs: TextKey;
  inCatalogue: TextKey;
  /** The step's name as a tooltip: the list of a store's products shows each step as an icon. */
  hint: [italian: string, english: string];
  /**
   * Heading above this step's hours in the settings of a store's labels. If missing, the tooltip `hint` is the heading.
   */
  inStore?: TextKey;
}

export const PHASES: readonly Phase[] = [
  {
    id: 'thaw',
    icon: '🧊',
    expiry: 'ore_scongelamento_scadenza',
    ready: 'ore_scongelamento_pronto',
    key: 'js_lbl_scongelamento',
    listedAs: 'opt_fase_scong',
    inCatalogue: 'opt_fase_scong_testo',
    hint: ['Scongelamento', 'Thawing'],
  },
  {
    id: 'open',
    icon: '✂️',
    expiry: 'ore_apertura',
    key: 'js_lbl_apertura',
    listedAs: 'opt_fase_aper',
    inCatalogue: 'opt_fase_aper_testo',
    hint: ['Apertura', 'Opening'],
    inStore: 'js_aperto',
  },
  {
    id: 'line',
    icon: '🛠️',
    expiry: 'ore_linea',
    key: 'js_lbl_linea',
    listedAs: 'opt_fase_prep',
    inCatalogue: 'opt_fase_prep_testo',
    hint: ['In Linea', 'Line Prep'],
    inStore: 'js_in_linea',
  },
  {
    id: 'cook',
    icon: '🔥',
    expiry: 'ore_cottura',
    key: 'js_lbl_cottura',
    listedAs: 'opt_fase_cotto',
    inCatalogue: 'opt_fase_cotto_testo',
    hint: ['Cottura', 'Cooking'],
    inStore: 'js_cotto',
  },
];

/** Returns the steps, such as thawing, for which the product has a shelf life, even an unreadable one. */
export const phasesOf = (hours: Hours) =>
  PHASES.filter(({ expiry }) => hours[expiry]! > 0 || isUnknown(hours[expiry]));

export const hoursText = (hours: number | undefined) => (isUnknown(hours) ? '?' : String(hours));

/** Returns a product's shelf lives in a store: the store's own if saved, even 0, otherwise the group's. */
export const effectiveHours = (ofGroup: Hours, ofStore: Hours): Hours =>
  Object.fromEntries(HOUR_FIELDS.map((field) => [field, ofStore[field] ?? ofGroup[field] ?? 0]));

/** The typed hours without decimals; 0 if they are no number. */
export const typedHours = (typed: string | null) => typedWhole(typed ?? '') ?? 0;

/** Returns the typed hours. Unreadable stored hours leave their field empty, and stay until the user types others. */
export const hoursIn = (typed: Record<string, string | null>, before: Hours = {}): Hours =>
  Object.fromEntries(
    HOUR_FIELDS.filter((field) => field in typed && (typed[field] || !isUnknown(before[field]))).map(
      (field) => [field, typedHours(typed[field]!)],
    ),
  );
