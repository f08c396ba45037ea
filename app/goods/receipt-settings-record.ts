import { follow, release } from '../ground/listeners';
import { openStore, perStore } from '../ground/state';
import { asEntries, asLine, asMap, asMeasure, asName, changeable, isUnknown } from '../ground/stored';
import { changeOnServer } from '../ground/writing';
import { storeConfig } from '../stores/store-record';

/** A type of product, such as frozen fish, with its ideal temperature. */
export interface ProductType {
  name: string;
  /** The ideal temperature in °C. Products may arrive three degrees warmer. */
  max: number | null;
  noTemp: boolean;
}

/** A store's suppliers, its product types, and the visual checks of every delivery. */
export interface MerciSettings {
  suppliers: string[];
  types: ProductType[];
  checks: string[];
}

const noSettings = (): MerciSettings => ({ suppliers: [], types: [], checks: [] });

const DEFAULTS: MerciSettings = {
  suppliers: ['MARR', 'METRO'],
  types: [
    { name: 'FRESCHI', max: 4, noTemp: false },
    { name: 'SECCHI', max: null, noTemp: true },
  ],
  checks: ['Camion Pulito', 'Confezioni Integre'],
};

/** The open store's settings, and whether they have loaded. Before that, the user cannot change them. */
export const CONFIG_MERCI = perStore(noSettings);
export const merciLoaded = perStore(() => false);

const settingsOf = (store: string) => storeConfig<MerciSettings>(store, 'merci');

/** Listens to the open store's settings. A store without settings gets the defaults. */
export function loadMerciConfig() {
  const store = openStore();
  if (!store) return;
  follow('unsubMerciConfig', settingsOf(store), (snapshot) => {
    const settings = settingsFrom(snapshot.data() ?? DEFAULTS);
    // A change of the store's record reloads the settings. If they are the same, do not redraw the user's form.
    const isChanged = !merciLoaded.value || !isSame(settings, CONFIG_MERCI.value);
    merciLoaded.value = true;
    if (isChanged) CONFIG_MERCI.value = settings;
    if (!snapshot.exists()) saveLocaleMerciDefault();
  });
}

/** Converts stored settings, and ignores unreadable entries. */
const settingsFrom = (stored: Partial<MerciSettings>): MerciSettings => ({
  suppliers: asEntries(stored.suppliers, asLine),
  types: asEntries(stored.types, typeFrom),
  checks: asEntries(stored.checks, asLine),
});

function typeFrom(stored: unknown): ProductType | undefined {
  const type = asMap<Partial<ProductType>>(stored);
  if (!type) return;
  // Some older records store `noTemp` as the text "false". If that counted as `true`, meat would be accepted without
  // measuring it.
  const noTemp = Boolean(type.noTemp) && String(type.noTemp) !== 'false';
  return {
    name: asName(type.name),
    max: noTemp ? null : (asMeasure(type.max) ?? null),
    noTemp,
  };
}

const isSame = (one: MerciSettings, other: MerciSettings) => toText(one) === toText(other);

/** Settings as text, to compare them. Plain JSON would turn an unreadable limit into `null`, which means no limit. */
const toText = (settings: MerciSettings) =>
  JSON.stringify(settings, (_, value) => (isUnknown(value) ? 'unknown' : value));

/** Clears the settings for deliveries: the open store receives no goods. */
export function forgetMerciConfig() {
  release('unsubMerciConfig');
  merciLoaded.value = false;
  CONFIG_MERCI.value = noSettings();
}

/** Saves the default settings for the open store, unless a colleague has already saved others. */
export async function saveLocaleMerciDefault() {
  const store = openStore();
  if (!store) return;
  await changeOnServer(async (transaction) => {
    const record = settingsOf(store);
    const stored = await transaction.get(record);
    if (!stored.exists()) transaction.set(record, DEFAULTS);
  }).catch((error) => console.info(`The next visit tries again: ${error.message}`));
}

/** Applies a change to the server's current settings, so that two users can change them at the same time. */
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
