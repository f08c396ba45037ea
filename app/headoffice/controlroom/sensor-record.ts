import { type CollectionReference, collection } from 'firebase/firestore';
import { db } from '../../ground/database';
import { asLine, asMoment, asNumber, settled } from '../../ground/stored';
import { readWatched } from '../../ground/watched';

/** A sensor's state, written by the program that receives its data. All fields may be missing. */
export interface Sensor {
  locale_id?: string;
  macchinario_nome?: string;
  /** When the sensor last made contact, in epoch ms. */
  ultimo_contatto_ts?: number;
  ultimo_contatto_batt_ts?: number;
  usb_collegata?: boolean;
  voltaggio_v?: number;
  /** Signal in dBm: the closer to zero, the stronger. */
  wifi_rssi?: number;
  mac_address?: string;
}

const sensors = (): CollectionReference<Sensor> =>
  collection(db, 'iot_health').withConverter(
    settled<Sensor>({
      locale_id: asLine,
      macchinario_nome: asLine,
      ultimo_contatto_ts: asMoment,
      ultimo_contatto_batt_ts: asMoment,
      voltaggio_v: asNumber,
      wifi_rssi: asNumber,
      mac_address: asLine,
    }),
  );

/** Reads all sensors of the company, sorted by store. */
export async function readSensors(): Promise<Sensor[]> {
  const { compare } = new Intl.Collator();
  const rows = await readWatched('sensors', { from: sensors() });
  return rows
    .map(({ data }) => data)
    .sort((one, other) => compare(one.locale_id ?? '', other.locale_id ?? ''));
}
