import type { ModuleMap, StoreType } from '../ground/state';

/** The tabs of a store's documents. */
export type HubTab = 'sds' | 'pest' | 'sicurezza' | 'mezzo';

/** Returns the tabs that a store has. When the user opens its documents, the first tab is open. */
export function tabsOf(type: StoreType = 'fisso', modules: ModuleMap = {}): HubTab[] {
  if (type === 'mobile') return ['mezzo'];
  const isKept = {
    sds: modules.sds !== false,
    pest: modules.pest_control !== false,
    sicurezza: modules.sicurezza === true,
  };
  return (['sds', 'pest', 'sicurezza'] as const).filter((tab) => isKept[tab]);
}

/** Whether a tab can be exported as a PDF file. */
export const isPrinted = (tab: string) => tab !== 'mezzo' && tab !== 'sicurezza';
