import { sheetOf } from './catalogue';
import { isRawMaterial } from './recipe';
import type { AllergenSheet, Component } from './sheet-record';

/** A part of a recipe, with its own parts. */
export interface Part extends Component {
  parts: Component[];
}

/** Returns a sheet's parts with their parts, but no deeper. */
export const partsOf = ({ componenti_ricetta = [] }: AllergenSheet): Promise<Part[]> =>
  Promise.all(
    componenti_ricetta.map(async (component) => {
      const hasParts = component.id && !isRawMaterial(component);
      const sheet = hasParts ? await sheetOf(component.id).catch(console.warn) : undefined;
      return { ...component, parts: sheet?.componenti_ricetta ?? [] };
    }),
  );
