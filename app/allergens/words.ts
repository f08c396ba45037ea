import type { Language } from '../ground/state';
import type { AllergenId } from './eu-allergens';

/**
 * What guests can exclude, the allergen of the sheets that it is, and the words of a recipe that tell of it: recipes name one
 * nut as well as many.
 */
const TABLE = [
  [
    'Glutine',
    'glutine',
    '🌾 Glutine',
    'glutine, grano, frumento, orzo, farro, segale, avena, kamut, cereali',
  ],
  [
    'Latte',
    'latte',
    '🥛 Latte / Lattosio',
    'latte, lattosio, fiordilatte, formaggio, formaggi, mozzarella, mozzarelle, mozzarelline, burro, panna, yogurt, ricotta, grana, parmigiano, pecorino, scamorza, scamorze, gorgonzola, mascarpone, caseina, latticini',
  ],
  ['Uova', 'uova', '🥚 Uova', 'uova, uovo, albume, albumi, tuorlo, tuorli, maionese'],
  [
    'Pesce',
    'pesce',
    '🐟 Pesce',
    'pesce, pesci, tonno, salmone, acciughe, acciuga, alici, merluzzo, branzino, orata, spada, baccala, baccalà',
  ],
  [
    'Crostacei',
    'crostacei',
    '🦐 Crostacei',
    'crostacei, crostaceo, gamberi, gambero, gamberoni, gamberone, gamberetti, gamberetto, scampi, scampo, aragosta, astice, granchio, mazzancolle, mazzancolla',
  ],
  [
    'Molluschi',
    'molluschi',
    '🐙 Molluschi',
    'molluschi, mollusco, cozze, cozza, vongole, vongola, calamari, calamaro, polpo, polipo, seppie, seppia, totani, totano, ostriche, ostrica',
  ],
  [
    'Frutta a guscio',
    'frutta_guscio',
    '🌰 Frutta a guscio',
    'guscio, noci, noce, nocciole, nocciola, mandorle, mandorla, pistacchi, pistacchio, pinoli, pinolo, anacardi, anacardo, frutta secca',
  ],
  ['Arachidi', 'arachidi', '🥜 Arachidi', 'arachidi, arachide, noccioline, peanuts'],
  ['Soia', 'soia', '🌱 Soia', 'soia, soja, edamame, tofu'],
  ['Sedano', 'sedano', '🥬 Sedano', 'sedano'],
  ['Senape', 'senape', '🌭 Senape', 'senape'],
  ['Sesamo', 'sesamo', '🥯 Sesamo', 'sesamo'],
  ['Solfiti', 'solfiti', '🍷 Solfiti', 'solfiti, anidride solforosa, vino'],
  ['Lupini', 'lupini', '🌼 Lupini', 'lupini, lupino'],
] as const satisfies [key: string, official: AllergenId, label: string, words: string][];

/** The same for who writes in English. They count as whole words alone: an eggplant is no egg. */
const ENGLISH: Record<AllergenId, string> = {
  glutine: 'gluten, wheat, barley, rye, spelt, oats?, cereals?',
  latte: 'milk, dairy, lactose, cheese, butter, cream, yoghurt',
  uova: 'eggs?, mayonnaise',
  pesce: 'fish, tuna, salmon, anchovy, anchovies',
  crostacei: 'crustaceans?, shellfish, shrimps?, prawns?, lobster, crab',
  molluschi: 'molluscs?, shellfish, mussels?, clams?, squid, octopus, oysters?',
  frutta_guscio: 'nuts?, walnuts?, hazelnuts?, almonds?, pistachios?, cashews?',
  arachidi: 'peanuts?',
  soia: 'soya?',
  sedano: 'celery',
  senape: 'mustard',
  sesamo: 'sesame',
  solfiti: 'sulphites?, sulfites?, wine',
  lupini: 'lupins?',
};

export type AllergenKey = (typeof TABLE)[number][0];

export const DEFINIZIONE_ALLERGENI = TABLE.map(([key, official, label]) => ({ key, official, label }));

/** What is called like an allergen and is none: nutmeg, the milk of a coconut, a suckling pig, mussels on the half shell. */
const HARMLESS = new RegExp(
  [
    'noc[ei] (moscat[ae]|di (?=bovin|burro|cap[ae]sant|cocco|maial|manzo|prosciutt|scottona|suin|vitell))',
    'grano saraceno',
    "(latte|burro|panna) (di |d['’])(?=cocco|cacao|mandorl|so[ij]a|riso|avena|arachid)",
    'yogurt di (?=so[ij]a)',
    '(agnell|caprett|maial|porc|suin|vitell)\\p{L}* da latte',
    '(mezzo|½|1/2) guscio',
  ].join('|'),
  'giu',
);

/** What is said to have no gluten. */
const FREE = /senza glutine|gluten[- ]free/giu;

/** Words beside it by which it is only a choice: who does not ask for it has gluten. */
const BY_CHOICE =
  /\b(anche|also|con e|o|or|oppure|richiesta|request|scelta|disponibil[ei]|available|possib\p{L}+|alternativ[ae]|normal[ei]|variant[ei]|opzion\p{L}+|options?|può|can)(?!\p{L})/iu;

/** Leaves it out where nothing up to the next comma makes it a choice. */
const withoutFree = (text: string) =>
  text.replace(/[^,;\n]+/g, (part) =>
    BY_CHOICE.test(part)
      ? part
      : part.replace(FREE, (said, place: number) => (/con ?\//iu.test(part.slice(0, place)) ? said : '')),
  );

/** Where a word begins. A pattern that looks behind would keep an iPhone 7 from reading this file at all. */
const BEGINNING = '(^|[^\\p{L}])';

/** Words that only have one inside: beef has "vino", a golden onion "orata", a pitted olive "nocciola", a platter "latte". */
const INSIDE = new RegExp(
  `${BEGINNING}(b?ovino|\\p{L}+orata|s?granat\\p{L}+|granoturco|mel[ao]gran[ao]|nocellara|nocerin[ao]|(?:de|s)nocciolat[aeio]|nuov[ao]|platters?|pomegranates?|scorzone|scozzes[ei])(?!\\p{L})`,
  'giu',
);

const HARMLESS_IN_ENGLISH = /((?:coconut|cocoa|almond|soya?|rice|oat|peanut) )(?:milk|butter|cream)/giu;

const NAMED = TABLE.map(([, official, , italian]) => ({
  official,
  it: new RegExp(italian.replaceAll(', ', '|'), 'iu'),
  en: new RegExp(`${BEGINNING}(${ENGLISH[official].replaceAll(', ', '|')})(?!\\p{L})`, 'iu'),
}));

/** The allergens that a text names, be it in brackets. An Italian word also counts within another: "gamberini". */
export function namedIn(text: string, languages: readonly Language[] = ['it', 'en']): AllergenId[] {
  const words = withoutFree(text.replace(HARMLESS, ''))
    .replace(HARMLESS_IN_ENGLISH, '$1')
    .replace(INSIDE, '$1');
  return NAMED.filter((names) => languages.some((language) => names[language].test(words))).map(
    ({ official }) => official,
  );
}
