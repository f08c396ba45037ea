import { type Product, productsIn } from '../../goods/product-record';
import { asTime } from '../../ground/stored';
import type { Equipment } from '../../readings/equipment-record';
import { ALL_MACHINES, type Check, MACHINES_OF_TYPE, ONE_MACHINE } from '../checks-record';
import type { PhaseProducts } from '../product-checks-record';

/** A product that a phase asks for. */
export interface AskedProduct extends Pick<Product, 'code' | 'name' | 'nomi_precedenti'> {
  /** Where the product is kept; may be empty. */
  loc: string;
  /** In a hotel room: how many pieces the full minibar holds. */
  qty: number;
}

/** The products configured for a phase, each once. A category adds the products that it currently has. */
export function askedProducts(
  { items }: PhaseProducts,
  catalogue: readonly Pick<
    Product,
    'code' | 'name' | 'nomi_precedenti' | 'category' | 'categorie_precedenti' | 'pos_ven'
  >[],
): AskedProduct[] {
  const all = items.flatMap(({ isCategory, code = '', name, nomi_precedenti, loc = '', qty = 0 }) =>
    isCategory
      ? productsIn(name, catalogue).map((product) => ({
          code: product.code,
          name: product.name,
          nomi_precedenti: product.nomi_precedenti,
          loc: loc || (product.pos_ven ?? ''),
          qty,
        }))
      : [{ code, name, nomi_precedenti, loc, qty }],
  );
  const byCode = new Map<string, AskedProduct>();
  for (const product of all) if (!byCode.has(productKey(product))) byCode.set(productKey(product), product);
  return [...byCode.values()];
}

/**
 * Returns the products that were in one of the phase's categories, and may have been moved to another category since
 * `moment`.
 */
export const movedSince = (moment: number, { items }: PhaseProducts, catalogue: readonly Product[]) =>
  catalogue.filter(({ category, categorie_precedenti: before, timestamp_modifica: changed }) => {
    const hasLeft = items.some(
      ({ isCategory, name }) => isCategory && name !== category && before?.includes(name),
    );
    return hasLeft && (asTime(changed)?.toMillis() ?? moment) >= moment;
  });

/** Identifies a product by its code, or by its name in older lists without codes. */
export const productKey = ({ code, name }: Pick<AskedProduct, 'code' | 'name'>) => code || name;

const SAMPLE_SIZE = 3;

/** Picks a random sample of the products. Those that are `kept` stay in it, in their order. */
export function sampleOf(products: AskedProduct[], kept: readonly string[], random = Math.random) {
  const stay = kept.flatMap((key) => products.filter((product) => productKey(product) === key));
  const others = products.filter((product) => !stay.includes(product));
  while (stay.length < SAMPLE_SIZE && others.length)
    stay.push(...others.splice(Math.floor(random() * others.length), 1));
  return stay;
}

/** How a product is named on the screen of a phase, and in its record. */
export const productText = ({ name, code, loc }: AskedProduct) =>
  `${name} (${code}) ${loc ? `[${loc}]` : ''}`;

/** A group of machines that must be read in a phase, with its heading. */
export interface MachineBlock {
  title: string;
  /** The machines' names; empty if the store has no equipment in use. */
  machines: string[];
}

export const isQuestion = ({ type }: Check) =>
  type !== ALL_MACHINES && !type.startsWith(ONE_MACHINE) && !type.startsWith(MACHINES_OF_TYPE);

export const asksForMachines = (checks: readonly Check[]) => !checks.every(isQuestion);

/** The yes/no questions. Checks without a text are skipped. */
export const questionsOf = (checks: readonly Check[]) =>
  checks.filter((check) => isQuestion(check) && check.text).map(({ text }) => text);

/**
 * Returns the machines whose readings a phase asks for. Checks of all machines come first, then those of a single
 * machine, then those of a type.
 */
export function machineBlocks(
  checks: readonly Check[],
  equipment: readonly (readonly [name: string, Pick<Equipment, 'type'>])[],
): MachineBlock[] {
  const asking = checks.filter((check) => !isQuestion(check));
  if (asking.length && !equipment.length) return [{ title: 'Controllo Parametri', machines: [] }];
  const names = (wanted: (name: string, type: string) => boolean) =>
    equipment
      .filter(([name, { type }]) => wanted(name, type))
      .map(([name]) => name)
      .sort();
  const blocks = (kind: string, wanted: (name: string, type: string, which: string) => boolean) =>
    asking
      .filter(({ type }) => type.startsWith(kind))
      .map(({ type, text }) => ({
        title: text,
        machines: names((name, ofType) => wanted(name, ofType, type.slice(kind.length))),
      }))
      .filter(({ machines }) => machines.length);
  return [
    ...blocks(ALL_MACHINES, () => true),
    ...blocks(ONE_MACHINE, (name, _, which) => name === which),
    ...blocks(MACHINES_OF_TYPE, (_, type, which) => type === which),
  ];
}
