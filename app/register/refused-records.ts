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

/** One day in ms. The search starts a day early, as phases signed after midnight are dated the day before. */
const DAY = 86_400_000;

/**
 * Waits until the offline records of an earlier session are sent, and tells the user which ones the server has refused.
 * Call this while they are still pending. `since` is when the first of them was saved.
 */
export async function reportRefusedRecords(since: number) {
  const latest = select({ from: registerRecords(), where: [['timestamp', '>=', since - DAY]] });
  const waiting = (await getDocsFromCache(latest)).docs.filter(({ metadata }) => metadata.hasPendingWrites);
  await waitForPendingWrites(db);
  const asked = Promise.all(waiting.map(({ ref }) => retryUntilAnswered(() => readOnServer(ref))));
  // If the user has lost their role, this read fails, and nothing is reported here: `denyAccess` tells the user.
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
