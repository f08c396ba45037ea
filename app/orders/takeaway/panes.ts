/** Which parts of the takeaway board are open, and the filter of its archive. Each field is also a global variable. */
export const panes = {
  PROGRAMMATI_ASPORTO_APERTO: false,
  STORICO_ASPORTO_APERTO: false,
  FILTRO_STORICO_ASPORTO: 'tutti' as 'tutti' | 'ritiro' | 'consegna',
};
