import type { Language } from '../ground/state';
import type { AllergenId } from './eu-allergens';

/** The allergens that guests can exclude: key, ID in `EU_ALLERGENS`, label, and Italian words that imply each. */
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

/** English words that imply each allergen, as patterns. Only whole words count: an eggplant has no egg. */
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

/**
 * Italian phrases that contain a word for an allergen but mean something else: nutmeg, coconut milk, suckling pig, half
 * shell.
 */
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

const GLUTEN_FREE = /senza glutine|gluten[- ]free/giu;

/** Words that make "gluten-free" only an option, such as "also": the usual product may contain gluten. */
const OPTIONAL =
  /\b(anche|also|con e|o|or|oppure|richiesta|request|scelta|disponibil[ei]|available|possib\p{L}+|alternativ[ae]|normal[ei]|variant[ei]|opzion\p{L}+|options?|può|can)(?!\p{L})/iu;

/**
 * Removes "gluten-free" from a text, so that it does not count as gluten. Keeps it in "also gluten-free": the usual
 * product may contain gluten.
 */
const removeGlutenFree = (text: string) =>
  text.replace(/[^,;\n]+/g, (part) =>
    OPTIONAL.test(part)
      ? part
      : part.replace(GLUTEN_FREE, (said, place: number) =>
          /con ?\//iu.test(part.slice(0, place)) ? said : '',
        ),
  );

/** Matches the start of a word. A lookbehind would be simpler, but an iPhone 7 rejects every file that contains one. */
const WORD_START = '(^|[^\\p{L}])';

/** Harmless words that contain the name of a food with allergens: "bovino" (beef) contains "vino" (wine). */
const CONTAINING_WORDS = new RegExp(
  `${WORD_START}(b?ovino|\\p{L}+orata|s?granat\\p{L}+|granoturco|mel[ao]gran[ao]|nocellara|nocerin[ao]|(?:de|s)nocciolat[aeio]|nuov[ao]|platters?|pomegranates?|scorzone|scozzes[ei])(?!\\p{L})`,
  'giu',
);

const HARMLESS_IN_ENGLISH = /((?:coconut|cocoa|almond|soya?|rice|oat|peanut) )(?:milk|butter|cream)/giu;

const PATTERNS = TABLE.map(([, official, , italian]) => ({
  official,
  it: new RegExp(italian.replaceAll(', ', '|'), 'iu'),
  en: new RegExp(`${WORD_START}(${ENGLISH[official].replaceAll(', ', '|')})(?!\\p{L})`, 'iu'),
}));

/** Returns the allergens that a text implies. An Italian word also counts inside a longer one: "gamberini". */
export function namedIn(text: string, languages: readonly Language[] = ['it', 'en']): AllergenId[] {
  const words = removeGlutenFree(text.replace(HARMLESS, ''))
    .replace(HARMLESS_IN_ENGLISH, '$1')
    .replace(CONTAINING_WORDS, '$1');
  return PATTERNS.filter((names) => languages.some((language) => names[language].test(words))).map(
    ({ official }) => official,
  );
}
