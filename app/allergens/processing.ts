import type { TextKey } from '../shell/dictionary';

/** Processing notes and warnings for a product: the Italian sentence that sheets store, its icon and its label. */
export const PROCESSING: readonly [sentence: string, icon: string, label: TextKey][] = [
  ["Contiene ingredienti surgelati o congelati all'origine", '❄️', 'opt_ing_surg_testo'],
  ['Sottoposto ad abbattimento termico preventivo (Reg. CE 853/04)', '🧊', 'opt_abbattimento_testo'],
  ['Prodotto decongelato', '💧', 'opt_decongelato_testo'],
  [
    "ATTENZIONE COLORANTI: Può influire negativamente sull'attività e l'attenzione dei bambini.",
    '🍬',
    'opt_coloranti_testo',
  ],
  [
    'Elevato tenore di caffeina / Contiene edulcoranti / Contiene liquirizia. Non raccomandato per bambini, in gravidanza o soggetti ipertesi.',
    '☕',
    'opt_caffeina_testo',
  ],
];

/** Returns the sentences to store: those of the ticked checkboxes, and already stored ones that have no checkbox. */
export const processingAfter = (before: string[] = [], ticked: string[]) => [
  ...ticked,
  ...before.filter((sentence) => !PROCESSING.some(([own]) => own === sentence)),
];

/** Whether a sentence is a warning, in Italian or English. */
export const isWarning = (sentence: string) =>
  /ATTENZIONE|Elevato tenore|WARNING|High content/.test(sentence);
