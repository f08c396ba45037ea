import { html } from 'lit-html';

/** Something that fills up or runs low: its level in words, and as a bar. */
export const gauge = (caption: string, level: string, filled: number, tone: 'ok' | 'warn' | 'bad') => html`
  <div class="gauge" data-tone=${tone}>
    <p><span>${caption}</span> <strong>${level}</strong></p>
    <div class="gauge-bar" aria-hidden="true"><i style="width: ${filled}%"></i></div>
  </div>
`;
