import type { Product } from '../../goods/product-record';
import type { Equipment } from '../../readings/equipment-record';
import type { Check } from '../checks-record';
import type { Opened } from '../completed-today';
import { type Fridge, isSameGuest, isUnchanged, type Minibar, minibarOf } from '../minibar/minibar';
import type { PhaseProducts } from '../product-checks-record';
import type { Draft, DraftContext } from './draft';
import type { MachineStatus } from './machine-status';
import {
  type AskedProduct,
  askedProducts,
  type MachineBlock,
  machineBlocks,
  productKey,
  questionsOf,
  sampleOf,
} from './phase-tasks';

/** The answer to a question: yes, or no with its reason. */
export interface Answer {
  status: boolean;
  note: string;
}

/** A product that an open phase asks for, with the batch number and the expiry date that the user has entered. */
export interface ProductRow extends AskedProduct {
  lotto: string;
  scadenza: string;
}

export interface PhaseMachine extends Pick<Equipment, 'type' | 'photoRule'> {
  status?: MachineStatus;
}

/** How the user opened a phase. */
export interface Opening extends Opened {
  store: string;
  /** Where a vehicle has stopped. */
  place: string;
  /** The user opened the phase before its hours. */
  early: boolean;
}

/** An open phase: its tasks, and the user's entries so far. */
export interface OpenPhase extends Opening {
  /** Questions with the same text share their answer. */
  questions: string[];
  answers: Map<string, Answer>;
  products: ProductRow[];
  isSample: boolean;
  /** The minibar of a hotel room, which has no `products`. `null` in other stores. */
  minibar: Minibar | null;
  /** The stock and bill of the minibar when the user began to check it. `null` if the store has no minibar. */
  fridgeBefore: Fridge | null;
  blocks: MachineBlock[];
  machines: Map<string, PhaseMachine>;
  notes: string;
  /** The user has tried to sign the phase: missing entries are marked. */
  isTried: boolean;
  /** The signature is being saved: nothing can be changed. */
  isBeingSigned: boolean;
  /** The ID for the signed record. It is the same for every attempt to sign. */
  record: string;
}

/** The configuration of a phase, and the current data for it. */
export interface PhaseSources {
  checks: readonly Check[];
  products: PhaseProducts;
  catalogue: readonly Product[];
  equipment: readonly (readonly [name: string, Equipment])[];
  statuses: Map<string, MachineStatus>;
  /** The minibar of a hotel room; `null` in other stores. */
  fridge: Fridge | null;
}

/** Builds an open phase from its configuration, current data such as the store's equipment, and the user's draft. */
export function buildOpenPhase(
  opening: Opening,
  { checks, products, catalogue, equipment, statuses, fridge }: PhaseSources,
  { draft, bearings }: { draft?: Partial<Draft>; bearings?: Partial<DraftContext> },
  newRecord: string,
): OpenPhase {
  const asked = askedProducts(products, catalogue);
  const isSample = products.random && !fridge;
  const questions = questionsOf(checks);
  const answers = Object.entries(draft?.checksObj ?? {});
  // The user continues the same phase, after reading a machine or later that day: the minibar entries stay valid even
  // if the guest has changed meanwhile.
  const goesOn = bearings?.since === +opening.since;
  // Ignore minibar entries for another guest. Entries from another day count only if the minibar is unchanged: a
  // colleague may have recorded the same consumption since.
  const before = bearings?.fridgeBefore;
  const holds = (seen: Fridge, now: Fridge) =>
    isSameGuest(seen, now) && (bearings?.day === opening.day || isUnchanged(seen, now));
  const isBegun = draft?.minibarState && (goesOn || !before || !fridge || holds(before, fridge));
  return {
    ...opening,
    questions,
    answers: new Map(answers.filter(([question]) => questions.includes(question))),
    products: fridge ? [] : productRows(asked, isSample, draft?.products ?? [], bearings?.products),
    isSample,
    minibar: fridge && minibarOf(asked, fridge.inventory, isBegun ? draft?.minibarState : {}),
    // Drafts of earlier releases lack `seenAt`: use the time when the phase was opened.
    fridgeBefore: isBegun && before ? { seenAt: bearings.since, ...before } : fridge,
    blocks: machineBlocks(checks, equipment),
    machines: new Map(
      equipment.map(([name, { type, photoRule }]) => [name, { type, photoRule, status: statuses.get(name) }]),
    ),
    notes: draft?.notes ?? '',
    isTried: false,
    isBeingSigned: false,
    record: bearings?.record ?? newRecord,
  };
}

/**
 * Returns the products to check, with the lot numbers and expiry dates that the user has already typed. If the list of
 * products changes, these stay with their product if possible. A random sample of products stays the same once the user
 * has typed a lot number or a date.
 */
function productRows(
  asked: AskedProduct[],
  isSample: boolean,
  entered: Draft['products'],
  rows: string[] | undefined,
): ProductRow[] {
  const typed = entered.filter(({ lotto, scad }) => lotto || scad);
  const shown = isSample ? sampleOf(asked, typed.length ? (rows ?? []) : []) : asked;
  return shown.map((product, row) => {
    const before = rows ? rows.indexOf(productKey(product)) : isSample ? -1 : row;
    const { lotto = '', scad = '' } = typed.find(({ index }) => Number(index) === before) ?? {};
    return { ...product, lotto, scadenza: scad };
  });
}
