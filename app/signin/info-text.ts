import { html, nothing } from 'lit-html';
import { settings } from '../ground/cloud';
import { element } from '../ground/page';
import { drawLayer } from '../shell/layers';
import { closeSheet, openSheet } from '../shell/sheets';
import { VERSION } from '../shell/versions';
import { supportLetter } from './support';

const about = () => html`
  <section class="sheet stack about" role="dialog" aria-modal="true" aria-labelledby="info-title" tabindex="-1">
    <button type="button" class="btn btn-quiet btn-icon" data-cross aria-labelledby="btn-info-close" @click=${() => element('btn-info-close')?.click()}>×</button>
    <img src="/logo.svg" alt="" width="72" height="72" />
    <h2 id="info-title">Zelu Velto+</h2>
    <p data-i18n="info_sottotitolo"></p>
    <p><span class="chip"><span data-i18n="info_versione"></span> ${VERSION}</span></p>
    <div class="muted">
      <p data-i18n="info_sviluppo"></p>
      <p data-i18n="info_tecnologia"></p>
      <p data-i18n="info_ai"></p>
    </div>
    ${
      settings.manual
        ? html`<a class="btn btn-quiet" href=${settings.manual} target="_blank" rel="noopener" data-i18n="info_manuale_testo"></a>`
        : nothing
    }
    ${
      settings.support
        ? html`<a class="btn btn-quiet" href=${supportLetter(`Zelu Velto+ ${VERSION}`)} data-i18n="info_assistenza_testo"></a>`
        : nothing
    }
    <p class="muted" data-i18n="info_copyright"></p>
    <button id="btn-info-close" type="button" class="btn" data-i18n="user_docs_btn_chiudi" @click=${() => closeSheet('info-modal')}></button>
  </section>
`;

/** Adds the hidden "about" dialog to the page. */
export const drawInfoText = () => drawLayer('info-modal', about());

export const openInfoModal = () => openSheet('info-modal');
