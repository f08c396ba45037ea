/** What is open on the takeaway board, by its given names. It stays so until the page is loaded anew. */
export const panes = {
  PROGRAMMATI_ASPORTO_APERTO: false,
  STORICO_ASPORTO_APERTO: false,
  FILTRO_STORICO_ASPORTO: 'tutti' as 'tutti' | 'ritiro' | 'consegna',
};
