import { html } from 'lit-html';
import { label } from '../shell/dictionary';
import { configurationView } from './configuration';
import { creationRow } from './creation';
import { managementTiles, managementViews } from './management-views';
import { storeTable } from './store-list';
import './stores.css';

/** The options: the list of the stores, one store's configuration, and what is managed for all of them. */
export const optionsScreen = html`
  <section id="admin-view-locali" class="stack">
    ${managementTiles}
    <div class="card stack">
      <header>
        <h2 id="heading-new-locale">📋 ${label('opt_elenco_unita_testo')}</h2>
        <p class="muted small">${label('opt_agg_mod_sedi')}</p>
      </header>
      ${creationRow} ${storeTable}
    </div>
  </section>
  ${configurationView} ${managementViews}
`;
