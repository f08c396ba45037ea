import { getDocsFromCache, waitForPendingWrites } from 'firebase/firestore';
import { html } from 'lit-html';
import { db } from '../ground/database';
import { retryUntilAnswered } from '../ground/new-records';
import { clearPendingMark } from '../ground/pending-writes';
import { readOnServer } from '../ground/reading';
import { select } from '../ground/selection';
import { isSaving } from '../ground/writing';
import { dateAndTimeText } from '../shell/dates';
import { showCustomAlert } from '../shell/dialogs';
import { spoken } from '../shell/dictionary';
import { registerRecords } from './register-record';

/** A phase that is signed after midnight says that it belongs to the day before. */
const DAY = 86_400_000;

/**
 * Tells of records that an earlier visit has left here and that the server now refuses: the page that saved them, and
 * would have said so, is gone. Without a word they would vanish. To be called before they are sent, with the moment since
 * when they wait.
 */
export async function tellOfRefused(since: number) {
  const latest = select({ from: registerRecords(), where: [['timestamp', '>=', since - DAY]] });
  const waiting = (await getDocsFromCache(latest)).docs.filter(({ metadata }) => metadata.hasPendingWrites);
  await waitForPendingWrites(db);
  const asked = Promise.all(waiting.map(({ ref }) => retryUntilAnswered(() => readOnServer(ref))));
  // Whoever has lost their role meanwhile may read none of them.
  const answers = await asked.finally(() => isSaving() || clearPendingMark());
  const refused = waiting.filter((_, place) => !answers[place]!.exists()).map((record) => record.data());
  if (!refused.length) return;
  const list = refused.map(
    ({ timestamp, locale, type, macchinario }) =>
      html`<li>${dateAndTimeText(timestamp)} · ${locale} · ${macchinario ?? type}</li>`,
  );
  await showCustomAlert(
    spoken(
      html`Il server <b>non ha accettato</b> questi dati, inseriti qui senza rete:<ul class="list">${list}</ul>Non sono a registro: avvisa il tuo responsabile.`,
      html`The server <b>has not accepted</b> this data, entered here without a network:<ul class="list">${list}</ul>It is not in the register: please tell your manager.`,
    ),
    spoken('Dati Rifiutati', 'Data Refused'),
    '❌',
  );
}
