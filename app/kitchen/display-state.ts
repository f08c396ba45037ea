/** The tabs of a station's board: what is to be cooked now, what customers fetch much later, and what is done. */
export type BoardTab = 'attivi' | 'futuri' | 'completati';

/** What the kitchen display of this device shows, by its given names. It lasts until somebody chooses otherwise. */
export const display = {
  /** The station, or `null` for the overview of all. */
  KDS_PARTITA_ATTIVA: null as string | null,
  KDS_VIEW_MODE: 'attivi' as BoardTab,
  /** When each station's board was last in sight here. */
  KDS_LAST_SEEN: {} as Record<string, number>,
};
