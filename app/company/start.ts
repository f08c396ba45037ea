import { readOnServer, readSoon } from '../ground/reading';
import { state } from '../ground/state';
import { companySettings } from './company-record';

/**
 * Reads the settings for printing. Until then, and by default, prints are in Italian without a logo. After an answer
 * from the cache it asks the server again: the authorities must get the current language.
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
