import type { TextKey } from '../shell/dictionary';

/** How a product was processed: what a sheet stores, always in Italian, with what the editor shows for it. */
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

/** What a sheet says of it once its boxes are ticked anew: a sentence that has no box stays. */
export const processingAfter = (before: string[] = [], ticked: string[]) => [
  ...ticked,
  ...before.filter((sentence) => !PROCESSING.some(([own]) => own === sentence)),
];

/** Whether a sentence warns somebody, in the words of either language. */
export const isWarning = (sentence: string) =>
  /ATTENZIONE|Elevato tenore|WARNING|High content/.test(sentence);
