import { html } from 'lit-html';
import { calendarDay } from '../shell/dates';
import { showAuditLogs } from './audit-log';
import { executeStoreCloning } from './cloning';
import { executeStorageCleanup } from './photo-cleanup';
import { executeCSVExport } from './register-export';
import { wipeLocaleData } from './reset';
import { runInjectionKit } from './starter-kits';
import { openTrashPanel } from './trash';

/** The tools that look at what a store has. */
export const viewTools = html`
  <div class="tech-views">
    <button type="button" class="btn btn-quiet" @click=${openTrashPanel}>Cestino Macchinari</button>
    <button type="button" class="btn btn-quiet" @click=${showAuditLogs}>Registro Audit Log</button>
  </div>
`;

export const exportCard = () => html`
  <section class="card stack">
    <h2>Estrazione Dati CSV (Dump Mensile)</h2>
    <p class="muted">Esporta i registri HACCP del target selezionato in formato CSV.</p>
    <div class="fields">
      <input id="export-month" type="month" aria-label="Mese" value=${calendarDay().slice(0, 7)} />
      <button type="button" class="btn" id="tech-export" @click=${executeCSVExport}>Esporta CSV</button>
    </div>
  </section>
`;

export const cloningCard = html`
  <section class="card stack">
    <h2>Clonazione Configurazione Store</h2>
    <p class="muted">Duplica macchinari e checklist dal target globale verso un nuovo locale.</p>
    <div class="fields">
      <input
        id="cloner-dest-name"
        type="text"
        autocomplete="off"
        autocapitalize="characters"
        aria-label="Nuovo store"
        placeholder="Nome o targa nuovo store (es. DINER 2)"
      />
      <button type="button" class="btn" @click=${executeStoreCloning}>Duplica Store</button>
    </div>
  </section>
`;

export const kitCard = html`
  <section class="card stack">
    <h2>Template Setup (Injection Kit)</h2>
    <p class="muted">Popola il locale target con attrezzature predefinite.</p>
    <div class="fields">
      <select id="inject-template" aria-label="Template">
        <option value="">-- Template --</option>
        <option value="bar">Bar / Caffetteria</option>
        <option value="ristorante">Ristorante Completo</option>
        <option value="pizzeria">Pizzeria con Forno</option>
      </select>
      <button type="button" class="btn" @click=${runInjectionKit}>Applica</button>
    </div>
  </section>
`;

export const photoCard = html`
  <section class="card stack">
    <h2>Manutenzione Storage</h2>
    <p class="muted">Rimuove i file fotografici con più di 13 mesi.</p>
    <button type="button" class="btn btn-danger" @click=${executeStorageCleanup}>Elimina Allegati &gt; 13 Mesi</button>
  </section>
`;

export const resetButton = html`
  <button type="button" class="btn btn-danger" @click=${wipeLocaleData}>
    Factory Reset — Azzera Dati Locale Target
  </button>
`;
