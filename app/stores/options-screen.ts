import { html } from 'lit-html';
import { listThenForm } from '../frame/list-then-form';
import { label } from '../shell/dictionary';
import { configurationView } from './configuration';
import { creationForm } from './creation';
import { managementTiles, managementViews } from './management-views';
import { storeTable } from './store-list';
import './stores.css';

/** The options screen: the list of stores, the configuration of each, and the settings for all of them. */
export const optionsScreen = html`
  <section id="admin-view-locali" class="stack">
    ${managementTiles}
    <header>
      <h2>📋 ${label('opt_elenco_unita_testo')}</h2>
      <p class="muted small">${label('opt_agg_mod_sedi')}</p>
    </header>
    ${listThenForm({ list: storeTable, form: creationForm })}
  </section>
  ${configurationView} ${managementViews}
`;
