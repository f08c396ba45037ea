/*
 * Checks that the access rules never refuse what a role's rights promise. A table lists sample
 * attempts for each right, and a test per right replays them for the roles to which `may` grants
 * it. Each attempt becomes a read, a query or a write, which a guard built from the real rules
 * file judges with the role's record as its only lookup result. Refused attempts are collected as
 * text, and a test passes if there are none.
 */
import { readFileSync } from 'node:fs';
import { expect, it } from 'vitest';
import { may, type Right } from '../../app/ground/rights';
import type { Role } from '../../app/ground/state';
import type { Fields, StoredDocument, Value } from '../documents/model';
import { documentGuard } from './guard';

// If a screen offers what the access rules refuse, the user's work can be lost. The rules may allow more than the
// screens offer.

type Attempt = [
  /** `ask all` is a query of all stores at once, which has its own rules. */
  action: 'read' | 'ask all' | 'create' | 'update' | 'delete',
  path: string,
  before?: Fields,
  change?: Fields,
];

/**
 * Stored fields carry their type, so `text('old')` gives `{ stringValue: 'old' }`.
 */
const text = (stringValue: string): Value => ({ stringValue });
/**
 * Gives three attempts per path, so two paths yield six. Reading is not among them: a right that
 * includes it must list `read` itself. The attempts carry no fields and use the defaults in
 * `isAllowed`.
 */
const all = (...paths: string[]): Attempt[] =>
  paths.flatMap((path): Attempt[] => [
    ['create', path],
    ['update', path],
    ['delete', path],
  ]);
/** Moves a fault ticket to its next state, signed by the user. */
const step =
  (from: string, to: string, signature: string, before: Fields = {}) =>
  (email: string): Attempt[] => [
    [
      'update',
      'ticket_nc/1',
      { stato_ticket: text(from), manutentore_assegnato: text(email), ...before },
      { stato_ticket: text(to), [signature]: text(email) },
    ],
  ];

const store = 'anagrafica_locali/Bar';

/** Lists for each right what the users who have it must be able to read and write. */
const USES: Record<Right, Attempt[] | ((email: string) => Attempt[])> = {
  record: [
    ['create', 'registri_haccp/1'],
    ['create', `${store}/registrazioni/1`],
    ['update', `${store}/checklist/1`],
  ],
  setUpStore: [
    ...all(
      ...['comande_menu', 'comande_sale', 'comande_prefs', 'turni'].map((part) => `${store}/config/${part}`),
    ),
    ...all(`${store}/macchinari/1`, `${store}/etichette_attive/1`),
    ['create', `${store}/allergeni_attivi/1`],
    ['update', store],
  ],
  deleteReservations: [['delete', `${store}/prenotazioni_tavoli/1`]],
  unlinkSheets: [['delete', `${store}/allergeni_attivi/1`]],
  cancelGas: [
    ['update', `${store}/gas_sostituzioni/1`],
    ['create', 'registri_haccp/1'],
  ],
  managePapers: [
    ...all(
      ...['gas_manutenzioni', 'sicurezza_presidi', 'sicurezza_dpi', 'sicurezza_docs'].map(
        (one) => `${store}/${one}/1`,
      ),
    ),
    ...all(
      ...['pest_control', 'pest_control_interventi', 'sds_catalogo', 'sds_scelti'].map(
        (one) => `${store}/${one}/1`,
      ),
    ),
  ],
  deleteVehiclePapers: [['delete', `${store}/documenti_mezzo/1`]],
  useMasterPin: [['read', 'accesso_master/pin']],
  serveRooms: [['update', store]],

  chooseWorkspace: [['read', store]],
  seeGroup: [
    ['read', 'registri_haccp/1'],
    ...['config', 'macchinari', 'checklist', 'gas_config', 'olio_config'].map(
      (part): Attempt => ['ask all', part],
    ),
  ],
  workWithoutStore: [['read', 'ticket_nc/1']],
  justifyMissed: [['update', 'registri_haccp/1']],
  manageStores: all(store),
  manageStaff: [['read', 'ruoli_utenti/x@example.com'], ...all('ruoli_utenti/x@example.com')],
  manageSuppliersAndProducts: all('global_suppliers/1', 'global_products/1'),
  manageCatalogues: all(
    ...['allergeni_catalogo', 'catalogo_etichette_master', 'sicurezza_globale_docs'].map((one) => `${one}/1`),
    'configurazione/legionella_globale',
  ),
  archiveMonths: all('configurazione/1'),
  setUpCompany: all('configurazione/azienda', 'system_control/company_settings'),
  talkToStores: [
    ['read', 'ruoli_utenti/x@example.com'],
    ['read', `${store}/chat_messages/1`],
    ['ask all', 'chat_messages'],
  ],

  takeChargeOfTicket: step('APERTO 🔴', 'ASSEGNATO 🟠', 'operatore_presa_carico'),
  reportOnTicket: step('ASSEGNATO 🟠', 'INTERVENTO ESEGUITO 🔵', 'firma_manutentore'),
  verifyTicket: step('INTERVENTO ESEGUITO 🔵', 'VERIFICATO LOCALE 🟣', 'operatore_conferma'),
  closeTicket: step('VERIFICATO LOCALE 🟣', 'CHIUSO 🟢', 'operatore_chiusura'),
};

