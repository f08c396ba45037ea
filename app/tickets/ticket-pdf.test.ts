import { beforeAll, expect, test } from 'vitest';
import { state } from '../ground/state';
import { legalDateText } from '../shell/dates';
import { loadAllTables, setLanguage } from '../shell/dictionary';
import { cellsOf } from './ticket-pdf';

beforeAll(loadAllTables);

const opened = new Date('2026-03-24T09:15').getTime();

test('a printed ticket shows its opening, acceptance and closing, or says what is still missing', () => {
  state.COMPANY_LEGAL_LANG = 'it';
  setLanguage('it');
  const pest = {
    id: '1',
    locale: 'Bar è',
    macchinario: '🐀 PEST: Ratti',
    stato_rilevamento: 'Già visto',
    azione_immediata: '',
    timestamp_apertura: opened,
    stato_ticket: 'APERTO 🔴',
  } as const;
  expect(cellsOf(pest)).toEqual([
    'Bar è',
    'PEST: Ratti\nDifetto: Già visto',
    `Data: ${legalDateText(opened)}\nOp: Sistema\nAzione: N/A`,
    'NON ANCORA PRESO IN CARICO',
    'TICKET ANCORA APERTO',
    'APERTO',
  ]);

  setLanguage('en');
  const closed = {
    ...pest,
    azione_immediata: 'Altro (vedi note)',
    note_aggiuntive: 'Rimesso in forno',
    data_stringa_apertura: '3/24/2026, 9:15:00 AM',
    operatore_apertura: 'anna@x.it',
    note_presa_carico: 'Visto',
    data_presa_carico: '25/3/2026',
    operatore_presa_carico: 'capo@x.it',
    note_chiusura: 'Fatto',
  };
  expect(cellsOf(closed).slice(2, 5)).toEqual([
    'Data:/Date: 24/3/2026, 09:15:00\nOp: anna\nAzione:/Action: Altro (vedi note) - Rimesso in forno',
    'Data:/Date: 25/3/2026\nOp: capo\nNote:/Notes: Visto',
    'Data:/Date: ---\nOp: ---\nRisoluzione:/Resolution: Fatto',
  ]);
});
