import { asText } from '../ground/stored';

/** A line of a record that consists of checks, as it may be stored. Older ones have other names, and answer in words. */
export interface StoredRow {
  tipo?: string;
  task?: string;
  item?: string;
  nome?: string;
  esito?: unknown;
  status?: string;
  valore?: unknown;
}

export const nameOf = ({ task, item, nome }: StoredRow) => asText(task ?? item ?? nome) ?? '';

export const passes = ({ esito, status }: StoredRow) =>
  esito === 1 ||
  esito === true ||
  status === 'SÌ' ||
  status === 'YES' ||
  String(esito).toLowerCase() === 'conforme';
