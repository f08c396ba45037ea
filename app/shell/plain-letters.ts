/** Signs that lose their meaning with their form, or that have no plain letter inside. */
const SPELLED: Record<string, string> = {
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

/** A sign as plain letters spell it; `undefined` where they cannot. Accents go, as do the signs that only join others. */
export function spelledPlainly(sign: string): string | undefined {
  const known = SPELLED[sign];
  if (known !== undefined) return known;
  const parts = [...sign.normalize('NFKD').replace(/\p{M}|\p{Cf}/gu, '')].map(
    (part) => SPELLED[part] ?? part,
  );
  return parts.every((part) => /^[ -~]*$/.test(part)) ? parts.join('') : undefined;
}
