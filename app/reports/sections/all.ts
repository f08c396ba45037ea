import type { Section } from '../section';
import { housekeeping, workflow } from './checklists';
import { gasInventory, gasMovements } from './gas';
import { buffet, deliveries, waste } from './goods';
import { cleaning, legionella, swabs, usedOil } from './hygiene';
import { linen } from './linen';
import { pools, temperatures, thermalCycles } from './readings';
import { tickets } from './tickets';

/** All sections of a report, in printing order and in the current languages. */
export const allSections = (): Section[] => [
  pools(),
  temperatures(),
  thermalCycles(),
  housekeeping(),
  workflow(),
  buffet(),
  deliveries(),
  linen(),
  legionella(),
  gasInventory(),
  gasMovements(),
  usedOil(),
  waste(),
  cleaning(),
  swabs(),
  tickets(),
];
