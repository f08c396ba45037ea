/**
 * Functions of higher layers that lower layers call, under their given names. Exactly one folder offers each in its
 * `subsystem.ts`: the compiler reports a missing one, and the page does not start if two folders offer the same.
 */
export interface Operations {
  // The screens of the frame.
  loadGlobalRegister(): void;
  configureLocale(store: string): void;

  // The store's register.
  openTicketModal(mode: 'LOCALE' | 'GLOBAL'): void;
  startTicketListener(mode: 'LOCALE' | 'GLOBAL'): void;

  // The open store: what runs when a user enters it, and when its record changes.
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

  // The current order: what its dialog calls. Positions are indexes of `CARRELLO_COMANDA`.
  apriCompositorePiattoPOS(dish: import('../ordering/composed').DishToCompose, position?: number): void;
  ritiraSingoloPiatto(position: number): void;
  stampaComandaCliente(): void;
  stampaPreConto(): void;
  chiudiELiberaTavolo(): void;

  // A store's configuration: what its cards load when it opens, and what depends on the store's modules.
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

  // Sign-in: what the first screen of a role loads.
  initGlobalLaundryListener(): void;
  initTeamChat(): void;
  checkMonthlyReportsBacklog(): void;
  loadMaintenanceDashboard(): void;
  initSAGraphs(): void;
  loadCompanyData(): void;

  // The labels of an allergen sheet of the open store.
  printAllergenLabel(sheet: string): void;

  // The buttons of the technician's own page.
  openTechPanel(): void;
  logout(): void;

  // The control room, after a delivery.
  loadParkDashboard(): void;

  // The home screen, and a phase that continues after a reading. Only `forceEarly` opens a phase before its hours.
  startWorkflow(phase: string, forceEarly?: boolean): Promise<void>;

  // The on-screen keyboard: what runs after each key, and what is sent when it closes.
  checkCompliance(): void;
  searchOperativeLabels(): void;
  sendChatMessage(): void;

  // The orders screen: what its tabs draw, and what its buttons open.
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

  // The store picker, its side buttons, and the user's own documents.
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
