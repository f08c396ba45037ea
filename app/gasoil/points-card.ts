import { html } from 'lit-html';
import { label, spokenLabel } from '../shell/dictionary';
import { manageNames } from './name-list';

/** The points where staff connect cylinders. */
export const dispensingPointList = manageNames({
  list: 'gas_config/impianti',
  slot: 'unsubGasImpiantiAdmin',
  id: 'gas-impianti-admin',
  sign: '🔌',
  placeholder: ['Nome Impianto...', 'E.g. Beer Tap 1'],
  none: 'js_gas_nessun_impianto_conf',
  exists: 'js_gas_impianto_esiste',
  question: 'js_gas_conf_elimina_impianto',
});

export const pointsCard = html`
  <h4>🔌 ${label('opt_gas_impianti_testo')}</h4>
  <p class="muted small">
    ${spokenLabel(
      'Crea la lista degli impianti dove i ragazzi allacceranno le bombole (Es. Spillatore Birra 1, Macchina Acqua, Cucina Fornelli).',
      'List the points to which staff connect the cylinders (e.g. Beer Tap 1, Water Machine, Kitchen Burners).',
    )}
  </p>
  ${dispensingPointList.card}
`;
