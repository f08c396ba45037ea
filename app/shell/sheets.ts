import { html, nothing, type TemplateResult } from 'lit-html';
import { element, hide, show } from '../ground/page';
import { focused } from './focus';
import { drawLayer } from './layers';
import { forgetTyped } from './unsaved';

/** A dialog of a screen: a sheet that lies over the page while somebody needs it. */
export interface Sheet {
  /** The given identifier of the whole layer. */
  id: string;
  heading: TemplateResult;
  /** A toolbar at its end stays in sight. */
  content: TemplateResult;
  /** What its cross does where there is more to do than to close it. */
  close?: () => void;
  /**
   * Whether what is entered there is changed on the server alone: without a network it cannot be saved. Unless told, it is
   * as on the screen below.
   */
  needsServer?: boolean;
}

/** Draws a sheet, closed, when the page is put together. */
export const drawSheet = ({ id, heading, content, close = () => closeSheet(id), needsServer }: Sheet) =>
  drawLayer(
    id,
    html`
      <section class="sheet stack" data-needs-server=${needsServer ?? nothing} role="dialog" aria-modal="true" aria-labelledby="${id}-title" tabindex="-1">
        <header class="toolbar">
          <h2 id="${id}-title" class="push">${heading}</h2>
          <button type="button" class="btn btn-quiet btn-icon" data-cross data-i18n-label="js_chiudi" @click=${close}>×</button>
        </header>
        ${content}
      </section>
    `,
  );

/** What had the focus before a sheet was opened, and gets it back. */
const cameFrom = new Map<string, Element | null>();

/** Shows a sheet. The keyboard begins at the given field, else at the top. */
export function openSheet(id: string, field?: string) {
  // Pressed twice, what opens a sheet finds the focus inside it.
  if (!element(id)?.contains(focused())) cameFrom.set(id, focused());
  show(id);
  const start = field ? element(field) : element(id)?.querySelector<HTMLElement>('.sheet');
  start?.focus();
}

export function closeSheet(id: string) {
  hide(id);
  (cameFrom.get(id) as HTMLElement | null)?.focus();
}

/** Closes a sheet with a form. What was typed there is saved by now, or not wanted. */
export function dismiss(id: string) {
  forgetTyped(element(id)!.querySelector('.sheet'));
  closeSheet(id);
}
