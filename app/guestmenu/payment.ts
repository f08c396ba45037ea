import { getApp } from 'firebase/app';
import { CURRENT_LOCALE, SALA_QR, TAVOLO_QR } from './address';
import type { Paying } from './checkout-record';
import { settings } from './connection';
import { page } from './state';

/** Minimum online payment, in euros. */
export const MIN_ONLINE_PAYMENT = 0.5;

/**
 * Base address for the guest's return after paying: the public one of the guests' menu or, if none is set, that of this
 * page.
 */
const returnBase = () =>
  settings.Zelu_MENU_DOMAIN || location.origin + location.pathname.replace(/[^/]*$/, '');

/**
 * Opens the payment provider's page, or returns `false` if the amount is below the minimum. Rejects if the payment
 * service cannot be reached.
 */
export async function payOnline(paying: Omit<Paying, 'options'>, what: string): Promise<boolean> {
  const { noteCheckout } = await import('./checkout-record');
  const { importo, pagamento } = await noteCheckout(
    settings,
    CURRENT_LOCALE,
    { ...paying, options: page.MD_PREFS },
    MIN_ONLINE_PAYMENT,
  );
  if (importo < MIN_ONLINE_PAYMENT) return false;
  const { getFunctions, httpsCallable } = await import('firebase/functions');
  const functions = getFunctions(getApp(), settings.own ? `${location.origin}/functions` : settings.region);
  const { data } = await httpsCallable<object, { url?: unknown } | null>(
    functions,
    'createStripeCheckoutSession',
  )({
    localeId: CURRENT_LOCALE,
    comandaId: paying.order,
    importo,
    pagamento,
    descrizione: `${what} Tavolo ${TAVOLO_QR} - ${SALA_QR}`,
    baseUrl: returnBase(),
    sala: SALA_QR,
    tavolo: TAVOLO_QR,
  });
  if (!/^https?:\/\//i.test(String(data?.url))) throw new Error('There is no address to pay at.');
  location.assign(String(data!.url));
  return true;
}
