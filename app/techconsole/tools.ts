import { html } from 'lit-html';
import { calendarDay } from '../shell/dates';
import { spoken } from '../shell/dictionary';
import { showAuditLogs } from './audit-log';
import { executeStoreCloning } from './cloning';
import { executeStorageCleanup } from './photo-cleanup';
import { executeCSVExport } from './register-export';
import { wipeLocaleData } from './reset';
import { runInjectionKit } from './starter-kits';
import { openTrashPanel } from './trash';

/** The buttons that open the equipment trash and the audit log. */
export const viewTools = () => html`
  <div class="tech-views">
    <button type="button" class="btn btn-quiet" @click=${openTrashPanel}>
      ${spoken('Cestino Macchinari', 'Equipment Trash')}
    </button>
    <button type="button" class="btn btn-quiet" @click=${showAuditLogs}>
      ${spoken('Registro Audit Log', 'Audit Log')}
    </button>
  </div>
`;

export const exportCard = () => {
  const month = calendarDay().slice(0, 7);
  return html`
  <section class="card stack">
    <h2>${spoken('Estrazione Dati CSV (Dump Mensile)', 'Data as CSV (One Month)')}</h2>
    <p class="muted">
      ${spoken(
        'Esporta i registri HACCP del target selezionato in formato CSV.',
        'Saves the HACCP records of the target as a CSV file.',
      )}
    </p>
    <div class="fields">
      <input
        id="export-month"
        type="month"
        aria-label=${spoken('Mese', 'Month')}
        placeholder=${month}
        value=${month}
      />
      <button type="button" class="btn" id="tech-export" @click=${executeCSVExport}>
        ${spoken('Esporta CSV', 'Export CSV')}
      </button>
    </div>
  </section>
`;
};

export const cloningCard = () => html`
  <section class="card stack">
    <h2>${spoken('Clonazione Configurazione Store', "Copy of a Store's Configuration")}</h2>
    <p class="muted">
      ${spoken(
        'Duplica macchinari e checklist dal target globale verso un nuovo locale.',
        'Copies equipment and checklists of the target into a new store.',
      )}
    </p>
    <div class="fields">
      <input
        id="cloner-dest-name"
        type="text"
        autocomplete="off"
        autocapitalize="characters"
        aria-label=${spoken('Nuovo store', 'New store')}
        placeholder=${spoken('Nome o targa nuovo store (es. DINER 2)', 'Name or plate (e.g. DINER 2)')}
      />
      <button type="button" class="btn" @click=${executeStoreCloning}>
        ${spoken('Duplica Store', 'Copy Store')}
      </button>
    </div>
  </section>
`;

export const kitCard = () => html`
  <section class="card stack">
    <h2>Template Setup (Injection Kit)</h2>
    <p class="muted">
      ${spoken(
        'Popola il locale target con attrezzature predefinite.',
        'Gives the target store its first equipment.',
      )}
    </p>
    <div class="fields">
      <select id="inject-template" aria-label="Template">
        <option value="">-- Template --</option>
        <option value="bar">${spoken('Bar / Caffetteria', 'Bar / Café')}</option>
        <option value="ristorante">${spoken('Ristorante Completo', 'Full Restaurant')}</option>
        <option value="pizzeria">${spoken('Pizzeria con Forno', 'Pizzeria with Oven')}</option>
      </select>
      <button type="button" class="btn" @click=${runInjectionKit}>${spoken('Applica', 'Apply')}</button>
    </div>
  </section>
`;

export const photoCard = () => html`
  <section class="card stack">
    <h2>${spoken('Manutenzione Storage', 'Storage')}</h2>
    <p class="muted">
      ${spoken(
        'Rimuove i file fotografici con più di 13 mesi.',
        'Deletes photos that are older than 13 months.',
      )}
    </p>
    <button type="button" class="btn btn-danger" @click=${executeStorageCleanup}>
      ${spoken('Elimina Allegati > 13 Mesi', 'Delete Attachments > 13 Months')}
    </button>
  </section>
`;

export const resetButton = () => html`
  <button type="button" class="btn btn-danger" @click=${wipeLocaleData}>
    Factory Reset — ${spoken('Azzera Dati Locale Target', 'Delete the Records of the Target Store')}
  </button>
`;
