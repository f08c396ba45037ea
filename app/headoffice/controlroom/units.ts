import type { Company } from './company';

/** What the control room counts. `rooms` are hotel rooms. */
export type UnitKind = 'stores' | 'rooms' | 'pools' | 'vans';

export interface Unit {
  name: string;
  isWorking: boolean;
}

/**
 * Returns all stores, hotel rooms, pools and vans, and whether each works today. A pool works if it is switched on, the
 * others if they have a record of today.
 */
export function unitsOf({ stores, today, equipment }: Omit<Company, 'recent'>): Record<UnitKind, Unit[]> {
  const storesWithRecords = new Set(today.map(({ locale }) => locale));
  const ofType = (belongs: (type: string | undefined) => boolean) =>
    stores
      .filter(({ type }) => belongs(type))
      .map(({ id }): Unit => ({ name: id, isWorking: storesWithRecords.has(id) }));
  const pools = [...equipment].flatMap(([store, machines]) =>
    Object.values(machines)
      .filter(({ type, deleted }) => type === 'spa' && !deleted)
      .map(({ name, active }): Unit => ({ name: `${store} (${name})`, isWorking: active })),
  );
  return {
    stores: ofType((type) => type !== 'rooms' && type !== 'mobile'),
    rooms: ofType((type) => type === 'rooms'),
    pools,
    vans: ofType((type) => type === 'mobile'),
  };
}
