import { setMode } from '../../frame/screens';
import { focusOn } from '../../ground/page';
import { CONFIG_MACCHINARI } from '../../readings/equipment-record';
import { waitingPhase } from '../../readings/just-measured';
import { beginReading } from '../../readings/machine-choice';
import type { Answer, ProductRow } from './open-phase';
import { autoSaveWorkflow, changeOpenPhase, openPhase } from './opened-phase';
import { openWith } from './start-workflow';

/** Stores the user's answer to a question. "Yes" deletes the reason typed for an earlier "no". */
export const handleChecklistClick = (question: string, status: boolean) =>
  answer(question, { status, note: status ? '' : (openPhase.value?.answers.get(question)?.note ?? '') });

export const giveReason = (question: string, note: string) => answer(question, { status: false, note });

/** Stores the batch number or expiry date that the user has typed for a product. */
export function enterLot(row: number, typed: Partial<ProductRow>) {
  const products = openPhase.value?.products ?? [];
  changeOpenPhase({ products: products.with(row, { ...products[row]!, ...typed }) });
}

const answer = (question: string, given: Answer) =>
  changeOpenPhase({ answers: new Map([...(openPhase.value?.answers ?? []), [question, given]]) });

/**
 * Opens the reading form for a machine. If the machine was renamed or switched off meanwhile, updates the phase
 * instead.
 */
export function goToRilevazioneMachine(machine: string) {
  autoSaveWorkflow();
  if (openPhase.value && !CONFIG_MACCHINARI.value[machine]?.active) return openWith(openPhase.value);
  waitingPhase.value = async () => {
    if (!openPhase.value) return;
    await openWith(openPhase.value);
    const rows = [...document.querySelectorAll<HTMLElement>('#workflow-list [data-machine]')];
    const read = rows.findIndex((row) => row.dataset.machine === machine);
    const next = [...rows.slice(read + 1), ...rows].find(
      (row) => !openPhase.value?.machines.get(row.dataset.machine!)?.status,
    );
    const row = next ?? rows[read];
    if (!row) return;
    row.scrollIntoView({ block: 'center' });
    focusOn(row.querySelector('button') ?? row);
  };
  setMode('rilevazione');
  beginReading(machine);
}
