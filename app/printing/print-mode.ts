import { html } from 'lit-html';
import { write } from '../ground/page';
import { isInAndroidShell } from '../shell/android';
import { showCustomAlert } from '../shell/dialogs';
import { spoken, spokenLabel, text } from '../shell/dictionary';
import { closeSheet, openSheet, type Sheet } from '../shell/sheets';

/** How this device prints tickets: directly, through the store's queue, or not at all. */
type PrintMode = 'native' | 'web' | 'disabled';

/** The print mode is stored for the device, not for a user or a store. */
const STORAGE_KEY = 'zelu_print_mode';

const storedMode = () => localStorage.getItem(STORAGE_KEY) || 'disabled';

export const device = { CURRENT_PRINT_MODE: storedMode() };

export const printMode = () => device.CURRENT_PRINT_MODE || storedMode();

/** How tickets leave this device: `undefined` if printing is disabled. */
export function wayToPrint(): 'native' | 'web' | undefined {
  const mode = printMode();
  return mode === 'native' || mode === 'web' ? mode : undefined;
}

const DIALOG = 'modal-print-mode';

const MODES: [mode: PrintMode, tag: string, name: unknown, purpose: unknown][] = [
  [
    'native',
    'APP',
    html`
      📱 ${spokenLabel('Stampa Diretta Nativa (APK)', 'Direct printing (Android app)')}
      <span class="chip ok">${spokenLabel('CONSIGLIATA', 'RECOMMENDED')}</span>
    `,
    spokenLabel(
      'Invia i comandi diretti via rete locale alle stampanti VRETTI. (Funziona solo da App Android).',
      'Sends the tickets over the local network to the VRETTI printers. (Android app only).',
    ),
  ],
  [
    'web',
    'WEB',
    html`🌐 ${spokenLabel('Stampa tramite Web Server', 'Printing through the web server')}`,
    spokenLabel(
      "Da usare su iPhone, iPad o PC. Invia l'ordine al server centrale che lo smisterà alle stampanti.",
      'For iPhone, iPad or PC. Sends the order to the central server, which passes it on to the printers.',
    ),
  ],
  [
    'disabled',
    'OFF',
    html`🚫 ${spokenLabel('Nessuna Stampa', 'No printing')}`,
    spokenLabel(
      'Questo dispositivo non genererà scontrini cartacei (usa solo il KDS a schermo).',
      'This device makes no paper tickets (it only uses the kitchen display).',
    ),
  ],
];

export const printModeSheet: Sheet = {
  id: DIALOG,
  heading: html`🖨️ ${spokenLabel('Configurazione Stampa Comande', 'How orders are printed')}`,
  content: html`
    <p>
      ${spokenLabel('Come vuoi gestire la stampa degli scontrini comanda da', 'How are order tickets printed from')}
      <b>${spokenLabel('questo', 'this')}</b> ${spokenLabel('dispositivo?', 'device?')}
    </p>
    <div class="stack">
      ${MODES.map(
        ([mode, , name, purpose]) => html`
          <label class="print-mode">
            <input type="radio" name="print_device_mode" value=${mode} />
            <span><b>${name}</b> <small>${purpose}</small></span>
          </label>
        `,
      )}
    </div>
    <div class="toolbar">
      <button type="button" class="btn" @click=${salvaImpostazioniStampa}>
        💾 ${spokenLabel('Salva Preferenza', 'Save')}
      </button>
    </div>
  `,
};

const options = () => [...document.querySelectorAll<HTMLInputElement>('[name="print_device_mode"]')];

export function apriModaleImpostazioniStampa() {
  for (const option of options()) option.checked = option.value === printMode();
  openSheet(DIALOG);
}

export function salvaImpostazioniStampa() {
  const mode = options().find(({ checked }) => checked)?.value ?? 'disabled';
  if (mode === 'native' && !isInAndroidShell())
    return showCustomAlert(
      spoken(
        html`La stampa Nativa funziona solo all'interno dell'App Android (APK). Per i dispositivi web o Apple, seleziona 'Web Server'.`,
        html`Direct printing only works in the Android app. On web or Apple devices, choose 'web server'.`,
      ),
      text('js_attenzione'),
      '⚠',
    );
  device.CURRENT_PRINT_MODE = mode;
  localStorage.setItem(STORAGE_KEY, mode);
  closeSheet(DIALOG);
  aggiornaIconaStampaUI();
  return showCustomAlert(
    spoken(
      html`Preferenza di stampa salvata per questo dispositivo.`,
      html`This device will print like this from now on.`,
    ),
    spoken('Fatto', 'Done'),
    '✅',
  );
}

/** Shows the print mode on the button of the orders screen. */
export function aggiornaIconaStampaUI() {
  const [, tag] = MODES.find(([mode]) => mode === printMode()) ?? ['disabled', 'OFF'];
  write('print-mode-tag', tag);
}
