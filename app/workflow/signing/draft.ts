import type { Inventory, Minibar } from '../minibar/minibar';
import type { Answer, OpenPhase } from './open-phase';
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
  /** What the minibar held when the phase was opened. */
  fridge: Inventory;
  /** The identifier under which the phase will be signed. */
  record: string;
}

const draftKey = (store: string, phase: string) => `DRAFT_${store}_${phase}`;
const bearingsKey = (store: string, phase: string) => `BESIDE_${draftKey(store, phase)}`;

/** Keeps what stands on the screen, so that neither a reload nor the way to a machine loses anything. */
export function keepDraft(open: OpenPhase) {
  const { store, phase, products, blocks, machines, notes, minibar, fridge, record } = open;
  const draft: Draft = {
    checksObj: Object.fromEntries(open.answers),
    products: products.map(({ lotto, scadenza }, row) => ({ index: String(row), lotto, scad: scadenza })),
    machines: blocks.flatMap((block) => block.machines).filter((name) => machines.get(name)?.status),
    notes,
    ...(minibar && { minibarState: minibar }),
  };
  const bearings: Bearings = { products: products.map(productKey), fridge, record };
  localStorage.setItem(bearingsKey(store, phase), JSON.stringify(bearings));
  localStorage.setItem(draftKey(store, phase), JSON.stringify(draft));
}

export const keptDraft = (store: string, phase: string) => ({
  draft: kept<Draft>(draftKey(store, phase)),
  bearings: kept<Bearings>(bearingsKey(store, phase)),
});

export function dropDraft(store: string, phase: string) {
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
