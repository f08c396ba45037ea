/** The tabs of a kitchen station: what to cook now or next, takeaways for much later, and finished courses. */
export type BoardTab = 'attivi' | 'futuri' | 'completati';

/** The kitchen display's state, such as the chosen station. Each field is also a global variable. */
export const display = {
  /** The station whose tickets are shown, or `null` for the overview of the stations. */
  KDS_PARTITA_ATTIVA: null as string | null,
  KDS_VIEW_MODE: 'attivi' as BoardTab,
  /** When this page last showed the tickets of each station. */
  KDS_LAST_SEEN: {} as Record<string, number>,
};
