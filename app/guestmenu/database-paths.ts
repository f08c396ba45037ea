export const configPlace = (store: string, name: string) => `anagrafica_locali/${store}/config/${name}`;
export const ordersPlace = (store: string) => `anagrafica_locali/${store}/comande_attive`;
