import { html, nothing, render } from 'lit-html';
import { keyed } from 'lit-html/directives/keyed.js';
import { repeat } from 'lit-html/directives/repeat.js';
import { element } from '../ground/page';
import { type Category, type Dish, isSpecial } from '../ordering/menu';
import { showCustomConfirm } from '../shell/dialogs';
import { spoken } from '../shell/dictionary';
import { euro, hasPrice } from '../shell/prices';
import { dishAt, withDish, withoutDish } from './changes';
import { apriGestioneComponibileMenu } from './composition';
import { modificaDescrizioneProdottoMenu } from './description-dialog';
import { formulaBanner } from './formula-banner';
import { CONFIG_MENU } from './menu-record';
import { modificaPrezzoProdottoMenu } from './price-dialog';
import { apriGestioneRicettaMenu } from './recipe-dialog';
import { saveMenuConfigToDB } from './saving';
import { selection } from './selection';

const isDrink = ({ tipo_ayce }: Dish) => tipo_ayce === 'bibita';

/** Draws a category's dishes or, if none is chosen, a hint to choose a category. */
export function renderProdottiMenu(position: number | null) {
  const category = position === null ? undefined : CONFIG_MENU.value[position];
  render(
    category
      ? keyed(selection.choice, dishesOf(category, position!))
      : html`<p class="empty">${spoken('Seleziona una categoria a sinistra per vederne i piatti.', 'Choose a category to see its dishes.')}</p>`,
    element('menu-dishes')!,
  );
}

function dishesOf(category: Category, position: number) {
  const { prodotti, partita } = category;
  const rows = (isWanted: (dish: Dish) => boolean) =>
    prodotti.map((dish, place) => ({ dish, place })).filter(({ dish }) => isWanted(dish));
  const list = (found: ReturnType<typeof rows>) => html`
    <ul class="list menu-list">
      ${repeat(
        found,
        ({ dish }) => dish.id_catalogo,
        ({ dish, place }) => row(category, dish, position, place),
      )}
    </ul>
  `;
  const section = (heading: string, found: ReturnType<typeof rows>, none: string) => html`
    <h4>${heading} (${found.length})</h4>
    ${found.length ? list(found) : html`<p class="muted">${none}</p>`}
  `;
  const dishes = isSpecial(partita)
    ? html`
        ${section(
          spoken('🍽️ FOOD — Piatti della Formula', '🍽️ FOOD — Dishes of the set menu'),
          rows((dish) => !isDrink(dish)),
          spoken('Nessun piatto Food inserito.', 'No food yet.'),
        )}
        ${section(
          spoken(
            '🍹 BIBITE INCLUSE — Solo 1° Giro / Destinazione Bar',
            '🍹 DRINKS INCLUDED — First round only, from the bar',
          ),
          rows(isDrink),
          spoken(
            'Nessuna bibita inserita (clicca "🍽️ Food" su una bevanda per spostarla qui).',
            'No drink yet (press "🍽️ Food" on a drink to move it here).',
          ),
        )}
      `
    : list(rows(() => true));
  const none = html`
    <div class="empty">
      <p class="menu-plate">🍽️</p>
      <p><b>${spoken('Nessun piatto in questa categoria', 'No dish in this category')}</b></p>
      <p>
        ${spoken(
          'Usa il bottone "+ Importa" qui in alto per aggiungere i piatti o le bibite della formula.',
          'Use the button "+ Import" above to add dishes, or the drinks of a set menu.',
        )}
      </p>
    </div>
  `;
  return html`${isSpecial(partita) ? formulaBanner(category, position) : nothing} ${prodotti.length ? dishes : none}`;
}

