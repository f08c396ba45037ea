import { setMode } from '../../frame/screens';
import { waitingPhase } from '../../readings/hand-off';
import { chooseMachine } from '../../readings/machine-choice';
import type { Answer, ProductRow } from './open-phase';
import { autoSaveWorkflow, enter, openPhase } from './opened-phase';
import { open } from './start-workflow';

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

/** Leads to the reading of a machine. Once it is saved, the phase opens again as it was. */
export function goToRilevazioneMachine(machine: string) {
  const phase = openPhase.value;
  if (!phase) return;
  autoSaveWorkflow();
  const { store, phase: key, place, early } = phase;
  waitingPhase.value = () => open({ store, phase: key, place, early });
  setMode('rilevazione');
  chooseMachine(machine);
}
