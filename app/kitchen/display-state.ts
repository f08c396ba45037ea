/** Tabs of a station's board: what to cook now or next, takeaways for much later, and finished courses. */
export type BoardTab = 'attivi' | 'futuri' | 'completati';

/** What this device's kitchen display shows. Each field is also a global variable. */
export const display = {
  /** The station, or `null` for the overview of all. */
  KDS_PARTITA_ATTIVA: null as string | null,
  KDS_VIEW_MODE: 'attivi' as BoardTab,
  /** When each station's board was last visible on this device. */
  KDS_LAST_SEEN: {} as Record<string, number>,
};
