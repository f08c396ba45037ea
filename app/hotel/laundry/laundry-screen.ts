import { html } from 'lit-html';
import type { Screen } from '../../frame/subsystem';
import { label } from '../../shell/dictionary';
import { laundryRegister, loadRegistroLaundry } from './laundry-register';
import { initLaundryUI, MOVEMENT_FORM } from './movement-form';

/** The screen on which staff record the linen that a store sends and receives. */
export const laundryScreen: Screen = {
  mode: 'laundry',
  heading: ['laundry_titolo', 'Gestione Lavanderia'],
  content: html`
    <div class="managed">
      <div id=${MOVEMENT_FORM} class="managed-form"></div>
      <section class="stack">
        <h2>📋 ${label('laundry_ultimi_mov')}</h2>
        ${laundryRegister}
      </section>
    </div>
  `,
  opened() {
    initLaundryUI();
    loadRegistroLaundry();
  },
};
