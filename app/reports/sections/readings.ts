import { html, nothing } from 'lit-html';
import { isUnknown } from '../../ground/stored';
import { measuredOf, saysAnyOf } from '../../headoffice/register/row-facts';
import type { Equipment } from '../../readings/equipment-record';
import { limitText } from '../../readings/equipment-texts';
import { dateAndTimeText } from '../../shell/dates';
import type { TextKey } from '../../shell/dictionary';
import { printLine } from '../../shell/pdf';
import { getPrintText, storedWordKey, translateDBValue } from '../../shell/print-texts';
import type { ReportedRecord } from '../report-data';
import { type Column, type Section, storeColumn } from '../section';

/** The part of a report with the readings of swimming pools. */
export const pools = (): Section<ReportedRecord> => ({
  choice: 'spa',
  title: '🏊 PISCINE E AREE SPA',
  look: 'table-smallest',
  rows: ({ records }) => records.filter((record) => measuredIn(record) === 'pool'),
  columns: [
    timeColumn(),
    storeColumn(undefined, 10),
    { heading: 'Vasca / Piscina', look: 'strong', cell: subject },
    {
      heading: 'T.°C',
      width: 6,
      cell: ({ valore, temperatura, machine }) =>
        html`${measured(valore ?? temperatura)}${machine && html`<br /><small>(${limitText(machine.min)}°/${limitText(machine.max)}°)</small>`}`,
    },
    {
      heading: 'Cl. Lib',
      width: 6,
      cell: ({ cloro, machine }) => withLimits(cloro, machine && [machine.minCloro, machine.maxCloro]),
    },
    { heading: 'Cl. Cmb', width: 6, cell: ({ cloro_combinato }) => cloro_combinato ?? '-' },
    {
      heading: 'pH',
      width: 6,
      cell: ({ ph, machine }) => withLimits(ph, machine && [machine.minPh, machine.maxPh]),
    },
    { heading: 'Torb.', width: 6, cell: ({ torbidita }) => torbidita ?? '-' },
    { heading: 'Reint.(mc)', width: 7, look: 'strong', cell: ({ reintegro_mc }) => reintegro_mc ?? '-' },
    { heading: 'Bagnanti', width: 7, cell: ({ num_bagnanti }) => num_bagnanti ?? '-' },
    {
      heading: 'Lav. Filtri',
      width: 6,
      cell: ({ lavaggio_filtri }) => (lavaggio_filtri === true ? 'SÌ' : 'NO'),
    },
    {
      ...outcomeColumn(['js_non_conforme'], 'FUORI RANGE'),
      cell: (record) => [outcome(record), record.is_iot ? html`<br />${BY_SENSOR}` : nothing],
    },
    { heading: 'Op.', width: 9, look: 'small', cell: ({ operatore }) => `👤 ${operatore}` },
  ],
});

/** Readings of fridges, fryers, sensors and unknown machines. */
export const temperatures = (): Section<ReportedRecord> => ({
  choice: 'temperature',
  title: printLine('js_temp_e_oli'),
  rows: ({ records }) => records.filter((record) => measuredIn(record) === 'other'),
  columns: [
    timeColumn(),
    storeColumn(undefined, 15),
    { heading: getPrintText('js_macchinario'), width: 17, cell: subject },
    {
      heading: getPrintText('js_range_conf'),
      width: 10,
      look: 'small',
      cell({ machine }) {
        const [range, ...more] = rangeOf(machine);
        return more.length ? [range, ...more].map((line) => html`<span class="line">${line}</span>`) : range;
      },
    },
    {
      heading: getPrintText('js_rilevato'),
      width: 17,
      cell(record) {
        const value = measured(
          record.valore ?? record.temperatura,
          measuredOf(record, record.machine?.type) === 'olio' ? '% TPM' : '°C',
        );
        return html`<b>${value}</b>${climateOf(record)}<br>${howRead(record) ?? byPhoto(record)}`;
      },
    },
    outcomeColumn(['js_non_conforme', 'js_ritardo'], 'ANOMALIA', 'FUORI RANGE', 'SCARTO'),
    operator(),
  ],
});

