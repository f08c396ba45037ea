/**
 * Operations of the upper floors that the lower ones set off, by their given names. `application.ts` fills
 * them in; they are called as `operations.updateDashboard?.()`, which does nothing where a module is not there.
 */
export interface Operations {
  // The screens of the frame.
  loadGlobalRegister(): void;
  switchRegistroView(view: 'temp'): void;
  configureLocale(store: string): void;

  // The store's register: what fills the views of other folders, for the days that it shows.
  loadRegistroChecklist(): void;
  loadRegistroMerci(): void;
  loadAlboFornitori(): void;
  loadRegistroPulizie(): void;
  openTicketModal(mode: 'LOCALE' | 'GLOBAL'): void;

  // The open store: what runs when one is entered and when its record changes.
  loadTurniConfig(): void;
  loadChecklistConfig(): void;
  loadLocalePin(): void;
  loadAdminLocalesList(): void;
  loadRegistro(): void;
  loadMacchinariConfig(): void;
  checkOilWarnings(): void;
  loadPrintersConfig(): void;
  loadProductConfig(): void;
  loadMerciConfig(): void;
  forgetMerciConfig(): void;
  loadMerciToday(): void;
  loadLaundryConfig(): void;
  checkDailyStatus(): void;
  updateDashboard(): void;
  loadLocaleFeaturesUI(modules: import('./state').ModuleMap): void;
  startMcsBadgeListener(): void;
  closeOrderDialogs(): void;

  // A store's configuration: what its cards load when it opens, and what follows the store's modules.
  loadLocalLaundryAdminConfig(): void;
  loadGasImpiantiAdmin(): void;
  loadOlioConfigAdmin(): void;
  loadMcsAdminConfig(): void;
  loadProductSafe(): void;
  loadGlobalProductsForDropdown(): void;
  renderChecklistAdmin(): void;
  toggleMachineTypeUI(): void;
  updatePhaseDropdowns(): void;

  // Sign-in: what a role's first screen sets off.
  initGlobalLaundryListener(): void;
  initTeamChat(): void;
  checkMonthlyReportsBacklog(): void;
  loadMaintenanceDashboard(): void;
  initSAGraphs(): void;
  loadCompanyData(): void;

  // The technician's curtain.
  openTechPanel(): void;
  logout(): void;

  // A product that has left the buffet: the list on the screen below.
  loadActiveBuffets(): void;

  // A saved reading: the phase that has asked for it opens again.
  startWorkflow(phase: string): Promise<void>;

  // The on-screen keys: what follows a key at once, and what closing the keyboard sends.
  checkCompliance(): void;
  searchOperativeLabels(): void;
  sendChatMessage(): void;

  // The store picker's side buttons and the user's own papers.
  openRoomsManagement(store: string): void;
  openMinibarAccount(store: string): void;
  openDocumentiHub(store: string): void;
  openMyDocuments(): void;
}

export const operations: Partial<Operations> = {};
