const DASHES = '-‐‑‒–—−﹣－';
const SIGNED = new RegExp(`^([${DASHES}+])?\\s*(.*)$`, 's');
const DECIMAL = /^(\d+[.,]?\d*|[.,]\d+)$/;
const UNIT = /\s*(°\s*C?|C|%|kg|lt?|litri|mc|min|mg\/l|ppm|lux|lx|V|dBm|pz|h|ore)$/i;

/**
 * The number that was typed, with a comma or a point, and perhaps its unit; `null` where it is none. "7..9" may have been
 * 7.9 or 79: whoever measured it knows, and a guess would make warm food cold.
 */
export const typedNumber = (typed: string): number | null => exactNumber(typed.trim().replace(UNIT, ''));

/** The same without a unit. */
export const exactNumber = (typed: string): number | null => signed(typed, decimal);

/** Nobody counts more people or pieces, and no total could be added up with it: it is a barcode, or a slip. */
export const MOST_COUNTED = 1_000_000;

/** A whole number, as of people or pieces. "1.000" napkins are not one. */
export function typedCount(typed: string): number | null {
  const number = signed(typed.trim().replace(UNIT, ''), clear);
  return Number.isInteger(number) && Math.abs(number!) <= MOST_COUNTED ? number : null;
}

/** The whole number with which it begins: "12 persone", "2.7". "1.000" is none here either. */
export function typedLeading(typed: string): number | null {
  const number = signed(typed, (figures) => {
    const [whole] = /^\d+(?!\d|[.,\s]\d{3}(?!\d))/.exec(figures) ?? [];
    return whole === undefined ? null : Number(whole);
  });
  return Math.abs(number ?? 0) <= MOST_COUNTED ? number : null;
}

/** Between these lies all that a kitchen, a freezer or a boiler has, in °C; an oven for pizza is hotter. */
const COLDEST = -100;
const HOTTEST = 300;
const HOTTEST_OVEN = 500;

const degreesUpTo = (hottest: number) => (typed: string) => {
  const degrees = typedNumber(typed);
  return degrees !== null && degrees >= COLDEST && degrees <= hottest ? degrees : null;
};

/** What a thermometer shows. "625" was 62.5: where only cold water is wrong, it would pass for hot. */
export const typedTemperature = degreesUpTo(HOTTEST);

/** The same of what stands in a kitchen. */
export const typedHeat = degreesUpTo(HOTTEST_OVEN);

/** The whole part of what was typed, as hours are counted. */
export function typedWhole(typed: string): number | null {
  const number = typedNumber(typed);
  return number === null ? null : Math.trunc(number) + 0;
}

/** What something costs: "€ 1.250,00". "1.250" may be either: it is none, and whoever typed it is asked. */
export const typedPrice = (typed: string): number | null => grouped(typed.replace(CURRENCY, ' '), clear);

/** What a tank or a drum holds, in kilograms or litres: there "1.250" may be either as well. */
export function typedBulk(typed: string): number | null {
  const amount = grouped(typed.trim().replace(UNIT, ''), clear);
  return amount !== null && amount > MOST_COUNTED ? null : amount;
}

/** What a kilogram or a piece costs the company, down to a thousandth: "1.250" is 1.25. */
export const typedCost = (typed: string): number | null => grouped(typed.replace(CURRENCY, ' '), decimal);

const CURRENCY = /€|\beuro?\b/i;
/** Thousands are set apart by the other sign than the decimals, or more than once. */
const GROUPED = /^\d{1,3}(?:([.,])\d{3})(?:(?:\1\d{3})*(?!\1)[.,]\d{0,2}|(?:\1\d{3})+)$/;

const grouped = (typed: string, single: (figures: string) => number | null) =>
  signed(typed, (figures) => {
    const [isGrouped, separator] = GROUPED.exec(figures) ?? [];
    return isGrouped ? decimal(figures.replaceAll(separator!, '')) : single(figures);
  });

const clear = (figures: string) => (/^\d*[.,]\d{3}$/.test(figures) ? null : decimal(figures));

const decimal = (figures: string) => (DECIMAL.test(figures) ? Number(figures.replace(',', '.')) : null);

/** People and their phones know many dashes. */
function signed(typed: string, read: (figures: string) => number | null): number | null {
  const [, sign, figures] = SIGNED.exec(typed.trim())!;
  const number = read(figures!);
  return number !== null && sign && sign !== '+' ? 0 - number : number;
}
