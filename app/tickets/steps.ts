import { may, type Right } from '../ground/rights';
import { state } from '../ground/state';
import { spoken } from '../shell/dictionary';
import { changeTicket, TICKET_STATES, type Ticket, type TicketState } from './ticket-record';

const { open, inCharge, assigned, repaired, verified } = TICKET_STATES;

/** The steps of a ticket: in which states they are possible, and the right that they need. */
const STEPS = {
  takeCharge: { from: [open], by: 'takeChargeOfTicket' },
  report: { from: [assigned], by: 'reportOnTicket' },
  verify: { from: [repaired], by: 'verifyTicket' },
  close: { from: [inCharge, assigned, repaired, verified], by: 'closeTicket' },
} satisfies Record<string, { from: TicketState[]; by: Right }>;

export type Step = keyof typeof STEPS;

export const mayTake = (step: Step, role = state.CURRENT_ROLE) => may(STEPS[step].by, role);

/**
 * Thrown by `checkStep` if the user cannot change a fault ticket in this way, for example because a colleague has
 * closed it.
 */
export class Refused extends Error {}

/**
 * Throws if the user's role or the ticket's current state (`now`) does not allow the step, or if the ticket is gone.
 */
export function checkStep(step: Step, now?: TicketState, role = state.CURRENT_ROLE) {
  if (!mayTake(step, role))
    throw new Refused(spoken('il tuo ruolo non lo consente.', 'your role does not allow it.'));
  if (!now) throw new Refused(spoken('il ticket non esiste più.', 'the ticket is no longer there.'));
  if (!(STEPS[step].from as readonly TicketState[]).includes(now))
    throw new Refused(
      spoken(
        `nel frattempo il ticket è cambiato, ora è "${now}".`,
        `the ticket has changed in the meantime, it is now "${now}".`,
      ),
    );
}

/**
 * Saves the next stage of a repair ticket, such as its closing. Fails if the user's role or the ticket's state on the
 * server does not allow it.
 */
export const takeStep = (step: Step, ticket: string, change: Partial<Ticket>) =>
  changeTicket(ticket, (now) => checkStep(step, now?.stato_ticket), change);
