import { follow, release } from '../ground/listeners';
import { openStore, perStore } from '../ground/state';
import { asEntries, asLine, asMap, asMeasure, asName, changeable, isUnknown } from '../ground/stored';
import { changeOnServer } from '../ground/writing';
import { storeConfig } from '../stores/store-record';

/** A type of product, as a store receives it. */
export interface ProductType {
  name: string;
  /** The ideal temperature in °C: what arrives may be three degrees warmer. */
  max: number | null;
  noTemp: boolean;
}

/** From whom a store receives goods, of which types, and what is looked at in every delivery. */
export interface MerciSettings {
  suppliers: string[];
  types: ProductType[];
  checks: string[];
}

const NOTHING = (): MerciSettings => ({ suppliers: [], types: [], checks: [] });

const DEFAULTS: MerciSettings = {
  suppliers: ['MARR', 'METRO'],
  types: [
    { name: 'FRESCHI', max: 4, noTemp: false },
    { name: 'SECCHI', max: null, noTemp: true },
  ],
  checks: ['Camion Pulito', 'Confezioni Integre'],
};

/** The open store's settings, and whether they have been read: before that nobody may change them. */
export const CONFIG_MERCI = perStore(NOTHING);
export const merciLoaded = perStore(() => false);

const settingsOf = (store: string) => storeConfig<MerciSettings>(store, 'merci');

/** Follows the settings of the open store. One that has none gets those that every store begins with. */
export function loadMerciConfig() {
  const store = openStore();
  if (!store) return;
  follow('unsubMerciConfig', settingsOf(store), (snapshot) => {
    const settings = settingsFrom(snapshot.data() ?? DEFAULTS);
    // Any change of the store's record loads them again. Whoever is entering a delivery must not notice that.
    const isNews = !merciLoaded.value || !isSame(settings, CONFIG_MERCI.value);
    merciLoaded.value = true;
    if (isNews) CONFIG_MERCI.value = settings;
    if (!snapshot.exists()) saveLocaleMerciDefault();
  });
}

/** Stored settings as the screens use them, whatever is missing or odd in them. */
const settingsFrom = (stored: Partial<MerciSettings>): MerciSettings => ({
  suppliers: asEntries(stored.suppliers, asLine),
  types: asEntries(stored.types, typeFrom),
  checks: asEntries(stored.checks, asLine),
});

function typeFrom(stored: unknown): ProductType | undefined {
  const type = asMap<Partial<ProductType>>(stored);
  if (!type) return;
  // Older records hold the word in place of the value: read as a yes, meat would come in unmeasured.
  const noTemp = Boolean(type.noTemp) && String(type.noTemp) !== 'false';
  return {
    name: asName(type.name),
    max: noTemp ? null : (asMeasure(type.max) ?? null),
    noTemp,
  };
}

const isSame = (one: MerciSettings, other: MerciSettings) => inWords(one) === inWords(other);

/** As a plain text, an unknown limit would be none. */
const inWords = (settings: MerciSettings) =>
  JSON.stringify(settings, (_, value) => (isUnknown(value) ? 'unknown' : value));

/** A store without goods receipt has no settings to receive by. */
export function forgetMerciConfig() {
  release('unsubMerciConfig');
  merciLoaded.value = false;
  CONFIG_MERCI.value = NOTHING();
}

/** Gives the open store what every store begins with, unless somebody has set it up already. */
export async function saveLocaleMerciDefault() {
  const store = openStore();
  if (!store) return;
  await changeOnServer(async (transaction) => {
    const record = settingsOf(store);
    const stored = await transaction.get(record);
    if (!stored.exists()) transaction.set(record, DEFAULTS);
  }).catch((error) => console.info(`The next visit tries again: ${error.message}`));
}

/** Changes the settings of a store as the server has them now, so that what two people do at once is kept. */
export const changeMerciSettings = (store: string, change: (settings: MerciSettings) => MerciSettings) =>
  changeOnServer(async (transaction) => {
    const record = settingsOf(store);
    const stored = (await transaction.get(record)).data() ?? DEFAULTS;
    const suppliers = changeable(stored.suppliers, asLine);
    const types = changeable(stored.types, typeFrom);
    const checks = changeable(stored.checks, asLine);
    const after = change({ suppliers: suppliers.entries, types: types.entries, checks: checks.entries });
    const settings = {
      suppliers: suppliers.storedAs(after.suppliers),
      types: types.storedAs(after.types),
      checks: checks.storedAs(after.checks),
    };
    transaction.set(record, settings, { merge: true });
  });
