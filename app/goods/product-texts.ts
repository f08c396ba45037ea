import type { TextKey } from '../shell/dictionary';
import type { ProductClass } from './product-record';

/** The dictionary keys for the names of the product classes. */
export const CLASS_NAMES: Record<ProductClass, TextKey> = {
  'Food (Alimentari)': 'scarti_opt_food',
  'Beverage (Bevande)': 'scarti_opt_beverage',
  'Non-Food (Chimica/Pack)': 'scarti_opt_nonfood',
};

/** The units in which products are counted, as they are stored and as the form offers them. */
export const UNIT_NAMES: [unit: string, italian: string, english: string][] = [
  ['Kg', 'Kg', 'Kg'],
  ['Lt', 'Litri', 'Litres'],
  ['Pz', 'Pezzi', 'Pieces'],
  ['Porzioni', 'Porzioni', 'Portions'],
  ['Ct', 'Cartoni', 'Boxes'],
];