/** The roles are keys of an object, so that the compiler reports missing ones. */
const ROLES = Object.keys({
  lettore: true,
  utente: true,
  manutentore: true,
  receptionist: true,
  admin: true,
  superadmin: true,
  tech: true,
} satisfies Record<Role, true>) as Role[];

/**
 * The path is relative to the working directory, so the tests must run from the directory that
 * holds the rules file.
 */
const guard = documentGuard(readFileSync('firestore.rules', 'utf8'));
const stored = (path: string, fields: Fields): StoredDocument => ({
  path,
  fields,
  createTime: 1,
  updateTime: 1,
});

// A right that no role has passes without any attempt being checked.
it.each(Object.keys(USES) as Right[])('the access rules allow everything the right %s includes', (right) => {
  const uses = USES[right];
  const refused = ROLES.filter((role) => may(right, role)).flatMap((role) => {
    const email = `${role}@example.com`;
    const caller = { uid: role, email, claims: { email }, hasRole: true };
    // Apart from the user's own role record, no other document exists for the rules. An attempt
    // that needs a further document to exist is therefore refused.
    const lookup = (path: string) =>
      path === `ruoli_utenti/${email}` ? stored(path, { role: text(role) }) : undefined;
    // Attempts without fields change `x` from `old` to `new`. Ticket steps bring their own fields,
    // because their state and signature matter.
    const isAllowed = ([action, path, before = { x: text('old') }, change = { x: text('new') }]: Attempt) => {
      if (action === 'read') return guard.read(caller, path, stored(path, before), lookup).allowed;
      if (action === 'ask all') {
        // The query has no conditions, so it promises nothing about the fields of its results.
        const query = { path: '', group: path, equal: new Map(), contains: new Map() };
        return guard.query(caller, query, lookup).allowed;
      }
      // Spreading `false` adds nothing, so a creation has no `before` and a deletion no `after`.
      // The change is laid over the old fields: a ticket going from `APERTO 🔴` to `ASSEGNATO 🟠`
      // keeps `manutentore_assegnato` and gains `operatore_presa_carico`.
      const written = {
        path,
        ...(action !== 'create' && { before: stored(path, before) }),
        ...(action !== 'delete' && { after: stored(path, { ...before, ...change }) }),
      };
      return guard.write(caller, written, lookup).allowed;
    };
    // Ticket attempts are functions because their fields must hold the email of the role being
    // checked.
    const attempts = typeof uses === 'function' ? uses(email) : uses;
    return attempts
      .filter((attempt) => !isAllowed(attempt))
      .map(([action, path]) => `${role}: ${action} ${path}`);
  });
  // Comparing with an empty list makes a failure name every refused role, action and path of this
  // right.
  expect(refused).toEqual([]);
});
