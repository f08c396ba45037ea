import { readOnServer, readSoon } from '../ground/reading';
import { state } from '../ground/state';
import { companySettings } from './company-record';

/**
 * Reads once what the page prints with: until then, and where nothing is stored, Italian without a logo. What this device
 * remembers serves a slow start, not the whole day: the authorities get the language that holds now.
 */
export async function readCompanySettings() {
  try {
    for (const read of [readSoon, readOnServer]) {
      const settings = await read(companySettings());
      const { logo_base64, legal_lang } = settings.data() ?? {};
      if (logo_base64) state.COMPANY_LOGO_BASE64 = logo_base64;
      if (legal_lang) state.COMPANY_LEGAL_LANG = legal_lang;
      if (!settings.metadata.fromCache) return;
    }
  } catch (error) {
    console.info('Company settings:', (error as Error).message);
  }
}
