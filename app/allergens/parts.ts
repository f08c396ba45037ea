import { sheetOf } from './catalogue';
import { isRawMaterial } from './recipe';
import type { AllergenSheet, Component } from './sheet-record';

/** A part of a recipe, with the parts that it has itself. */
export interface Part extends Component {
  parts: Component[];
}

/** What a sheet is made of, and what that is made of; no deeper. */
export const partsOf = ({ componenti_ricetta = [] }: AllergenSheet): Promise<Part[]> =>
  Promise.all(
    componenti_ricetta.map(async (component) => {
      const hasParts = component.id && !isRawMaterial(component);
      const sheet = hasParts ? await sheetOf(component.id).catch(console.warn) : undefined;
      return { ...component, parts: sheet?.componenti_ricetta ?? [] };
    }),
  );
