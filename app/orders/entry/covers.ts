import { html } from 'lit-html';
import { typedLeading } from '../../ground/numbers';
import { write } from '../../ground/page';
import { showNumberPrompt } from '../../shell/dialogs';
import { spoken, spokenLabel } from '../../shell/dictionary';
import { tellMistyped } from '../../shell/mistyped';
import { closeSheet, openSheet, type Sheet } from '../../shell/sheets';
import { entry, entryChanged } from './entry';

const KEYPAD = 'modal-coperti-comanda';

export const coversKeypad: Sheet = {
  id: KEYPAD,
  heading: html`👥 ${spokenLabel('Numero Coperti', 'Number of covers')}`,
  content: html`
    <div class="covers-keys">
      ${[1, 2, 3, 4, 5, 6, 7, 8, 9].map(
        (covers) => html`
          <button type="button" class="btn btn-quiet" @click=${() => impostaCoperti(covers)}>${covers}</button>
        `,
      )}
      <button type="button" class="btn btn-quiet" @click=${impostaCopertiManuale}>
        ➕ ${spokenLabel('Altro (10+)', 'Other (10+)')}
      </button>
    </div>
  `,
};

export const cambiaCopertiComanda = () => openSheet(KEYPAD);

export function impostaCoperti(covers: number) {
  entry.COPERTI_ATTUALI = covers;
  closeSheet(KEYPAD);
  entryChanged();
}

export async function impostaCopertiManuale() {
  closeSheet(KEYPAD);
  const typed = await showNumberPrompt(
    spoken(
      html`Inserisci il numero di coperti per il tavolo ${entry.TAVOLO_ATTUALE}:`,
      html`Enter the number of covers for table ${entry.TAVOLO_ATTUALE}:`,
    ),
    '',
    spoken('Gestione Coperti', 'Covers'),
  );
  if (!typed?.trim()) return;
  const covers = typedLeading(typed);
  if (covers === null) await tellMistyped(typed);
  else if (covers >= 0) impostaCoperti(covers);
}

export const showCovers = () => write('comanda-coperti-numero', String(entry.COPERTI_ATTUALI));
