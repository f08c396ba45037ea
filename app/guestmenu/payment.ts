import { getApp } from 'firebase/app';
import { CURRENT_LOCALE, SALA_QR, TAVOLO_QR } from './address';
import type { Paying } from './checkout-record';
import { settings } from './connection';
import { page } from './state';

/** Less than that is not paid online. */
export const LEAST_ONLINE = 0.5;

/** Where the guest comes back to after paying: the public place of the guests' page, else this one. */
const returnBase = () =>
  settings.Zelu_MENU_DOMAIN || location.origin + location.pathname.replace(/[^/]*$/, '');

/**
 * Leads the guest to the payment provider, unless there is nothing to pay. A service of its own makes the address, marks what was
 * paid, and brings the guest back here. Fails where it cannot be reached.
 */
export async function payOnline(paying: Omit<Paying, 'options'>, what: string): Promise<boolean> {
  const { noteCheckout } = await import('./checkout-record');
  const { importo, pagamento } = await noteCheckout(
    settings,
    CURRENT_LOCALE,
    { ...paying, options: page.MD_PREFS },
    LEAST_ONLINE,
  );
  if (importo < LEAST_ONLINE) return false;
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
