export function apriOpzioniComande() {}
