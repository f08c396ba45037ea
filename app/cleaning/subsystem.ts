import type { Subsystem } from '../frame/subsystem';
import { keepBadgeCurrent, startMcsBadgeListener } from './badge';
import { CURRENT_PULIZIE_LOGS, generateTaskCard, processMcsKanban } from './board';
import { boardScreen } from './board-screen';
import { cleaningView, loadRegistroPulizie, mostraFotoPulizia, setLocalPuliziePreset } from './cleaning-view';
import { chosenStore, loadSaMcsDashboard } from './group-figures';
import {
  checkMissedDailyTasks,
  hideQuestionOnLeave,
  initPulizieUI,
  keepBoardCurrent,
  MISSED_DAILY_TASKS,
  resolveMissedTask,
  showNextMissedTask,
} from './missed-question';
import { printMcsBlankSchedule } from './monthly-sheet';
import {
  addMcsTask,
  deleteMcsTask,
  LOCAL_MCS_CONFIG,
  loadMcsAdminConfig,
  planCard,
  renderMcsAdminConfig,
  saveMcsConfig,
  showPlan,
  toggleMcsFreqUI,
} from './plan-card';
import { handleMcsCameraCapture, MCS_CAMERA_TASK_ID, savePuliziaLog, startPulizia } from './recording';
import { forceDatePicker, initTamponiUI, loadTamponiHistory } from './swab-history';
import { clearSwabOnLeave, saveTampone, swabScreen, toggleTamponeAzioni } from './swab-screen';
import { evaluateMcsTasksGlobal } from './task-status';

/** The cleaning plan and the laboratory's swabs. */
export const cleaning = {
  screens: [
    {
      mode: 'pulizie',
      heading: ['pulizie_titolo_testo', 'Calendario Pulizie (MCS)'],
      content: boardScreen,
      opened: initPulizieUI,
    },
    {
      mode: 'tamponi',
      heading: ['lab_titolo', 'Tamponi e Analisi Lab'],
      content: swabScreen,
      opened: initTamponiUI,
    },
  ],
  storeCards: { 'loc-config-pulizie-card': planCard },
  registerViews: [cleaningView],
  storeValues: { LOCAL_MCS_CONFIG, CURRENT_PULIZIE_LOGS, MCS_CAMERA_TASK_ID, MISSED_DAILY_TASKS },
  operations: { loadMcsAdminConfig, startMcsBadgeListener },
  outside: {
    toggleMcsFreqUI,
    renderMcsAdminConfig,
    addMcsTask,
    deleteMcsTask,
    saveMcsConfig,
    printMcsBlankSchedule,
    initPulizieUI,
    processMcsKanban,
    generateTaskCard,
    startPulizia,
    handleMcsCameraCapture,
    savePuliziaLog,
    checkMissedDailyTasks,
    showNextMissedTask,
    resolveMissedTask,
    setLocalPuliziePreset,
    loadRegistroPulizie,
    mostraFotoPulizia,
    loadSaMcsDashboard,
    evaluateMcsTasksGlobal,
    initTamponiUI,
    toggleTamponeAzioni,
    saveTampone,
    loadTamponiHistory,
    forceDatePicker,
    get SA_MCS_SELECTED_LOCALE() {
      return chosenStore() ?? 'ALL';
    },
  },
  ready() {
    showPlan();
    hideQuestionOnLeave();
    keepBadgeCurrent();
    keepBoardCurrent();
    clearSwabOnLeave();
  },
} satisfies Subsystem;
