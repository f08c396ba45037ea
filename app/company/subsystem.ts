import type { Subsystem } from '../frame/subsystem';
import { label } from '../shell/dictionary';
import './company.css';
import { readCompanySettings } from './read-settings';
import {
  loadCompanyData,
  openCompanySettings,
  saveCompanyData,
  saveCompanyLegalLang,
  saveCompanyLogo,
  settingsView,
} from './settings-view';

/** What printed documents say about the company: its legal data, its logo and its legal language. */
export const company = {
  managementViews: [
    {
      id: 'admin-view-company-settings',
      heading: label('opt_imp_azienda_testo'),
      content: settingsView,
      tile: {
        icon: '🏢',
        heading: label('opt_imp_azienda_testo'),
        hint: label('opt_conf_logo'),
        action: label('opt_btn_gest_imp_testo'),
        open: openCompanySettings,
      },
    },
  ],
  operations: {
    loadCompanyData,
  },
  outside: {
    openCompanySettings,
    saveCompanyData,
    saveCompanyLegalLang,
    saveCompanyLogo,
  },
  ready: readCompanySettings,
} satisfies Subsystem;