function row(category: Category, dish: Dish, position: number, place: number) {
  const { nome, id_catalogo, componibile, descrizione_menu } = dish;
  const groups = componibile?.gruppi.length;
  const button = (sign: string, label: string, hint: string, press: () => unknown, isOn = false) => html`
    <button type="button" class="btn btn-quiet ${isOn ? 'menu-on' : ''}" title=${hint} @click=${press}>${sign} <span class=${sign ? 'menu-word' : ''}>${label}</span></button>
  `;
  return html`
    <li>
      <div class="menu-dish">
        <strong>${nome}</strong>
        <small class="muted">${spoken('Rif. Catalogo:', 'Catalogue:')} ${id_catalogo}</small>
        ${
          componibile?.attivo
            ? html`<span class="chip info">🧩 ${spoken('Componibile:', 'Choices:')} ${componibile.max_inclusi} incl. • ${groups} ${groups === 1 ? spoken('gruppo', 'group') : spoken('gruppi', 'groups')}</span>`
            : nothing
        }
        ${descrizione_menu ? html`<em class="small">💬 "${descrizione_menu}"</em>` : nothing}
      </div>
      <b class="menu-price">${priceOf(category, dish)}</b>
      <div class="menu-actions">
        ${
          isSpecial(category.partita)
            ? button(
                ...((isDrink(dish)
                  ? [
                      '🍹',
                      spoken('Bibita (Bar)', 'Drink (bar)'),
                      spoken('Clicca per spostare in Food', 'Press to move it to the food'),
                    ]
                  : [
                      '🍽️',
                      'Food',
                      spoken('Clicca per spostare in Bibite', 'Press to move it to the drinks'),
                    ]) as [string, string, string]),
                () => toggleTipoProdottoAyce(position, place),
              )
            : nothing
        }
        ${button(
          '🧩',
          spoken('Componibile', 'Choices'),
          spoken('Configura Ingredienti a Scelta / Componibile', 'What guests can choose in it'),
          () => apriGestioneComponibileMenu(position, place),
          componibile?.attivo,
        )}
        ${button('✏️', spoken('Prezzo', 'Price'), spoken('Modifica Prezzo', 'Change the price'), () => modificaPrezzoProdottoMenu(position, place))}
        ${button('💬', spoken('Info Menu', 'Menu text'), spoken('Descrizione per Menu Digitale', 'What guests read about it'), () => modificaDescrizioneProdottoMenu(position, place))}
        ${button('📋', spoken('Ricetta', 'Recipe'), spoken('Imposta Ingredienti Essenziali', 'What cannot be left out'), () => apriGestioneRicettaMenu(position, place))}
        ${button('', spoken('Rimuovi', 'Remove'), spoken('Rimuovi', 'Remove'), () => rimuoviProdottoMenu(position, place))}
      </div>
    </li>
  `;
}

function priceOf({ is_ayce, partita }: Category, dish: Dish) {
  if (is_ayce === true)
    return isSpecial(partita) && isDrink(dish)
      ? spoken('🍹 Inclusa 1° giro (Bar)', '🍹 Included, round 1 (bar)')
      : spoken('🍽️ Food Formula', '🍽️ Set menu food');
  return hasPrice(dish.prezzo) ? euro(dish.prezzo) : spoken('Nessun prezzo', 'No price');
}

/** Marks a formula's dish as a drink, or as food again. A seat includes food in each round, but only one drink. */
export async function toggleTipoProdottoAyce(category: number, position: number) {
  const pressed = dishAt(CONFIG_MENU.value, category, position);
  const dish = CONFIG_MENU.value[category]?.prodotti[position];
  if (!pressed || !dish) return;
  const tipo_ayce = isDrink(dish) ? 'food' : 'bibita';
  await saveMenuConfigToDB((menu) => withDish(menu, pressed, () => ({ tipo_ayce })));
}

export async function rimuoviProdottoMenu(category: number, position: number) {
  const pressed = dishAt(CONFIG_MENU.value, category, position);
  if (!pressed) return;
  const question = spoken(
    html`Rimuovere questo piatto dal menu di vendita? (Non verrà eliminato dal Catalogo Allergeni).`,
    html`Remove this dish from the menu? (It stays in the allergen catalogue.)`,
  );
  if (await showCustomConfirm(question, spoken('Conferma', 'Confirm')))
    await saveMenuConfigToDB((menu) => withoutDish(menu, pressed));
}
