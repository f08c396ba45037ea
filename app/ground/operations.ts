/**
 * Functions that other folders call without importing them: the import would be circular, or lead to a higher layer.
 * Exactly one subsystem offers each function.
 */
export interface Operations {
  loadGlobalRegister(): void;
  configureLocale(store: string): void;

  // Repair tickets: the store's register and the control room call these functions.
  openTicketModal(mode: 'LOCALE' | 'GLOBAL'): void;
  startTicketListener(mode: 'LOCALE' | 'GLOBAL'): void;

  // Most of the functions below run when a user enters a store, or when the store's record changes. The store's home
  // screen and configuration call the others.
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
  openManualTicketModal(): void;
  openAddOggettoModal(): void;
  loadLocaleFeaturesUI(modules: import('./state').ModuleMap): void;
  startMcsBadgeListener(): void;
  closeOrderDialogs(): void;
  markOrders(store: string, areOn: boolean): void;

  // The dialog of the current order calls these functions. Positions are indexes of `CARRELLO_COMANDA`.
  apriCompositorePiattoPOS(dish: import('../ordering/composed').DishToCompose, position?: number): void;
  ritiraSingoloPiatto(position: number): void;
  stampaComandaCliente(): void;
  stampaPreConto(): void;
  chiudiELiberaTavolo(): void;

  // Most of the following functions run when a manager opens the configuration of a store.
  loadLocalLaundryAdminConfig(): void;
  loadGasImpiantiAdmin(): void;
  loadOlioConfigAdmin(): void;
  showPrintQueue(): void;
  loadMcsAdminConfig(): void;
  loadProductSafe(): void;
  loadGlobalProductsForDropdown(): void;
  loadGlobalSuppliers(): void;
  renderChecklistAdmin(): void;
  toggleMachineTypeUI(): void;
  updatePhaseDropdowns(): void;

  // These functions run after the sign-in, or when an office user opens a workspace.
  initGlobalLaundryListener(): void;
  initTeamChat(): void;
  checkMonthlyReportsBacklog(): void;
  loadMaintenanceDashboard(): void;
  initSAGraphs(): void;
  loadCompanyData(): void;

  // Prepares labels from an allergen sheet of the open store, and asks how many to print.
  printAllergenLabel(sheet: string): void;

  // The pages of the technician and of the maintenance workers call `logout`. `openTechPanel` opens the technician's
  // console.
  openTechPanel(): void;
  logout(): void;

  // Refreshes the control room after a goods receipt was saved.
  loadParkDashboard(): void;

  // Begins or continues a phase. With `forceEarly`, it opens even before its hours.
  startWorkflow(phase: string, forceEarly?: boolean): Promise<void>;

  // The on-screen keypad and the on-screen keyboard call these functions.
  checkCompliance(): void;
  searchOperativeLabels(): void;
  sendChatMessage(): void;

  // The orders screen and its options dialog call these functions.
  apriTavolo(room: string, table: string, order?: string): void;
  renderViewAsporto(place: HTMLElement): void;
  renderViewKDS(place: HTMLElement): void;
  renderSchermataKDS(): void;
  cambiaStatoPagamento(order: string, payment: import('../ordering/order').Order['stato_pagamento']): void;
  apriModaleImpostazioniStampa(): void;
  openConfiguraProdotti(): void;
  stampaQRTavoli(): void;
  apriAnteprimaMenuDigitale(): void;
  apriAnteprimaMenuNoQR(): void;

  // The screen on which users choose a store needs these functions: `loadLocalesForSelection` reloads it, and its
  // buttons call the others.
  loadLocalesForSelection(isLookedAt?: boolean): void;
  openRoomsManagement(store: string): void;
  openMinibarAccount(store: string): void;
  openDocumentiHub(store: string): void;
  openMyDocuments(): void;
}

export const operations = {} as Operations;

/** Registers the functions of a subsystem, and keeps getters as getters. */
export function offer(offered: Partial<Operations>) {
  for (const name of Object.keys(offered))
    if (name in operations) throw new Error(`"${name}" is offered twice.`);
  Object.defineProperties(operations, Object.getOwnPropertyDescriptors(offered));
}
