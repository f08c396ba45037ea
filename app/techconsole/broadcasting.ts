import { html } from 'lit-html';
import { requestReload, sendMessage } from '../shell/broadcast-record';
import { ignoreBroadcasts, resumeBroadcasts } from '../shell/broadcasts';
import {
  _resetSysModal,
  showCustomAlert,
  showCustomConfirm,
  showCustomPrompt,
  showFailure,
} from '../shell/dialogs';
import { richText, text } from '../shell/dictionary';
import { downloadNewestRelease } from '../shell/versions';
import { openTechPanel } from './panel';

/** Sends a message that every user sees once on each device. An empty text removes the current message. */
export async function setBroadcastMessage() {
  _resetSysModal();
  const message = await showCustomPrompt(richText('js_scrivi_msg_broadcast'), text('js_msg_sistema'));
  if (message !== null) {
    try {
      await sendMessage(message);
      const done = message ? text('js_msg_inviato') : text('js_msg_rimosso');
      await showCustomAlert(html`✅ ${done}`, text('js_successo'));
    } catch (error) {
      await tellFailure(error);
    }
  }
  await openTechPanel();
}

/** Makes the open pages of all signed-in users reload, and reloads this one. */
export async function triggerGlobalRefresh() {
  _resetSysModal();
  const question = html`⚠️ ${richText('js_vuoi_forzare_agg')}`;
  if (!(await showCustomConfirm(question, text('js_force_refresh')))) return openTechPanel();

  const version = `Build-${Date.now()}`;
  ignoreBroadcasts(version);
  try {
    await requestReload(version);
    const started = html`✅ ${richText('js_agg_lanciato', [version])}`;
    await showCustomAlert(started, text('js_successo'), '✅', text('js_ok_btn'));
    await downloadNewestRelease();
    location.reload();
  } catch (error) {
    resumeBroadcasts();
    await tellFailure(error);
  }
}

const tellFailure = (error: unknown) => showFailure(text('js_errore'), error, text('js_avviso_default'));
