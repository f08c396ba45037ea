import { listThenForm } from '../frame/list-then-form';
import { showManagementView } from '../frame/screens';
import type { Subsystem } from '../frame/subsystem';
import { label } from '../shell/dictionary';
import {
  CURRENT_DOCS_USER_ID,
  closeUserDocsModal,
  deleteUserDoc,
  documentsDialog,
  loadUserDocsList,
  openAdminUserDocs,
  openMyDocuments,
  uploadUserDocument,
} from './documents-dialog';
import { isTurnedAway } from './roles';
import './staff.css';
import { drawStoreBoxes, toggleAllLocales } from './store-boxes';
import { cancelUserEdit, createNewUser, editUser, isEditing, userForm } from './user-form';
import { deleteUser, loadUsersList, userList } from './user-list';

function openUserManagement() {
  if (isTurnedAway()) return;
  showManagementView('admin-view-users');
  drawStoreBoxes();
  loadUsersList();
}

/** The staff: accounts, rights and certificates. */
export const staff = {
  managementViews: [
    {
      id: 'admin-view-users',
      heading: label('opt_gest_staff_ruoli_testo'),
      content: listThenForm({
        list: userList,
        form: userForm,
        add: label('opt_btn_crea_utente'),
        change: { isOn: isEditing, end: cancelUserEdit },
      }),
      tile: {
        id: 'tile-user-management',
        icon: '👥',
        heading: label('opt_gest_utenti'),
        hint: label('opt_crea_account'),
        action: label('opt_gest_staff'),
        open: openUserManagement,
      },
    },
  ],
  sheets: [documentsDialog],
  operations: {
    openMyDocuments,
  },
  outside: {
    loadUsersList,
    openUserManagement,
    toggleAllLocales,
    createNewUser,
    editUser,
    cancelUserEdit,
    deleteUser,
    openAdminUserDocs,
    closeUserDocsModal,
    loadUserDocsList,
    uploadUserDocument,
    deleteUserDoc,
    get CURRENT_DOCS_USER_ID() {
      return CURRENT_DOCS_USER_ID;
    },
  },
} satisfies Subsystem;
