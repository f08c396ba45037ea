import type { ModuleMap, StoreType } from '../ground/state';

/** The kinds of papers that a store keeps. Each is a tab of its own. */
export type HubTab = 'sds' | 'pest' | 'sicurezza' | 'mezzo';

/** What a store keeps papers on. The first of them is open when somebody opens the documents. */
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
