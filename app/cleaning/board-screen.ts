import { html } from 'lit-html';
import { label } from '../shell/dictionary';
import { initPulizieUI, missedQuestion } from './missed-question';
import { printMcsBlankSchedule } from './monthly-sheet';
import { boardPlan, handleMcsCameraCapture } from './recording';
import './cleaning.css';

/** The screen on which staff see what to clean, and record what they have cleaned. */
export const boardScreen = html`
  ${missedQuestion}
  <header class="screen-head">
    <p class="muted">${label('pulizie_sottotitolo')}</p>
    <div class="toolbar">
      <button type="button" class="btn btn-quiet" @click=${initPulizieUI}>🔄 ${label('pulizie_aggiorna_testo')}</button>
      <button type="button" class="btn btn-quiet" @click=${() => printMcsBlankSchedule(boardPlan.value)}>
        🖨️ ${label('js_mcs_btn_stampa_pdf')}
      </button>
    </div>
  </header>
  <div id="pulizie-dashboard-container"></div>
  <input
    id="mcs-camera-input"
    class="hidden"
    type="file"
    accept="image/*"
    capture="environment"
    @change=${handleMcsCameraCapture}
  />
`;
