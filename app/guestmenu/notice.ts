import { html, render, type TemplateResult } from 'lit-html';

/** Colours of notices, by subject. */
export const COLOURS = {
  done: '#10b981',
  limit: '#f59e0b',
  error: '#ef4444',
  information: '#3b82f6',
  staff: '#a855f7',
  payment: '#6366f1',
} as const;

/** Shows a notice on top of earlier ones, until the guest presses its button. */
export function mostraAvvisoZelu(
  message: string | TemplateResult,
  title = 'Avviso',
  icon = '✨',
  colour: string = COLOURS.done,
) {
  const before = document.activeElement as HTMLElement | null;
  const layer = openLayer(html`
    <div class="notice" role="alertdialog" aria-modal="true" aria-label=${title} style="--colour: ${colour}">
      <p class="notice-icon" aria-hidden="true">${icon}</p>
      <h2>${title}</h2>
      <p>${message}</p>
      <button id="btn-close-zelu-alert" type="button" @click=${() => {
        layer.remove();
        before?.focus();
      }}>Perfetto</button>
    </div>
  `);
}

export function tellNoNetwork({ message }: Error) {
  mostraAvvisoZelu(
    `Si è verificato un problema di connessione durante l'invio (${message || 'Errore DB'}). Riprova tra un istante.`,
    'Errore di Rete',
    '❌',
    COLOURS.error,
  );
}

/** Shows a dialog above the dimmed page. */
export function openLayer(content: TemplateResult) {
  const layer = document.createElement('div');
  layer.className = 'layer';
  render(content, layer);
  document.body.append(layer);
  layer.querySelector('button')?.focus();
  return layer;
}
