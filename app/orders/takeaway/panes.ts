/** Which parts of the takeaway tab are open, and its archive's filter. Each field is also a global variable. */
export const panes = {
  PROGRAMMATI_ASPORTO_APERTO: false,
  STORICO_ASPORTO_APERTO: false,
  FILTRO_STORICO_ASPORTO: 'tutti' as 'tutti' | 'ritiro' | 'consegna',
};
