const NUMBER = /^([-−]\s*)?(\d+[.,]?\d*|[.,]\d+)$/;
const UNIT = /\s*(°\s*C?|C|%|kg|lt?|mc|min|mg\/l|ppm)$/i;

/**
 * The number that was typed, with a comma or a point, and perhaps its unit; `null` where it is none. "7..9" may have been
 * 7.9 or 79: whoever measured it knows, and a guess would make warm food cold.
 */
export const typedNumber = (typed: string): number | null => exactNumber(typed.trim().replace(UNIT, ''));

/** The same without a unit. */
export function exactNumber(typed: string): number | null {
  const [, minus, figures] = NUMBER.exec(typed.trim()) ?? [];
  if (!figures) return null;
  const number = Number(figures.replace(',', '.'));
  return minus ? 0 - number : number;
}
