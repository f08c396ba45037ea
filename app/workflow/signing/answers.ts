import { setMode } from '../../frame/screens';
import { focusOn } from '../../ground/page';
import { CONFIG_MACCHINARI } from '../../readings/equipment-record';
import { waitingPhase } from '../../readings/hand-off';
import { beginReading } from '../../readings/machine-choice';
import type { Answer, ProductRow } from './open-phase';
import { autoSaveWorkflow, enter, openPhase } from './opened-phase';
import { openWith } from './start-workflow';

/** Answers a question. A yes needs no reason any more. */
export const handleChecklistClick = (question: string, status: boolean) =>
  answer(question, { status, note: status ? '' : (openPhase.value?.answers.get(question)?.note ?? '') });

export const giveReason = (question: string, note: string) => answer(question, { status: false, note });

/** Takes what is typed for the product of a row. */
export function enterLot(row: number, typed: Partial<ProductRow>) {
  const products = openPhase.value?.products ?? [];
  enter({ products: products.with(row, { ...products[row]!, ...typed }) });
}

const answer = (question: string, given: Answer) =>
  enter({ answers: new Map([...(openPhase.value?.answers ?? []), [question, given]]) });

/**
 * Leads to the reading of a machine. Once it is saved, the phase opens again where the next one is. One that is out of use
 * since the phase was opened, or has another name, is no longer there to be read: the phase asks for what there is now.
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
