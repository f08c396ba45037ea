import type { Product } from '../../goods/product-record';
import type { Equipment } from '../../readings/equipment-record';
import type { Check } from '../checks-record';
import type { Opened } from '../completed-today';
import { type Fridge, isAsSeen, isSameGuest, type Minibar, minibarOf } from '../minibar/minibar';
import type { PhaseProducts } from '../product-checks-record';
import type { Bearings, Draft } from './draft';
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

/** A product whose lot and expiry are asked for, with what has been entered. */
export interface ProductRow extends AskedProduct {
  lotto: string;
  scadenza: string;
}

export interface PhaseMachine extends Pick<Equipment, 'type' | 'photoRule'> {
  status?: MachineStatus;
}

/** Which phase is opened, and what its opener has said. */
export interface Opening extends Opened {
  store: string;
  /** Where a vehicle has stopped. */
  place: string;
  /** It was asked for before its hours. */
  early: boolean;
}

/** A phase as it stands open: what it asks for, and what has been entered so far. */
export interface OpenPhase extends Opening {
  /** Those with the same text share their answer. */
  questions: string[];
  answers: Map<string, Answer>;
  products: ProductRow[];
  isSample: boolean;
  /** In a room, in place of the products. */
  minibar: Minibar | null;
  /** The same as it was when somebody began to see to it. */
  fridgeBefore: Fridge | null;
  blocks: MachineBlock[];
  machines: Map<string, PhaseMachine>;
  notes: string;
  /** Somebody has tried to sign it: what is missing is marked. */
  isTried: boolean;
  /** Its signature is on its way: nothing can be entered any more. */
  isBeingSigned: boolean;
  /** The identifier under which the phase is signed, however often that is tried. */
  record: string;
}

/** What a store asks for in a phase, and what is known of it at this moment. */
export interface PhaseSources {
  checks: readonly Check[];
  products: PhaseProducts;
  catalogue: readonly Product[];
  equipment: readonly (readonly [name: string, Equipment])[];
  statuses: Map<string, MachineStatus>;
  /** The minibar of a room. */
  fridge: Fridge | null;
}

/** Puts an open phase together, with what has been entered in it before. */
export function assemble(
  opening: Opening,
  { checks, products, catalogue, equipment, statuses, fridge }: PhaseSources,
  { draft, bearings }: { draft?: Partial<Draft>; bearings?: Partial<Bearings> },
  newRecord: string,
): OpenPhase {
  const asked = askedProducts(products, catalogue);
  const isSample = products.random && !fridge;
  const questions = questionsOf(checks);
  const answers = Object.entries(draft?.checksObj ?? {});
  // Guests check out, and others in, while somebody at work in the room goes to read its fridge.
  const goesOn = bearings?.since === +opening.since;
  // What was entered of the minibar of another guest tells nothing of this one's. What was left unsigned on another day may be the
  // very pieces that a colleague has entered since.
  const before = bearings?.fridgeBefore;
  const holds = (seen: Fridge, now: Fridge) =>
    isSameGuest(seen, now) && (bearings?.day === opening.day || isAsSeen(seen, now));
  const isBegun = draft?.minibarState && (goesOn || !before || !fridge || holds(before, fridge));
  return {
    ...opening,
    questions,
    answers: new Map(answers.filter(([question]) => questions.includes(question))),
    products: fridge ? [] : productRows(asked, isSample, draft?.products ?? [], bearings?.products),
    isSample,
    minibar: fridge && minibarOf(asked, fridge.inventory, isBegun ? draft?.minibarState : {}),
    // A draft of an earlier release says only when the phase was opened.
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
 * The products to check. A lot belongs to its product and not to a row: the sample may have been drawn anew since it was
 * typed, and the list changed. So a sample stays as it is while it holds a lot.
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
