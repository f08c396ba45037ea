import { type Role, state } from './state';

const only =
  (...roles: Role[]) =>
  (role: Role) =>
    roles.includes(role);

const HEAD_OFFICE = ['tech', 'superadmin'] as const;
const managers = only(...HEAD_OFFICE, 'admin');
const headOffice = only(...HEAD_OFFICE);

/** What each role may do (permissions). On the server `firestore.rules` decide, and a test compares the two. */
const RIGHTS = {
  // Rights inside a store.
  record: (role: Role) => role !== 'lettore',
  setUpStore: managers,
  deleteReservations: managers,
  unlinkSheets: only('superadmin', 'admin'),
  cancelGas: managers,
  managePapers: managers,
  deleteVehiclePapers: only('superadmin', 'admin'),
  useMasterPin: managers,
  serveRooms: only(...HEAD_OFFICE, 'admin', 'receptionist'),

  // Rights that usually concern several stores, or the whole company.
  chooseWorkspace: only(...HEAD_OFFICE, 'receptionist'),
  seeGroup: only(...HEAD_OFFICE, 'receptionist', 'lettore'),
  workWithoutStore: only('lettore', 'manutentore'),
  justifyMissed: managers,
  manageStores: headOffice,
  manageStaff: headOffice,
  manageSuppliersAndProducts: managers,
  manageCatalogues: headOffice,
  archiveMonths: headOffice,
  setUpCompany: only('superadmin'),
  talkToStores: only(...HEAD_OFFICE, 'admin', 'receptionist'),

  // Rights to the steps of a repair ticket.
  takeChargeOfTicket: headOffice,
  reportOnTicket: only('manutentore'),
  verifyTicket: only('admin', 'utente'),
  closeTicket: headOffice,
} satisfies Record<string, (role: Role) => boolean>;

export type Right = keyof typeof RIGHTS;

/** Whether a role has a right. The default is the role of the signed-in user. */
export const may = (right: Right, role = state.CURRENT_ROLE) => RIGHTS[right](role);
