import { readOnServer, readSoon } from '../ground/reading';
import { state } from '../ground/state';
import { companySettings } from './company-record';

/**
 * Loads the logo and the language for printed documents. If the cache answers, asks the server as well, since the
 * cached values may be old.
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
