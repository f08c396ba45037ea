import { html, nothing, type TemplateResult } from 'lit-html';
import { element, hide, show } from '../ground/page';
import { focusedElement } from './focus';
import { drawLayer } from './layers';
import { forgetUnsaved } from './unsaved';

/** A dialog that a screen opens above the page. */
export interface Sheet {
  /** ID of the layer that covers the page and contains the dialog. */
  id: string;
  heading: TemplateResult;
  /** If the content ends with a toolbar, that stays visible while the user scrolls. */
  content: TemplateResult;
  /** What the × does, if it has to do more than close the dialog. */
  close?: () => void;
  /**
   * Whether this dialog can save only with a network. If missing, the setting of the screen or dialog below it applies.
   */
  needsServer?: boolean;
}

/** Adds a closed dialog to the page. */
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

/** For each dialog, the element that had the focus before. It gets the focus back when the dialog closes. */
const previousFocus = new Map<string, Element | null>();

/** Shows a dialog, and focuses the given field, or else the dialog itself. */
export function openSheet(id: string, field?: string) {
  // If the dialog is opened twice, the focus is already inside it: keep the element that had the focus before.
  if (!element(id)?.contains(focusedElement())) previousFocus.set(id, focusedElement());
  show(id);
  const start = field ? element(field) : element(id)?.querySelector<HTMLElement>('.sheet');
  start?.focus();
}

export function closeSheet(id: string) {
  hide(id);
  (previousFocus.get(id) as HTMLElement | null)?.focus();
}

/** Closes a dialog whose input the user has saved or discarded. */
export function dismiss(id: string) {
  forgetUnsaved(element(id)!.querySelector('.sheet'));
  closeSheet(id);
}
