/** The station whose dishes this device shows, or `null` for the overview of all. It lasts until another is chosen. */
export let KDS_PARTITA_ATTIVA: string | null = null;

export function chooseStation(station: string | null) {
  KDS_PARTITA_ATTIVA = station;
}
