/*
 * Shows one photo at a time in a layer that is created at the first call and reused afterwards.
 */
import { html } from 'lit-html';
import { element, hide, show } from '../../ground/page';
import { spokenLabel } from '../../shell/dictionary';
import { drawLayer } from '../../shell/layers';

const VIEWER = 'photo-internal-viewer';

/** Shows a photo over the page, small enough to fit the screen. */
export function visualizzaFotoSmarrito(address: string) {
  if (!element(VIEWER))
    drawLayer(
      VIEWER,
      html`
        <img alt="" />
        <button type="button" class="btn btn-quiet" data-cross @click=${() => hide(VIEWER)}>
          ❌ ${spokenLabel('CHIUDI', 'CLOSE')}
        </button>
      `,
    );
  // Set at every call, since the reused layer still holds the previous photo.
  element(VIEWER)!.querySelector('img')!.src = address;
  show(VIEWER);
  // Comes after `show`, because a browser does not focus an element that is not displayed.
  element(VIEWER)!.querySelector('button')!.focus();
}
