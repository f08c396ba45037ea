import { dragWithMouse } from '../frame/drag-rows';
import type { Subsystem } from '../frame/subsystem';
import { whenStoreIsLeft } from '../ground/state';
import {
  closeTicket,
  getManutentoriList,
  listaManutentoriCache,
  takeChargeTicket,
  verifyLocalTicket,
} from './actions';
import { showStoreCount, startTicketListener } from './badge';
import {
  drawTickets,
  openTicketModal,
  setClosedTicketFilter,
  switchTicketTab,
  ticketBoard,
  toggleTicketDetails,
} from './board';
import { faultReport, openManualTicketModal, saveManualTicket } from './fault-report';
import { interventionReport, openMaintenanceModal, saveMaintenanceAction } from './intervention-report';
import {
  _maintUnsubscribe,
  currentMaintTab,
  drawMaintenanceDashboard,
  loadMaintenanceDashboard,
  switchMaintTab,
} from './maintenance-dashboard';
import { chosen, getClosedTicketDateRange, loadTickets, shownTickets } from './ticket-list';
import { generateTicketPDF } from './ticket-pdf';
import './tickets.css';

/** Tickets for faults, from the report through the repair until the office closes them. */
export const tickets = {
  sheets: [ticketBoard, faultReport, interventionReport],
  operations: { openTicketModal, startTicketListener, openManualTicketModal, loadMaintenanceDashboard },
  outside: {
    switchTicketTab,
    setClosedTicketFilter,
    getClosedTicketDateRange,
    toggleTicketDetails,
    loadTickets,
    getManutentoriList,
    listaManutentoriCache,
    takeChargeTicket,
    closeTicket,
    verifyLocalTicket,
    saveManualTicket,
    switchMaintTab,
    openMaintenanceModal,
    saveMaintenanceAction,
    generateTicketPDF,
    get currentTicketMode() {
      return chosen.mode;
    },
    get currentTicketTab() {
      return chosen.tab;
    },
    get currentClosedFilter() {
      return chosen.closed;
    },
    get currentMaintTab() {
      return currentMaintTab;
    },
    get _maintUnsubscribe() {
      return _maintUnsubscribe;
    },
  },
  ready() {
    drawMaintenanceDashboard();
    whenStoreIsLeft(() => showStoreCount(0));
    shownTickets.whenSet(drawTickets);
    drawTickets();
    dragWithMouse('ticket-closed-filters');
  },
} satisfies Subsystem;
