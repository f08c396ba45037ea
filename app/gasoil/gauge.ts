import { html } from 'lit-html';

/** The level of a tank or drum, as text and as a bar. */
export const gauge = (caption: string, level: string, filled: number, tone: 'ok' | 'warn' | 'bad') => html`
  <div class="gauge" data-tone=${tone}>
    <p><span>${caption}</span> <strong>${level}</strong></p>
    <div class="gauge-bar" aria-hidden="true"><i style="width: ${filled}%"></i></div>
  </div>
`;
