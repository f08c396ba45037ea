const DASHES = '-‐‑‒–—−﹣－';
const SIGNED = new RegExp(`^([${DASHES}+])?\\s*(.*)$`, 's');
const DECIMAL = /^(\d+[.,]?\d*|[.,]\d+)$/;
const UNIT = /\s*(°\s*C?|C|%|kg|lt?|litri|mc|min|mg\/l|ppm|lux|lx|V|dBm|pz|h|ore)$/i;

/**
 * Parses a number with a decimal comma or point, and perhaps a unit. "7..9" is `null`: it may be 7.9 or 79, and a wrong
 * guess could make warm food look cold.
 */
export const typedNumber = (typed: string): number | null => exactNumber(typed.trim().replace(UNIT, ''));

/** Like `typedNumber`, but a unit is not allowed. */
export const exactNumber = (typed: string): number | null => signed(typed, decimal);

/** A larger number of people or pieces is a typing error or a scanned barcode, and would ruin every total. */
export const MAX_COUNT = 1_000_000;

/** A whole number of people or pieces. "1.000" is rejected, since it may be 1 or 1000. */
export function typedCount(typed: string): number | null {
  const number = signed(typed.trim().replace(UNIT, ''), unambiguous);
  return Number.isInteger(number) && Math.abs(number!) <= MAX_COUNT ? number : null;
}

/** The whole number at the beginning of a text, as in "12 persone" or "2.7". "1.000" is rejected here, too. */
export function typedLeading(typed: string): number | null {
  const number = signed(typed, (figures) => {
    const [whole] = /^\d+(?!\d|[.,\s]\d{3}(?!\d))/.exec(figures) ?? [];
    return whole === undefined ? null : Number(whole);
  });
  return Math.abs(number ?? 0) <= MAX_COUNT ? number : null;
}

/** Limits for typed temperatures, in °C: the lowest, the highest, and the highest for ovens, such as a pizza oven. */
const MIN_TEMPERATURE = -100;
const MAX_TEMPERATURE = 300;
const MAX_OVEN_TEMPERATURE = 500;

const degreesUpTo = (hottest: number) => (typed: string) => {
  const degrees = typedNumber(typed);
  return degrees !== null && degrees >= MIN_TEMPERATURE && degrees <= hottest ? degrees : null;
};

/**
 * Parses the temperature of food or water. "625" is rejected as a mistyped 62.5: a check that only has a minimum would
 * accept it.
 */
export const typedTemperature = degreesUpTo(MAX_TEMPERATURE);

/** Parses the temperature of kitchen equipment, which includes ovens. */
export const typedOvenTemperature = degreesUpTo(MAX_OVEN_TEMPERATURE);

/** Parses a typed number, and cuts off its decimals. */
export function typedWhole(typed: string): number | null {
  const number = typedNumber(typed);
  return number === null ? null : Math.trunc(number) + 0;
}

/** A price such as "€ 1.250,00". "1.250" is rejected, since it may be 1.25 or 1250: the user has to decide. */
export const typedPrice = (typed: string): number | null =>
  grouped(typed.replace(CURRENCY, ' '), unambiguous);

/** An amount of gas, oil or water, such as the content of a tank. "1.250" is rejected, since it may be 1.25 or 1250. */
export function typedBulk(typed: string): number | null {
  const amount = grouped(typed.trim().replace(UNIT, ''), unambiguous);
  return amount !== null && amount > MAX_COUNT ? null : amount;
}

/** A product's cost per unit, such as a kilogram or litre. It may have three decimals, so "1.250" is 1.25. */
export const typedCost = (typed: string): number | null => grouped(typed.replace(CURRENCY, ' '), decimal);

const CURRENCY = /€|\beuro?\b/i;
/** A number with thousands separators, such as "1.250,00" or "1.250.000", but not "1.250", which may be 1.25. */
const GROUPED = /^\d{1,3}(?:([.,])\d{3})(?:(?:\1\d{3})*(?!\1)[.,]\d{0,2}|(?:\1\d{3})+)$/;

const grouped = (typed: string, single: (figures: string) => number | null) =>
  signed(typed, (figures) => {
    const [isGrouped, separator] = GROUPED.exec(figures) ?? [];
    return isGrouped ? decimal(figures.replaceAll(separator!, '')) : single(figures);
  });

const unambiguous = (figures: string) => (/^\d*[.,]\d{3}$/.test(figures) ? null : decimal(figures));

const decimal = (figures: string) => (DECIMAL.test(figures) ? Number(figures.replace(',', '.')) : null);

/** People and phones type many kinds of dashes as a minus sign. */
function signed(typed: string, read: (figures: string) => number | null): number | null {
  const [, sign, figures] = SIGNED.exec(typed.trim())!;
  const number = read(figures!);
  return number !== null && sign && sign !== '+' ? 0 - number : number;
}
