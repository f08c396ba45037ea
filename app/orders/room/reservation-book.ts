export function apriLibroPrenotazioni() {}
