import type { StoredDocument } from '../model';
import { nameOf } from './names';
import { timeText } from './times';

/** A document as the pages get it. */
export const onWire = ({ path, fields, createTime, updateTime }: StoredDocument) => ({
  name: nameOf(path),
  fields,
  createTime: timeText(createTime),
  updateTime: timeText(updateTime),
});