/** Cooking and chilling cycles. */
export const thermalCycles = (): Section<ReportedRecord> => ({
  choice: 'temperature',
  title: '🔥 REGISTRO CICLI TERMICI (ABBATTITORI E COTTURE)',
  rows: ({ records }) => records.filter((record) => measuredIn(record) === 'cycle'),
  columns: [
    timeColumn(),
    storeColumn(undefined, 12),
    { heading: getPrintText('js_macchinario'), width: 13, look: 'strong', cell: subject },
    {
      heading: 'Prodotto / Ciclo',
      width: 15,
      cell: ({ prodotto_lavorato, tipo_ciclo, sonda_cuore }) => html`
        <b>${prodotto_lavorato || 'N/D'}</b><br />
        <small>${tipo_ciclo || 'N/D'}${sonda_cuore === true ? ' (Sonda)' : ''}</small>
      `,
    },
    {
      heading: 'T. Iniziale',
      width: 7,
      cell: ({ temp_iniziale }) => measured(temp_iniziale),
    },
    {
      heading: 'Tempo',
      width: 7,
      cell: ({ minuti_ciclo }) => measured(minuti_ciclo, "'"),
    },
    {
      heading: 'T. Finale (Cuore)',
      width: 12,
      cell: (record) => {
        const last = measured(record.valore ?? record.temperatura, '°C', 'N/A');
        return html`<b>${last}</b><br />${howRead(record)}`;
      },
    },
    outcomeColumn(['js_non_conforme', 'js_ritardo'], 'ANOMALIA'),
    operator(),
  ],
});

/** Returns the section that prints a reading. An ambient sensor measures the air, even if it is named after a pool. */
function measuredIn(record: ReportedRecord) {
  if (record.type === 'ambiente') return 'other';
  if (record.type !== 'temperature') return undefined;
  const kind = measuredOf(record, record.machine?.type);
  return kind === 'spa' ? 'pool' : kind === 'caldo' ? 'cycle' : 'other';
}

const timeColumn = (): Column<ReportedRecord> => ({
  heading: getPrintText('js_data_ora'),
  width: 10,
  cell: ({ timestamp }) => dateAndTimeText(timestamp),
});

const operator = (): Column<ReportedRecord> => ({
  heading: getPrintText('js_op_tab'),
  width: 10,
  cell: ({ operatore }) => operatore,
});

const measured = (value: string | undefined, unit = '°C', none = '-') =>
  value === undefined ? none : value + unit;

const subject = ({ macchinario }: ReportedRecord) => macchinario;

function withLimits(value: string | undefined, limits?: (number | undefined)[]) {
  if (value === undefined) return '--';
  return limits ? html`${value}<br /><small>(${limits.map(limitText).join('/')})</small>` : value;
}

const outcome = ({ esito }: ReportedRecord) => translateDBValue(esito);

/**
 * The column with the outcome of each record. An outcome is an alarm if `words` contains its dictionary key or, for an
 * outcome without a key, if it contains one of `parts`.
 */
function outcomeColumn(words: TextKey[], ...parts: string[]): Column<ReportedRecord> {
  return {
    heading: getPrintText('js_esito'),
    look: 'strong',
    cell: outcome,
    isAlarm(record) {
      const word = storedWordKey(record.esito);
      return word ? words.includes(word) : saysAnyOf(record, ...parts);
    },
  };
}

const BY_SENSOR = html`<small>(📡 IOT AUTO)</small>`;

const howRead = ({ is_iot, is_edited }: ReportedRecord) => {
  if (is_iot) return BY_SENSOR;
  return is_edited === true
    ? html`<small class="print-danger">(${printLine('js_forzato_man')})</small>`
    : undefined;
};

/** Marks a value that was read from a photo, so that inspectors can tell it from a typed one. */
const byPhoto = ({ url_immagine }: ReportedRecord) =>
  url_immagine && html`<small class="quiet">(${printLine('js_auto_foto')})</small>`;

/** Returns a machine's limits as lines: temperature or oil quality, humidity and light. */
export function rangeOf(machine: Equipment | undefined): string[] {
  if (!machine) return ['-'];
  const { type, min, max, umidita_max, lux_max } = machine;
  const [from, to] = [min, max].map(limitText);
  if (type === 'olio') return [`Max ${to}%`];
  if (type !== 'ambiente') return [`${from}° / ${to}°`];
  const degrees = max === null ? '-' : min === null ? `Max ${to}°` : `${from}°/${to}°`;
  return [
    degrees,
    ...(umidita_max || isUnknown(umidita_max) ? [`💧Max ${limitText(umidita_max)}%`] : []),
    ...(lux_max || isUnknown(lux_max) ? [`☀️Max ${limitText(lux_max)}lx`] : []),
  ];
}

/** Shows the humidity and light that a sensor has measured. */
function climateOf({ type, umidita, lux }: ReportedRecord) {
  if (type !== 'ambiente') return nothing;
  const isMeasured = (value: string | undefined) => value !== undefined && value !== '--';
  const climate = [isMeasured(umidita) ? `💧${umidita}` : '', isMeasured(lux) ? `☀️${lux}` : ''];
  return climate.some(Boolean)
    ? html`<br /><small><b>${climate.filter(Boolean).join(' ')}</b></small>`
    : nothing;
}
