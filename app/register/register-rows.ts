import { asText } from '../ground/stored';

/** A stored row of a record with checks. Older rows have other field names, and words as answers. */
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

export const isRowCompliant = ({ esito, status }: StoredRow) =>
  esito === 1 ||
  esito === true ||
  status === 'SÌ' ||
  status === 'YES' ||
  String(esito).toLowerCase() === 'conforme';
