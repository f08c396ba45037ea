import type { Subsystem } from '../../frame/subsystem';
import { openMinibarAccount } from '../minibar/minibar-account';
import { modMinibarQty, renderMinibarLottiInputs } from '../minibar/minibar-count';
import {
  addMinibarLot,
  consumeMinibarLot,
  removeMinibarLot,
  undoConsumeMinibarLot,
  updateMinibarInput,
} from '../minibar/minibar-section';
import { CONFIG_PRODUCTS } from '../product-checks-record';
import { recentRecords } from '../recent-records';
import { goToRilevazioneMachine, handleChecklistClick } from './answers';
import { autoSaveWorkflow, openPhase } from './opened-phase';
import { drawPhase, phaseScreen } from './phase-screen';
import { readCategories } from './phase-sources';
import { closeIfSigned, saveWorkflow } from './save-workflow';
import { currentWorkflowPhase, startWorkflow } from './start-workflow';

/** The screen on which staff fill in and sign a phase. In a hotel room, it also includes the minibar. */
export const signing = {
  screens: [{ mode: 'workflow', heading: [null, 'Procedura'], content: phaseScreen }],
  operations: { startWorkflow, openMinibarAccount },
  outside: {
    handleChecklistClick,
    autoSaveWorkflow,
    goToRilevazioneMachine,
    saveWorkflow,
    renderMinibarProduct: () => drawPhase(openPhase.value),
    addMinibarLot,
    consumeMinibarLot,
    undoConsumeMinibarLot,
    removeMinibarLot,
    updateMinibarInput,
    modMinibarQty,
    renderMinibarLottiInputs,
    get currentWorkflowPhase() {
      return currentWorkflowPhase;
    },
    get CURRENT_MINIBAR_STATE() {
      return openPhase.value?.minibar ?? {};
    },
    get WORKFLOW_MACHINE_STATUS() {
      const machines = [...(openPhase.value?.machines ?? [])];
      return Object.fromEntries(machines.flatMap(([name, { status }]) => (status ? [[name, status]] : [])));
    },
  },
  ready() {
    openPhase.whenSet(drawPhase);
    recentRecords.whenSet(closeIfSigned);
    CONFIG_PRODUCTS.whenSet(readCategories);
  },
} satisfies Subsystem;
