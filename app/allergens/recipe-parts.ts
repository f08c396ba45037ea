import { sheetOf } from './catalogue';
import { isRawMaterial } from './recipe';
import type { AllergenSheet, Component } from './sheet-record';

/** An ingredient of a recipe, with its own ingredients (`parts`). */
export interface Part extends Component {
  parts: Component[];
}

/** Returns the ingredients of a sheet, and their ingredients, but no deeper levels. */
export const partsOf = ({ componenti_ricetta = [] }: AllergenSheet): Promise<Part[]> =>
  Promise.all(
    componenti_ricetta.map(async (component) => {
      const hasParts = component.id && !isRawMaterial(component);
      const sheet = hasParts ? await sheetOf(component.id).catch(console.warn) : undefined;
      return { ...component, parts: sheet?.componenti_ricetta ?? [] };
    }),
  );
