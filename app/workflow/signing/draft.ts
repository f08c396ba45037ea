import { companyDay } from '../../ground/clock';
import type { Fridge, Minibar } from '../minibar/minibar';
import type { Answer, Opening, OpenPhase } from './open-phase';
import { productKey } from './phase-tasks';

/** What has been entered in a phase that nobody has signed yet. Each device keeps its own. */
export interface Draft {
  /** By the text of the question. */
  checksObj: Record<string, Answer>;
  /** By the number of the row. */
  products: { index: string; lotto: string; scad: string }[];
  machines: string[];
  notes: string;
  minibarState?: Minibar;
}

/** What a draft belongs to, kept beside it. */
export interface Bearings {
  /** The products of its rows. */
  products: string[];
  /** The minibar as it was when somebody began to see to it. */
  fridgeBefore: Fridge | null;
  /** Where the vehicle had stopped. */
  place: string;
  /** The identifier under which the phase will be signed. */
  record: string;
  /** When the phase was opened, in epoch milliseconds, and for which day. */
  since: number;
  day?: string;
  /** Somebody has tried to sign it. */
  isTried?: boolean;
}

const draftKey = (store: string, phase: string) => `DRAFT_${store}_${phase}`;
const bearingsKey = (store: string, phase: string) => `BESIDE_${draftKey(store, phase)}`;

/** Keeps what stands on the screen, so that neither a reload nor the way to a machine loses anything. */
export function keepDraft(open: OpenPhase) {
  const { store, phase, products, blocks, machines, notes, minibar, fridgeBefore, place, record } = open;
  const draft: Draft = {
    checksObj: Object.fromEntries(open.answers),
    products: products.map(({ lotto, scadenza }, row) => ({ index: String(row), lotto, scad: scadenza })),
    machines: blocks.flatMap((block) => block.machines).filter((name) => machines.get(name)?.status),
    notes,
    ...(minibar && { minibarState: minibar }),
  };
  const bearings: Bearings = {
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
 * What has been entered in a phase before. What belongs to another stop of the vehicle stays there, and what was answered
 * for one day tells nothing of another; but what a guest has taken is still to be charged.
 */
export function keptDraft({ store, phase, place, day }: Opening): {
  draft?: Partial<Draft>;
  bearings?: Bearings;
} {
  const bearings = kept<Bearings>(bearingsKey(store, phase));
  if (bearings?.place !== undefined && bearings.place !== place) return {};
  const draft = kept<Partial<Draft>>(draftKey(store, phase));
  const before = bearings?.day ?? (bearings?.since && companyDay(bearings.since));
  const isOld = before !== undefined && before !== day;
  return { draft: isOld ? { minibarState: draft?.minibarState } : draft, bearings };
}

/** The opening to which a draft belongs. */
export function keptOpening(store: string, phase: string) {
  const { since, day, place = '', isTried } = kept<Bearings>(bearingsKey(store, phase)) ?? {};
  return since && day
    ? { store, phase, place, day, since: new Date(since), early: false, isTried }
    : undefined;
}

export const isDraftKept = ({ store, phase }: Opening) =>
  localStorage.getItem(draftKey(store, phase)) !== null;

/** Clears away the draft of what was signed under an identifier, unless another one has taken its place. */
export function dropDraft({ store, phase }: Opening, record: string) {
  if ((kept<Bearings>(bearingsKey(store, phase))?.record ?? record) !== record) return;
  localStorage.removeItem(draftKey(store, phase));
  localStorage.removeItem(bearingsKey(store, phase));
}

function kept<T>(key: string): T | undefined {
  try {
    return JSON.parse(localStorage.getItem(key) ?? 'null') ?? undefined;
  } catch (error) {
    console.warn(`${key}:`, error);
    return undefined;
  }
}
