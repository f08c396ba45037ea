import { companyDay } from '../../ground/clock';
import type { Fridge, Minibar } from '../minibar/minibar';
import type { Answer, Opening, OpenPhase } from './open-phase';
import { productKey } from './phase-tasks';

/** The entries of a phase that is not signed yet. Each device has its own. */
export interface Draft {
  /** The answers by the text of their question. */
  checksObj: Record<string, Answer>;
  /**
   * The lot number and expiry date of each product, typed or still empty. `index` is the product's position in the
   * list, from 0.
   */
  products: { index: string; lotto: string; scad: string }[];
  machines: string[];
  notes: string;
  minibarState?: Minibar;
}

/** The circumstances in which a draft was made. They decide whether it can still be used. */
export interface DraftContext {
  /** The products of the phase, in the order of its list. */
  products: string[];
  /** The stock and bill of the minibar when the user began to check it. */
  fridgeBefore: Fridge | null;
  /** Where the vehicle had stopped. */
  place: string;
  /** The ID that the signed record will have. */
  record: string;
  /** When the phase was opened, in epoch milliseconds, and for which day. */
  since: number;
  day?: string;
  /** The user has tried to sign the phase. */
  isTried?: boolean;
}

const draftKey = (store: string, phase: string) => `DRAFT_${store}_${phase}`;
const bearingsKey = (store: string, phase: string) => `BESIDE_${draftKey(store, phase)}`;

/**
 * Saves the user's entries in a phase on this device. They survive a reload, and the user can leave the phase to take a
 * reading.
 */
export function saveDraft(open: OpenPhase) {
  const { store, phase, products, blocks, machines, notes, minibar, fridgeBefore, place, record } = open;
  const draft: Draft = {
    checksObj: Object.fromEntries(open.answers),
    products: products.map(({ lotto, scadenza }, row) => ({ index: String(row), lotto, scad: scadenza })),
    machines: blocks.flatMap((block) => block.machines).filter((name) => machines.get(name)?.status),
    notes,
    ...(minibar && { minibarState: minibar }),
  };
  const bearings: DraftContext = {
    products: products.map(productKey),
    fridgeBefore,
    place,
    record,
    since: +open.since,
    day: open.day,
    isTried: open.isTried,
  };
  localStorage.setItem(bearingsKey(store, phase), JSON.stringify(bearings));
  localStorage.setItem(draftKey(store, phase), JSON.stringify(draft));
}

/**
 * Reads the draft of a phase. If it is from another stop of the vehicle, it is ignored. If it is from another day, only
 * the minibar is used: what a guest has taken must still be charged.
 */
export function readDraft({ store, phase, place, day }: Opening): {
  draft?: Partial<Draft>;
  bearings?: DraftContext;
} {
  const bearings = readStored<DraftContext>(bearingsKey(store, phase));
  if (bearings?.place !== undefined && bearings.place !== place) return {};
  const draft = readStored<Partial<Draft>>(draftKey(store, phase));
  const before = bearings?.day ?? (bearings?.since && companyDay(bearings.since));
  const isOld = before !== undefined && before !== day;
  return { draft: isOld ? { minibarState: draft?.minibarState } : draft, bearings };
}

/** When and where the user opened the phase whose draft is stored. */
export function openingOfDraft(store: string, phase: string) {
  const { since, day, place = '', isTried } = readStored<DraftContext>(bearingsKey(store, phase)) ?? {};
  return since && day
    ? { store, phase, place, day, since: new Date(since), early: false, isTried }
    : undefined;
}

export const hasDraft = ({ store, phase }: Opening) => localStorage.getItem(draftKey(store, phase)) !== null;

/** Deletes the draft that was signed as this record, unless a newer draft has replaced it. */
export function deleteDraft({ store, phase }: Opening, record: string) {
  if ((readStored<DraftContext>(bearingsKey(store, phase))?.record ?? record) !== record) return;
  localStorage.removeItem(draftKey(store, phase));
  localStorage.removeItem(bearingsKey(store, phase));
}

function readStored<T>(key: string): T | undefined {
  try {
    return JSON.parse(localStorage.getItem(key) ?? 'null') ?? undefined;
  } catch (error) {
    console.warn(`${key}:`, error);
    return undefined;
  }
}
