import type { Timestamp } from 'firebase/firestore';
import { perStore } from '../ground/state';
import { typedNumber } from '../shell/numbers';
import { storeCollection } from '../stores/store-record';

/** Fridge or freezer, thermal cycle, fryer, pool, ambient sensor. */
export type EquipmentType = 'freddo' | 'caldo' | 'olio' | 'spa' | 'ambiente';
export type PhotoRule = 'NONE' | 'OPTIONAL' | 'MANDATORY';

/** One appliance of a store, as it is stored. Older records lack fields that came later. */
export interface EquipmentRecord {
  name: string;
  type?: EquipmentType;
  /** Limits in °C; for a fryer the highest share of polar compounds, in %. */
  min?: number | string | null;
  max?: number | string | null;
  /** The value read from a photo may only be typed over after a confirmation. */
  locked?: boolean;
  photoRule?: PhotoRule;
  active?: boolean;
  /** The sensor that feeds this equipment, and its channel. */
  iot_id?: string | null;
  iot_probe?: 'interna' | 'esterna';
  minCloro?: number;
  maxCloro?: number;
  minPh?: number;
  maxPh?: number;
  umidita_max?: number | null;
  lux_max?: number | null;
  creato_il?: Timestamp;
  /** In the trash, from where only the technician's console brings it back. */
  deleted?: boolean;
  deletedAt?: Timestamp;
}

/** Equipment as the screens use it: what a record leaves open is settled. */
export interface Equipment
  extends Pick<EquipmentRecord, 'locked' | 'minCloro' | 'maxCloro' | 'minPh' | 'maxPh'> {
  type: EquipmentType;
  min: number | null;
  max: number | null;
  photoRule: PhotoRule;
  active: boolean;
  iot_id: string | null;
  iot_probe: 'interna' | 'esterna';
  umidita_max: number | null;
  lux_max: number | null;
}

/** The open store's equipment by name, switched off or not. */
export type EquipmentMap = Record<string, Equipment>;
export const CONFIG_MACCHINARI = perStore<EquipmentMap>(() => ({}));

/** The open store's records that are not in the trash, once they have been read. */
export const equipmentRecords = perStore<{ id: string; record: EquipmentRecord }[] | null>(() => null);

export const equipmentOf = (store: string) => storeCollection<EquipmentRecord>(store, 'macchinari');

export const fromRecord = (record: EquipmentRecord): Equipment => ({
  type: record.type ?? 'freddo',
  min: limit(record.min),
  max: limit(record.max),
  locked: record.locked,
  photoRule: record.photoRule ?? 'OPTIONAL',
  active: record.active !== false,
  iot_id: record.iot_id || null,
  iot_probe: record.iot_probe ?? 'interna',
  minCloro: record.minCloro,
  maxCloro: record.maxCloro,
  minPh: record.minPh,
  maxPh: record.maxPh,
  umidita_max: record.umidita_max ?? null,
  lux_max: record.lux_max ?? null,
});

const limit = (stored: number | string | null | undefined) =>
  typeof stored === 'string' ? typedNumber(stored) : (stored ?? null);

/** The equipment that readings are taken of, by name. */
export const inUse = (equipment: EquipmentMap) =>
  Object.entries(equipment).filter(([, { active }]) => active);
