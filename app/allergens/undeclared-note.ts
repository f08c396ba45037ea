import { html, nothing } from 'lit-html';
import { spoken } from '../shell/dictionary';
import { sheetsById } from './catalogue';
import { entryOf } from './declaration-boxes';
import { undeclared } from './recipe';
import type { AllergenSheet } from './sheet-record';

/** Warns of allergens that a sheet keeps quiet about, wherever somebody might trust it. */
export function undeclaredNote(sheet: AllergenSheet, sheets = sheetsById()) {
  const missing = undeclared(sheet, sheets);
  if (!missing.length) return nothing;
  return html`
    <p class="notice bad small">
      ⚠️ ${spoken('Non dichiarati, ma presenti negli ingredienti:', 'Not declared, but in its ingredients:')}
      <strong>${missing.map(entryOf).join(', ')}</strong>
    </p>
  `;
}
