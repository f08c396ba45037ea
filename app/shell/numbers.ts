/** The number at the beginning of what was typed, with a comma or a point; `null` where there is none. */
export function typedNumber(typed: string): number | null {
  const number = Number.parseFloat(typed.replace(',', '.'));
  return Number.isFinite(number) ? number : null;
}
