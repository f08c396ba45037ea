import { refill } from '../ground/page';
import { state } from '../ground/state';
import { spoken, text } from '../shell/dictionary';
import { renderChecklistAdmin } from './checks-card';
import { phasesOf } from './phases';
import { renderProductConfig } from './product-checks-card';
import { CONFIG_FASI, type PhaseKey } from './schedule-record';

const LABELS: Record<PhaseKey, () => string> = {
  APERTURA: () => `☀️ ${text('js_opt_apertura')}`,
  TURNO: () => `🔄 ${text('js_opt_cambio_turno')}`,
  CHIUSURA: () => `🌙 ${text('js_opt_chiusura')}`,
  HK_FERMATA: () => spoken('🛏️ Housekeeping: Fermata (Rassetto)', '🛏️ Housekeeping: Stay (Tidying)'),
  HK_PARTENZA: () =>
    spoken('🧳 Housekeeping: Partenza (Cambio Totale)', '🧳 Housekeeping: Departure (Full Change)'),
  INIZIO_CORSA: () => `🏁 ${text('js_opt_ini_corsa')}`,
  SOSTA: () => `⏸️ ${text('js_opt_sosta')}`,
  DESTINAZIONE: () => `📍 ${text('js_opt_dest_rip')}`,
  FINE_CORSA: () => `🛑 ${text('js_opt_fine_corsa')}`,
};

/** Fills the phase dropdowns of the configuration cards. */
export function updatePhaseDropdowns(isDaily = CONFIG_FASI.value.daily_mode === true) {
  const type = state.CURRENT_LOCALE_TYPE;
  const phases = phasesOf(type, isDaily);
  const options = phases.map((phase) => [phase, LABELS[phase]()] as const);
  if (type === 'rooms')
    options[0] = ['APERTURA', spoken('✅ FASE UNICA (Camera Libera)', '✅ SINGLE PHASE (Vacant)')];
  else if (phases.length === 1) options[0] = ['APERTURA', `✅ ${text('js_fase_unica')}`];
  refill('loc-check-phase', options);
  refill('prod-cfg-phase', options);
  renderChecklistAdmin();
  renderProductConfig();
}
