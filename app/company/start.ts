import { readSoon } from '../ground/reading';
import { state } from '../ground/state';
import { companySettings } from './company-record';

/** Reads once what the page prints with: until then, and where nothing is stored, Italian without a logo. */
export async function readCompanySettings() {
  try {
    const settings = (await readSoon(companySettings())).data();
    if (settings?.logo_base64) state.COMPANY_LOGO_BASE64 = settings.logo_base64;
    if (settings?.legal_lang) state.COMPANY_LEGAL_LANG = settings.legal_lang;
  } catch (error) {
    console.info('Company settings:', (error as Error).message);
  }
}
