/**
 * Characters that we convert ourselves, since Unicode's conversion is often missing or misleading: "≠" would become
 * "=".
 */
const REPLACEMENTS: Record<string, string> = {
  '€': 'EUR',
  '°': '',
  º: 'o',
  ª: 'a',
  '−': '-',
  '‐': '-',
  '‑': '-',
  '‒': '-',
  '–': '-',
  '—': '-',
  '―': '-',
  '‘': "'",
  '’': "'",
  '‚': "'",
  ʼ: "'",
  '′': "'",
  '“': '"',
  '”': '"',
  '„': '"',
  '″': '"',
  '«': '"',
  '»': '"',
  '…': '...',
  '•': '-',
  '·': '.',
  '≤': '<=',
  '≥': '>=',
  '≠': '!=',
  '≈': '~',
  '±': '+/-',
  '×': 'x',
  '÷': ':',
  '⁄': '/',
  '→': '->',
  '←': '<-',
  ß: 'ss',
  æ: 'ae',
  Æ: 'AE',
  œ: 'oe',
  Œ: 'OE',
  ø: 'o',
  Ø: 'O',
  ł: 'l',
  Ł: 'L',
  đ: 'd',
  Đ: 'D',
  ı: 'i',
};

/** Converts a character to ASCII; `undefined` if that is impossible. Accents and invisible joiners are removed. */
export function toAscii(sign: string): string | undefined {
  const known = REPLACEMENTS[sign];
  if (known !== undefined) return known;
  const parts = [...sign.normalize('NFKD').replace(/\p{M}|\p{Cf}/gu, '')].map(
    (part) => REPLACEMENTS[part] ?? part,
  );
  return parts.every((part) => /^[ -~]*$/.test(part)) ? parts.join('') : undefined;
}
