/**
 * Functions that their callers must not import: the import would lead to a higher layer, or form a circle. Exactly one
 * folder offers each in its `subsystem.ts`: the compiler reports a missing one, and the page does not start if two
 * folders offer the same.
 */
export interface Operations {
  // Called when the group's register or a store's configuration has to be shown.
  loadGlobalRegister(): void;
  configureLocale(store: string): void;

  // Called by the store's register, and by the control room.
  openTicketModal(mode: 'LOCALE' | 'GLOBAL'): void;
  startTicketListener(mode: 'LOCALE' | 'GLOBAL'): void;

  // Called mainly when a user enters a store or the store's record changes, and by the store's home screen and
  // configuration.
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

  // Called by the dialog of the current order. Positions are indexes of `CARRELLO_COMANDA`.
  apriCompositorePiattoPOS(dish: import('../ordering/composed').DishToCompose, position?: number): void;
  ritiraSingoloPiatto(position: number): void;
  stampaComandaCliente(): void;
  stampaPreConto(): void;
  chiudiELiberaTavolo(): void;

  // Called mainly by a store's configuration, when it opens or when the store's modules change.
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

  // Called after the sign-in, and when an office user opens a workspace.
  initGlobalLaundryListener(): void;
  initTeamChat(): void;
  checkMonthlyReportsBacklog(): void;
  loadMaintenanceDashboard(): void;
  initSAGraphs(): void;
  loadCompanyData(): void;

  // Prints the labels of an allergen sheet of the open store.
  printAllergenLabel(sheet: string): void;

  // Called by the technician's page and console, and by the page of the maintenance workers.
  openTechPanel(): void;
  logout(): void;

  // Refreshes the control room after a goods receipt was saved.
  loadParkDashboard(): void;

  // Begins or continues a phase. Only `forceEarly` opens it before its hours.
  startWorkflow(phase: string, forceEarly?: boolean): Promise<void>;

  // Called by the on-screen keyboards: while the user types a reading or a search, and to send a chat message.
  checkCompliance(): void;
  searchOperativeLabels(): void;
  sendChatMessage(): void;

  // Called by the orders screen, for its tabs and buttons.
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

  // Called to reload the list of stores on the first screen, and by the buttons there.
  loadLocalesForSelection(isLookedAt?: boolean): void;
  openRoomsManagement(store: string): void;
  openMinibarAccount(store: string): void;
  openDocumentiHub(store: string): void;
  openMyDocuments(): void;
}

export const operations = {} as Operations;

/** Registers the functions of a folder, and keeps getters as getters. */
export function offer(offered: Partial<Operations>) {
  for (const name of Object.keys(offered))
    if (name in operations) throw new Error(`"${name}" is offered twice.`);
  Object.defineProperties(operations, Object.getOwnPropertyDescriptors(offered));
}
