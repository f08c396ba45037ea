import type { Company } from './company';

/** What the company consists of. */
export type UnitKind = 'stores' | 'rooms' | 'pools' | 'vans';

export interface Unit {
  name: string;
  isWorking: boolean;
}

/**
 * Which units work today. A store does as soon as anything was recorded in it, by whomever; a pool as long as it is
 * switched on.
 */
export function unitsOf({ stores, today, equipment }: Omit<Company, 'recent'>): Record<UnitKind, Unit[]> {
  const heardOf = new Set(today.map(({ locale }) => locale));
  const ofType = (belongs: (type: string | undefined) => boolean) =>
    stores
      .filter(({ type }) => belongs(type))
      .map(({ id }): Unit => ({ name: id, isWorking: heardOf.has(id) }));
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
