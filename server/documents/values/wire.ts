import type { StoredDocument } from '../model';
import { nameOf } from './names';
import { timeText } from './times';

const texts = new WeakMap<StoredDocument, string>();

/** A document as JSON for the pages. Cached, since one change can go to many pages. */
export function wireText(document: StoredDocument): string {
  let text = texts.get(document);
  if (text === undefined) {
    const name = JSON.stringify(nameOf(document.path));
    const fields = document.text ?? JSON.stringify(document.fields);
    const times = `"createTime":"${timeText(document.createTime)}","updateTime":"${timeText(document.updateTime)}"`;
    text = `{"name":${name},"fields":${fields},${times}}`;
    texts.set(document, text);
  }
  return text;
}
