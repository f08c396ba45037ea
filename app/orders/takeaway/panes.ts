/** Open parts of the takeaway board, by the names of their global variables, until the page reloads. */
export const panes = {
  PROGRAMMATI_ASPORTO_APERTO: false,
  STORICO_ASPORTO_APERTO: false,
  FILTRO_STORICO_ASPORTO: 'tutti' as 'tutti' | 'ritiro' | 'consegna',
};
