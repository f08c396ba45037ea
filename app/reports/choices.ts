import type { TextKey } from '../shell/dictionary';
import { printLine } from '../shell/pdf';

interface Offered {
  icon: string;
  name: TextKey;
  /** Title of the printed report. */
  title: string | (() => string);
}

const register = () => printLine('js_rep_gen');

/** The kinds of reports, in the order in which they are offered. */
export const CHOICES = {
  all: { icon: '', name: 'report_radio_tutto', title: register },
  temperature: {
    icon: '🌡️',
    name: 'report_radio_macchinari_testo',
    title: () => printLine('js_rep_temp'),
  },
  checklist: { icon: '✅', name: 'report_radio_workflow_testo', title: () => printLine('js_rep_check') },
  buffet: {
    icon: '🥐',
    name: 'report_radio_buffet_testo',
    title: 'REGISTRO ESPOSIZIONE BUFFET E TEMPERATURE',
  },
  spa: { icon: '🏊', name: 'report_radio_piscine_testo', title: 'REPORT PISCINE E SPA' },
  rooms: { icon: '🛏️', name: 'report_radio_rooms_testo', title: 'REPORT STRUTTURE RICETTIVE (ROOMS)' },
  merci: { icon: '📦', name: 'report_radio_merci_testo', title: () => printLine('js_rep_merci') },
  fornitori: { icon: '🏆', name: 'report_radio_rating_testo', title: '' },
  lavanderia: { icon: '🧺', name: 'report_radio_lavanderia_testo', title: 'REPORT LAVANDERIA E BIANCHERIA' },
  legionella: { icon: '💧', name: 'report_radio_legionella_testo', title: 'REPORT PREVENZIONE LEGIONELLOSI' },
  gas: { icon: '💨', name: 'report_radio_gas_testo', title: 'REPORT GAS ALIMENTARI E IMPIANTI' },
  smaltimento_olio: { icon: '🛢️', name: 'report_radio_olio_testo', title: register },
  scarti: {
    icon: '🗑️',
    name: 'report_radio_scarti_testo',
    title: 'REPORT SCARTI, ROTTURE E SPRECHI (FOOD WASTE)',
  },
  pulizia: { icon: '🧹', name: 'report_radio_pulizie_testo', title: 'REPORT SANIFICAZIONI E PULIZIE (MCS)' },
  tampone: { icon: '🔬', name: 'report_radio_tamponi_testo', title: 'REPORT TAMPONI SUPERFICIALI E ANALISI' },
  ticket: { icon: '🛠️', name: 'report_radio_ticket_testo', title: () => printLine('js_rep_sto_nc') },
} satisfies Record<string, Offered>;

export type Choice = keyof typeof CHOICES;

export function titleOf(choice: Choice) {
  const { title } = CHOICES[choice];
  return typeof title === 'string' ? title : title();
}
