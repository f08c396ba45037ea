/*
 * Builds the sections for legionella prevention, used oil, cleaning and swabs, each a set of
 * columns over records of one type. The first two highlight whole cells, depending on words found
 * in the record. Cleaning and swabs instead mark the outcome inside the cell, so that the rest of
 * its text keeps its normal look. Swabs are dated by the day of sampling, while the others use
 * `timeColumn`.
 */
import { html, nothing } from 'lit-html';
import { DONE_IN_TIME } from '../../cleaning/cleaning-record';
import { saysAnyOf } from '../../headoffice/register/row-facts';
import type { ReportedRecord } from '../report-data';
import { ofKind, operatorColumn, type Section, storeColumn, timeColumn } from '../section';

export const legionella = (): Section<ReportedRecord> => ({
  choice: 'legionella',
  title: '💧 REGISTRO PREVENZIONE LEGIONELLOSI',
  rows: ofKind('legionella'),
  columns: [
    timeColumn('Data / Ora', 12),
    storeColumn('Locale', 15),
    {
      heading: 'Tipo / Esito',
      width: 20,
      look: 'text-center',
      // Any one of these wordings is enough, and the alarm covers the whole cell, including the
      // quiet second line.
      isAlarm: (record) => saysAnyOf(record, 'NON CONFORME', 'RISCHIO', 'NON-COMPLIANT'),
      cell: ({ esito, macchinario }) =>
        html`<b>${esito}</b><br /><small class="quiet">${macchinario}</small>`,
    },
    { heading: 'Dettagli Operazione', look: 'small', cell: ({ azione }) => azione },
    { heading: 'Operatore', width: 12, look: 'text-center', cell: ({ operatore }) => operatore },
  ],
});

export const usedOil = (): Section<ReportedRecord> => ({
  choice: 'smaltimento_olio',
  title: '🛢️ REGISTRO SMALTIMENTO OLI ESAUSTI (Rif. MUD)',
  rows: ofKind('smaltimento_olio'),
  columns: [
    timeColumn('Data / Ora', 12),
    storeColumn('Locale', 12),
    {
      heading: 'Tipo Operazione',
      width: 18,
      // Highlights oil that a firm has collected, but not oil that was poured from a fryer into a drum.
      isAlarm: (record) => saysAnyOf(record, 'RITIRO'),
      look: 'text-center strong',
      cell: ({ esito }) => esito,
    },
    { heading: 'Dettaglio Movimento / FIR', look: 'small', cell: ({ azione }) => azione || '-' },
    operatorColumn('Operatore', 12),
  ],
});

/**
 * An outcome is printed below the task only if it exists and differs from `DONE_IN_TIME`. The
 * comparison is exact, so a change to the stored wording would make punctual tasks show a red
 * line.
 */
export const cleaning = (): Section<ReportedRecord> => ({
  choice: 'pulizia',
  title: '🧹 REGISTRO SANIFICAZIONE E PULIZIE (MCS)',
  rows: ofKind('pulizia'),
  columns: [
    timeColumn('Data / Ora', 12),
    storeColumn('Locale', 12),
    { heading: 'Zona / Reparto', width: 15, look: 'strong', cell: ({ zona }) => zona },
    {
      heading: 'Mansione Eseguita',
      // The heading says "done", so show the outcome of tasks that were missed, or signed late.
      cell: ({ taskNome, esito }) =>
        html`${taskNome}${esito && esito !== DONE_IN_TIME ? html`<b class="line bad">${esito}</b>` : nothing}`,
    },
    { heading: 'Foto', width: 10, look: 'text-center', cell: ({ foto }) => (foto ? 'SI' : 'NO') },
    operatorColumn('Operatore', 12),
  ],
});

/**
 * The rows stay in the order of the gathered records, which need not be the order of the sampling
 * days in the first column.
 */
export const swabs = (): Section<ReportedRecord> => ({
  choice: 'tampone',
  title: '🔬 REGISTRO TAMPONI SUPERFICIALI E ANALISI MICROBIOLOGICHE (ACQUE E SUPERFICI)',
  rows: ofKind('tampone'),
  columns: [
    { heading: 'Data Prelievo', width: 12, cell: ({ data_prelievo = '' }) => samplingDay(data_prelievo) },
    storeColumn('Locale', 12),
    {
      heading: 'Punto / Matrice Campionata',
      width: 20,
      look: 'strong',
      cell: ({ punto_prelievo }) => punto_prelievo,
    },
    { heading: 'Tipo Analisi', width: 15, cell: ({ tipo_analisi }) => tipo_analisi },
    {
      heading: 'Esito e Azioni Correttive Obbligatorie',
      // Only exactly "CONFORME" is shown as good; any other text, including one in another case,
      // is printed as bad. The corrective action is printed only in that second case, even if a
      // compliant record has one.
      cell: ({ esito, azione_correttiva }) =>
        esito === 'CONFORME'
          ? html`<b class="ok">${esito}</b>`
          : html`
              <b class="bad">${esito}</b>
              ${azione_correttiva ? html`<i class="line bad">⚠️ Azione Correttiva applicata: ${azione_correttiva}</i>` : nothing}
            `,
    },
    operatorColumn('Operatore', 12),
  ],
});

/** Returns a date as day/month/year in every language, as laboratories write it. */
export function samplingDay(stored: string) {
  // Expects year-month-day without a time: "2024-03-05" splits into three parts and becomes
  // "05/03/2024". A text with any other number of parts, such as "05/03/2024" or a missing date,
  // is returned unchanged.
  const parts = stored.split('-');
  return parts.length === 3 ? parts.reverse().join('/') : stored;
}
