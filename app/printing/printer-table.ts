import type { Printer } from '../ordering/tickets';

/** What a printer can print for: the stations of the kitchen, and the till. */
export const DESTINATIONS: [id: string, sign: string, name: string][] = [
  ['cucina', '🍳', 'Cucina'],
  ['pizzeria', '🍕', 'Pizzeria'],
  ['bar', '🍹', 'Bar'],
  ['griglia', '🔥', 'Griglia'],
  ['dolci', '🍰', 'Dolci'],
  ['senza_glutine', '🌾', 'S.Glutine'],
  ['speciale_1', '⭐', 'Spec. 1'],
  ['speciale_2', '⭐', 'Spec. 2'],
  ['cassa', '🧾', 'Cassa (Preconto)'],
];

const isNamed = (name: string) => (printer: Printer) =>
  printer.name.trim().toLowerCase() === name.trim().toLowerCase();

/** Adds a printer, or replaces the edited one or the one with its name. Removes its stations from all others. */
export function withPrinter(printers: Printer[], printer: Printer, edited?: Printer): Printer[] {
  const former =
    (edited && printers.find((other) => other.ip === edited.ip && isNamed(edited.name)(other))) ??
    printers.find(isNamed(printer.name));
  const others = (former ? printers : [...printers, printer]).map((other) =>
    other === former ? printer : other,
  );
  return others
    .map((other) =>
      other === printer
        ? printer
        : {
            ...other,
            partite: other.partite.filter((station) => station && !printer.partite.includes(station)),
          },
    )
    .filter(({ partite }) => partite.length > 0);
}
