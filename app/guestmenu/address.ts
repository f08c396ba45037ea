// The table's QR code opens this page. The address contains the store, the dining room and the table.

const given = new URLSearchParams(location.search);

export const CURRENT_LOCALE = given.get('locale') ?? '';
export const SALA_QR = given.get('sala') ?? '';
export const TAVOLO_QR = given.get('tavolo') ?? '';

/** Whether the page was opened for a table. Otherwise guests can only read the menu. */
export const isModalitaTavoloQR = () => TAVOLO_QR.trim() !== '';

/** The result of an online payment, if the guest returns from one. */
export const paymentOutcome = given.get('pagamento');

/** Removes the payment result from the address, so that a reload does not announce it again. */
export function forgetPaymentOutcome() {
  const [store, room, table] = [CURRENT_LOCALE, SALA_QR, TAVOLO_QR].map(encodeURIComponent);
  history.replaceState(null, '', `${location.pathname}?locale=${store}&sala=${room}&tavolo=${table}`);
}
