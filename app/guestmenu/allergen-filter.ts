import { html } from 'lit-html';
import { type AllergenKey, DEFINIZIONE_ALLERGENI } from '../allergens/allergen-words';
import { element, field, write } from '../ground/page';
import { draw, drawWith, redraw } from './drawing';
import { page } from './state';

export function toggleAllergeniDrawer() {
  const isHidden = field('md-allergeni-drawer').classList.toggle('hidden');
  field('btn-toggle-allergeni').setAttribute('aria-expanded', String(!isHidden));
}

export function renderChipsAllergeni() {
  const excluded = page.ALLERGENI_ESCLUSI;
  draw(
    DEFINIZIONE_ALLERGENI.map(
      ({ key, label }) => html`
        <button class="chip" type="button" aria-pressed=${excluded.has(key)} @click=${() => toggleSingoloAllergene(key)}>
          ${excluded.has(key) ? '🚫 Escludi ' : ''}${label}
        </button>
      `,
    ),
    field('md-allergeni-chips'),
  );
  element('btn-toggle-allergeni')?.classList.toggle('active', excluded.size > 0);
  write('badge-num-allergeni', excluded.size ? `(${excluded.size} esclusi)` : '');
}
drawWith('chips', renderChipsAllergeni);

export function toggleSingoloAllergene(key: AllergenKey) {
  if (!page.ALLERGENI_ESCLUSI.delete(key)) page.ALLERGENI_ESCLUSI.add(key);
  redraw('chips', 'menu');
}

export function resetFiltroAllergeni() {
  page.ALLERGENI_ESCLUSI.clear();
  redraw('chips', 'menu');
}
