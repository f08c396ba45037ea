import { html, nothing, render } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { sheets } from '../allergens/catalogue';
import { element, isDisplayed, show, write } from '../ground/page';
import { may } from '../ground/rights';
import { type Category, isOffered } from '../ordering/menu';
import { showCustomAlert, showCustomConfirm } from '../shell/dialogs';
import { spoken, spokenLabel } from '../shell/dictionary';
import { euro } from '../shell/prices';
import { closeSheet, openSheet, type Sheet } from '../shell/sheets';
import { apriModificaCategoria } from './category-dialog';
import { categoryForm, foldForm } from './category-form';
import { categoryAt, type PressedCategory, placeOf, withoutCategory } from './changes';
import { renderProdottiMenu } from './dish-column';
import { apriGestioneExtraCategoria } from './extras';
import { apriImportazioneProdotto } from './import';
import { CONFIG_MENU, isMenuRead } from './menu-record';
import { saveMenuConfigToDB } from './saving';
import { selection } from './selection';
import { stationName } from './stations';
import './menu.css';

const EDITOR = 'modal-config-menu';

/** The editor for a store's menu: its categories, and the dishes of the chosen one. Each change is saved on its own. */
export const menuEditor: Sheet = {
  id: EDITOR,
  heading: html`🍔 ${spokenLabel('Configura Menu e Prezzi', 'Menu and prices')}`,
  content: html`
    <div id="menu-columns" class="menu-columns">
      <section class="stack" aria-labelledby="menu-categories-heading">
        <p class="muted small menu-purpose">
          ${spokenLabel(
            'Crea le categorie e importa i piatti dal Catalogo Globale Allergeni.',
            'Create the categories, and import their dishes from the allergen catalogue.',
          )}
        </p>
        <h3 id="menu-categories-heading">${spokenLabel('Reparti (Categorie)', 'Categories')}</h3>
        ${categoryForm}
        <div id="menu-categories"></div>
      </section>
      <section class="stack" aria-labelledby="menu-chosen">
        <header class="toolbar">
          <button type="button" class="btn btn-quiet btn-icon menu-back" title="Reparti" data-english-title="Categories" @click=${backToCategories}>🔙</button>
          <h3 id="menu-chosen" class="push"></h3>
          <button id="menu-import" type="button" class="btn" @click=${apriImportazioneProdotto}>
            + ${spokenLabel('Importa', 'Import')}
          </button>
        </header>
        <div id="menu-dishes" class="stack"></div>
      </section>
    </div>
    <div class="toolbar">
      <button type="button" class="btn btn-quiet" @click=${() => closeSheet(EDITOR)}>
        ${spokenLabel('Chiudi', 'Close')}
      </button>
    </div>
  `,
};

export async function openConfiguraProdotti() {
  if (!may('setUpStore'))
    return showCustomAlert(
      spoken(
        html`Non hai i permessi per configurare il menu.`,
        html`You are not allowed to set up the menu.`,
      ),
      spoken('Accesso Negato', 'Access Denied'),
      '⛔',
    );
  choose(undefined);
  foldForm();
  openSheet(EDITOR);
  // Load the catalogue before the user imports a dish.
  sheets.follow().catch(console.warn);
}

/** Redraws the editor after a change, here or on another device. */
export const refreshEditor = () => isDisplayed(EDITOR) && drawEditor();

function choose(category: PressedCategory | undefined) {
  selection.choose(category);
  drawEditor();
}

function drawEditor() {
  selection.follow();
  renderCategorieMenu();
  const position = selection.position;
  const chosen = position === null ? undefined : CONFIG_MENU.value[position];
  element('menu-columns')!.toggleAttribute('data-chosen', Boolean(chosen));
  write('menu-chosen', chosen?.nome ?? spoken('Seleziona una categoria...', 'Choose a category...'));
  show('menu-import', Boolean(chosen));
  renderProdottiMenu(position);
}

/** Returns from the dishes to the categories: a narrow screen shows only one of these columns. */
function backToCategories() {
  const card = element('menu-categories')!.querySelector('[aria-current]');
  choose(undefined);
  card?.scrollIntoView({ block: 'center' });
}

export function renderCategorieMenu() {
  const menu = CONFIG_MENU.value;
  const none = isMenuRead.value
    ? spoken('Nessuna categoria creata.', 'No categories yet.')
    : spoken('Caricamento...', 'Loading...');
  render(
    menu.length
      ? html`
          <ul class="menu-cards">
            ${repeat(
              menu,
              // Several categories can have the same name, so number them.
              ({ nome }, position) =>
                `${menu.slice(0, position).filter((other) => other.nome === nome).length} ${nome}`,
              card,
            )}
          </ul>
        `
      : html`<p class="empty">${none}</p>`,
    element('menu-categories')!,
  );
}

const card = (category: Category, position: number) => {
  const { nome, partita, prodotti, extra = [], is_ayce, prezzo_formula = 0 } = category;
  return html`
    <li class="menu-card" aria-current=${selection.position === position ? 'true' : nothing}>
      <button type="button" class="menu-card-open" @click=${() => selezionaCategoria(position)}>
        ${nome} ${extra.length ? html`<span class="badge" title="Extra">${extra.length}</span>` : nothing}
      </button>
      <p class="menu-marks">
        <span>🍽️ ${prodotti.length} ${prodotti.length === 1 ? spoken('piatto', 'dish') : spoken('piatti', 'dishes')}</span>
        <span>KDS: ${stationName(partita)}</span>
        ${is_ayce === true ? html`<span>♾️ AYCE ${euro(prezzo_formula)}</span>` : nothing}
        <span>${isOffered(category.abilitato_asporto) ? spoken('🛍️ Asporto OK', '🛍️ Takeaway') : spoken('🚫 Solo Sala', '🚫 Tables only')}</span>
        <span>${isOffered(category.abilitato_self_order) ? spoken('📱 Ordine QR OK', '📱 QR orders') : spoken('👁️ Solo Visione QR', '👁️ QR view only')}</span>
      </p>
      <div class="menu-actions">
        <button type="button" class="btn btn-quiet" title=${spoken('Gestisci Extra a Pagamento', 'Paid extras')} @click=${() => apriGestioneExtraCategoria(position)}>➕ Extra</button>
        <button type="button" class="btn btn-quiet" title=${spoken('Modifica Categoria', 'Edit category')} @click=${() => apriModificaCategoria(position)}>✏️ ${spoken('Modifica', 'Edit')}</button>
        <button type="button" class="btn btn-quiet" title=${spoken('Elimina', 'Delete')} aria-label="${spoken('Elimina', 'Delete')}: ${nome}" @click=${() => eliminaCategoriaMenu(position)}>🗑️</button>
      </div>
    </li>
  `;
};

export function selezionaCategoria(position: number) {
  choose(categoryAt(CONFIG_MENU.value, position));
  element('menu-dishes')!.parentElement!.scrollTop = 0;
}

export async function eliminaCategoriaMenu(position: number) {
  const pressed = categoryAt(CONFIG_MENU.value, position);
  if (!pressed) return;
  const question = spoken(
    html`Sei sicuro di voler eliminare questa intera categoria e tutti i piatti al suo interno?`,
    html`Do you really want to delete this whole category, with all its dishes?`,
  );
  if (!(await showCustomConfirm(question, spoken('Conferma Eliminazione', 'Confirm Deletion'), '🗑️'))) return;
  selection.withoutCategory(placeOf(CONFIG_MENU.value, pressed));
  await saveMenuConfigToDB((menu) => withoutCategory(menu, pressed));
}
