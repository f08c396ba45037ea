/*
 * Checks `firestore.rules` by asking the guard built from it about single reads, writes and
 * queries, and comparing the verdicts with tables. `judge` turns a caller, an action and the
 * fields before and after into a call of the guard, while `lookup` gives the rules the other
 * documents they ask for from one fixed `database` in memory. Nothing is written there, so no test
 * depends on another. Some tests also add up the reads and expressions of several verdicts, since
 * writes sent in one commit share these limits.
 */
import { readFileSync } from 'node:fs';
import { describe, expect, it } from 'vitest';
import type { Caller } from '../caller';
import type { Fields, StoredDocument, Value, Verdict } from '../documents/model';
import { documentGuard } from './guard';

/**
 * The path is relative, so the tests must start in the folder that holds `firestore.rules`. One
 * guard serves all tests, as caller, document and lookup are passed anew with each call.
 */
const guard = documentGuard(readFileSync('firestore.rules', 'utf8'));

const text = (value: string): Value => ({ stringValue: value });
const list = (...values: (string | Value)[]): Value => ({
  arrayValue: { values: values.map((value) => (typeof value === 'string' ? text(value) : value)) },
});
const map = (fields: Fields): Value => ({ mapValue: { fields } });

const stored = (path: string, fields: Fields): StoredDocument => ({
  path,
  fields,
  createTime: 1,
  updateTime: 1,
});

/**
 * By default the claims hold just the e-mail, so the role has to come from the record in
 * `ruoli_utenti` under that e-mail; a test passes `{ role: 'admin' }` to put one into the token as
 * well. `hasRole` is true even for `revoked`, who has no record, so this flag does not explain why
 * that account is refused below.
 */
const account = (name: string, claims = {}): Caller => {
  const email = `${name}@example.com`;
  return { uid: `uid-${name}`, email, claims: { email, ...claims }, hasRole: true };
};

const ROLES = ['lettore', 'utente', 'manutentore', 'receptionist', 'admin', 'superadmin', 'tech'];

/** `revoked` has an account, but no role record. */
const callers = new Map<string, Caller | null>([
  ['visitor', null],
  ...['revoked', ...ROLES].map((name) => [name, account(name)] as const),
]);

const store = 'anagrafica_locali/Bar Centrale';

const printer = (ip: string) => map({ ip: text(ip) });

/**
 * The documents that the rules can look up. The stores differ in their settings: Con cameriere has
 * `richiedi_apertura_tavolo` set, Vecchio lacks `self_order_attivo` and lists its printers under
 * `printers`, Spento has `comande_spento` set, and Grande has 21 printers, one more than the rules
 * reach without a position. The first printer of Bar Centrale has no address, so the rules must
 * get past such an entry to find 10.0.0.7.
 */
const database = new Map<string, Fields>([
  ...ROLES.map((role): [string, Fields] => [`ruoli_utenti/${role}@example.com`, { role: text(role) }]),
  ['ruoli_utenti/norole@example.com', {}],
  ['chat_private/a_b', { participants: list('utente@example.com', 'lettore@example.com') }],
  [`${store}/config/stampanti`, { lista: list(map({ name: text('Da installare') }), printer('10.0.0.7')) }],
  ...[store, 'anagrafica_locali/Con cameriere', 'anagrafica_locali/Vecchio', 'anagrafica_locali/Spento'].map(
    (place): [string, Fields] => [`${place}/comande_attive/open`, {}],
  ),
  ...['Bar Centrale', 'Grande'].map((name): [string, Fields] => [
    `anagrafica_locali/${name}/config/comande_prefs`,
    { self_order_attivo: { booleanValue: true }, costo_coperto: { integerValue: '2' } },
  ]),
  ['anagrafica_locali/Vecchio/config/comande_prefs', { costo_coperto: { integerValue: '2' } }],
  [
    'anagrafica_locali/Con cameriere/config/comande_prefs',
    { self_order_attivo: { booleanValue: true }, richiedi_apertura_tavolo: { booleanValue: true } },
  ],
  [
    'anagrafica_locali/Spento/config/comande_prefs',
    { self_order_attivo: { booleanValue: true }, comande_spento: { booleanValue: true } },
  ],
  ['anagrafica_locali/Vecchio/config/stampanti', { printers: list(printer('10.0.0.8')) }],
  [
    'anagrafica_locali/Grande/config/stampanti',
    { lista: list(...Array.from({ length: 21 }, (_, number) => printer(`10.0.0.${number + 1}`))) },
  ],
]);

/**
 * An unknown path gives undefined, which stands for a document that does not exist, like the role
 * record of `revoked`. The record of `norole` is `{}`, which is truthy, so it is found as a
 * document without fields. This keeps a missing record apart from a missing role.
 */
const lookup = (path: string) => {
  const fields = database.get(path);
  return fields && stored(path, fields);
};

type Action = 'read' | 'create' | 'update' | 'delete';

function judge(
  caller: Caller | null,
  action: Action,
  path: string,
  before: Fields = {},
  after = before,
): Verdict {
  // A read is judged with a document that exists, if only an empty one. Tests about a missing
  // document call `guard.read` with undefined instead.
  if (action === 'read') return guard.read(caller, path, stored(path, before), lookup);
  const change = {
    path,
    ...(action !== 'create' && { before: stored(path, before) }),
    ...(action !== 'delete' && { after: stored(path, after) }),
  };
  return guard.write(caller, change, lookup);
}

const allows = (...asked: Parameters<typeof judge>) => judge(...asked).allowed;

const managers = ['admin', 'superadmin', 'tech'];
/**
 * The lists are compared with `toEqual`, which checks the order too, so each must keep the order
 * of `callers`: visitor, revoked, then `ROLES`. `anyone` includes visitor and revoked, while
 * `users` stands for those with a role record.
 */
const WHO = {
  anyone: [...callers.keys()],
  users: ROLES,
  staff: ROLES.filter((role) => role !== 'lettore'),
  office: ['receptionist', ...managers],
  managers,
  'head office': ['superadmin', 'tech'],
  nobody: [],
};
type Who = keyof typeof WHO;

describe('if a device sends a record twice, the second copy changes nothing', () => {
  it.each(['registri_haccp/1', 'ticket_nc/1'])('an unchanged record can be sent to %s again', (path) => {
    const record = { operatore: text('utente'), valore: { doubleValue: 3.5 }, righe: list('a', 'b') };
    // `structuredClone` makes equal fields in new objects, so this passes only if the rules
    // compare content. The role utente may not change a stored record, so the update is allowed
    // solely because it changes nothing; the next one turns `valore` from 3.5 into the text 4 and
    // is refused.
    expect(allows(account('utente'), 'update', path, record, structuredClone(record))).toBe(true);
    expect(allows(account('utente'), 'update', path, record, { ...record, valore: text('4') })).toBe(false);
    expect(allows(null, 'update', path, record)).toBe(false);
  });

  it.each([
    ['oggetti_smarriti', 'IN_GIACENZA', 'RESTITUITO'],
    ['buffet', 'IN_CORSO', 'CHIUSO'],
  ])('sending a record again does not reopen a closed one in %s', (collection, first, then) => {
    const path = `${store}/${collection}/1`;
    // The two versions differ in `stato` alone. The last check below is the case of a late copy:
    // the first write arrives once more after the closing, and would bring the record back to its
    // first state if it were accepted.
    const [open, closed] = [first, then].map((state) => ({ stato: text(state) }));
    expect(allows(account('utente'), 'update', path, open, open)).toBe(true);
    expect(allows(account('utente'), 'update', path, open, closed)).toBe(true);
    expect(allows(account('utente'), 'update', path, closed, open)).toBe(false);
  });

  it('a dish that is off the buffet cannot be taken off again, even by a manager', () => {
    const takenOff = (hour: string) => ({ stato: text('CHIUSO'), timestamp_fine: { integerValue: hour } });
    // Both versions are closed and differ at most in `timestamp_fine`. Going from 10 to 12 would
    // overwrite the time of the first removal, so it is refused even to a manager; going from 10
    // to 10 changes nothing and passes as a repeated send.
    const change = (hour: string) =>
      allows(account('admin'), 'update', `${store}/buffet/1`, takenOff('10'), takenOff(hour));
    expect(change('12')).toBe(false);
    expect(change('10')).toBe(true);
  });
});

describe('the access rules state who may read, create, update and delete in each collection', () => {
  /**
   * The columns say who may read, create, update and delete. The tested update changes a field without rules of its
   * own.
   */
  it.each<[string, Who, Who, Who, Who]>([
    ['system_control/config', 'anyone', 'managers', 'managers', 'managers'],
    ['system_control/config/more/1', 'anyone', 'managers', 'managers', 'managers'],
    ['configurazione/azienda', 'anyone', 'managers', 'managers', 'managers'],
    ['configurazione/legionella_globale', 'users', 'managers', 'managers', 'managers'],
    ['sys_config/global', 'users', 'managers', 'managers', 'managers'],
    ['accesso_master/pin', 'managers', 'nobody', 'nobody', 'nobody'],
    ['accesso_master/other', 'nobody', 'nobody', 'nobody', 'nobody'],
    ['ruoli_utenti/someone@example.com', 'office', 'head office', 'head office', 'head office'],
    ['users/uid-someone', 'users', 'managers', 'managers', 'managers'],
    ['users/uid-someone/documenti/1', 'managers', 'managers', 'managers', 'managers'],
    ['users/uid-someone/other/1', 'nobody', 'nobody', 'nobody', 'nobody'],
    ['global_products/1', 'users', 'managers', 'managers', 'managers'],
    ['global_suppliers/1', 'users', 'managers', 'managers', 'managers'],
    ['catalogo_etichette_master/1', 'users', 'managers', 'managers', 'managers'],
    ['sicurezza_globale_docs/1', 'users', 'managers', 'managers', 'managers'],
    ['allergeni_catalogo/1', 'anyone', 'managers', 'managers', 'managers'],
    ['registri_haccp/1', 'users', 'staff', 'managers', 'managers'],
    ['haccp_print_log_global/1', 'users', 'users', 'managers', 'managers'],
    ['haccp_storico_stampe/1', 'users', 'users', 'managers', 'managers'],
    ['iot_health/1', 'users', 'nobody', 'nobody', 'nobody'],
    ['ticket_nc/1', 'users', 'nobody', 'nobody', 'managers'],
    ['no_such_collection/1', 'nobody', 'nobody', 'nobody', 'nobody'],
    [store, 'users', 'managers', 'office', 'managers'],
    [`${store}/config/comande_menu`, 'anyone', 'managers', 'users', 'managers'],
    [`${store}/config/comande_prefs`, 'anyone', 'managers', 'managers', 'managers'],
    [`${store}/config/comande_sale`, 'anyone', 'managers', 'managers', 'managers'],
    [`${store}/config/stampanti`, 'anyone', 'managers', 'managers', 'managers'],
    [`${store}/config/merci`, 'users', 'staff', 'managers', 'managers'],
    [`${store}/config/turni`, 'users', 'managers', 'managers', 'managers'],
    [`${store}/macchinari/1`, 'users', 'managers', 'managers', 'managers'],
    [`${store}/allergeni_attivi/1`, 'users', 'managers', 'staff', 'managers'],
    [`${store}/pest_control/planimetria`, 'users', 'managers', 'managers', 'managers'],
    [`${store}/etichette_attive/1`, 'users', 'managers', 'managers', 'managers'],
    [`${store}/comande_attive/1`, 'users', 'users', 'users', 'staff'],
    [`${store}/audit_log/1`, 'users', 'nobody', 'nobody', 'nobody'],
    [`${store}/registrazioni/1`, 'users', 'staff', 'staff', 'managers'],
    [`${store}/registrazioni/1/foto/2`, 'users', 'staff', 'staff', 'managers'],
  ])('%s: %s read, %s create, %s update, %s delete', (path, ...expected) => {
    // Names of the allowed callers are collected per action, so the comparison also fails if
    // someone outside the expected group is allowed, not just if a member is refused.
    const allowed = (['read', 'create', 'update', 'delete'] as const).map((action) =>
      [...callers].flatMap(([name, caller]) => {
        // A create is judged on the new `x`, a delete on the old one, and an update changes one
        // into the other. A collection that demands certain fields therefore refuses the create
        // here: `audit_log` shows nobody, though a row in the next block creates an entry with the
        // user's own e-mail in `user`. The bounds below are the shared limits divided by twenty
        // writes: 20 / 20 = 1 read and 1,000 / 20 = 50 expressions.
        const verdict = judge(caller, action, path, { x: text('old') }, { x: text('new') });
        // All writes of a commit share the limits of 20 reads and 1,000 expressions, and twenty writes must fit.
        if (verdict.allowed && action !== 'read')
          expect([verdict.reads <= 1, verdict.expressions <= 50]).toEqual([true, true]);
        return verdict.allowed ? [name] : [];
      }),
    );
    expect(allowed).toEqual(expected.map((who) => WHO[who]));
  });
});

const job = (ip: string) => ({ printerIp: text(ip) });

describe('whether a user may read or write a document can depend on its content', () => {
  const own = 'ruoli_utenti/utente@example.com';
  const record = { role: text('utente'), locali_assegnati: list('Bar Centrale') };
  const message = (sender: string, more: Fields = {}) => ({
    senderEmail: text(`${sender}@example.com`),
    senderRole: text(sender),
    ...more,
  });
  const room = { participants: list('utente@example.com', 'lettore@example.com') };
  // The ID joins both e-mails with an underscore, here in alphabetical order. `room` names them
  // the other way round and still fits, so the order in the list is free, whereas the ID `a_b` is
  // refused for a new room with these participants. The existing room `a_b` in `database` can
  // still be used.
  const ownRoom = 'chat_private/lettore@example.com_utente@example.com';
  const three = { participants: list('utente@example.com', 'lettore@example.com', 'tech@example.com') };
  // A plain user may acknowledge someone else's message by adding the own e-mail to those already
  // there. From `seenBy('a')` to `seenBy('a', 'lettore')` is allowed for lettore;
  // `seenBy('lettore')` alone would drop the first reader and is refused, as is adding `utente`.
  const seenBy = (...names: string[]) => ({
    acknowledgedBy: list(...names.map((name) => `${name}@example.com`)),
  });
  const menu = (...categories: string[]) => ({ menu: list(...categories) });

  // Rows give the verdict, caller, action and path, then the fields before and after; with one set
  // of fields, the fallback in `judge` applies. Many neighbours differ in one detail, so that a
  // refusal can be traced to it: utente may add `fcmTokens` to the own role record, but the update
  // is refused if it changes `role`, adds `uid` or `email`, or leaves out `locali_assegnati`.
  it.each<[expected: boolean, caller: string, action: Action, path: string, before?: Fields, after?: Fields]>(
    [
      [true, 'utente', 'read', own],
      [true, 'revoked', 'read', 'ruoli_utenti/revoked@example.com'],
      [false, 'revoked', 'create', 'ruoli_utenti/revoked@example.com', record],
      [true, 'utente', 'update', own, record, { ...record, fcmTokens: list('1') }],
      [false, 'utente', 'update', own, record, { ...record, role: text('admin') }],
      [false, 'utente', 'update', own, record, { role: text('utente') }],
      [false, 'utente', 'update', own, record, { ...record, uid: text('uid-tech') }],
      [false, 'utente', 'update', own, record, { ...record, email: text('tech@example.com') }],
      [true, 'superadmin', 'update', own, record, { role: text('admin') }],
      [
        false,
        'admin',
        'update',
        'ruoli_utenti/admin@example.com',
        record,
        { ...record, role: text('superadmin') },
      ],
      [
        true,
        'admin',
        'update',
        'ruoli_utenti/admin@example.com',
        record,
        { ...record, fcmTokens: list('1') },
      ],
      [false, 'utente', 'delete', own, record],

      [true, 'utente', 'read', 'users/uid-utente/documenti/1'],
      [false, 'utente', 'create', 'users/uid-utente/documenti/1'],
      [false, 'revoked', 'read', 'users/uid-revoked/documenti/1'],
      [true, 'lettore', 'create', 'users/uid-lettore/modifiche/1', {}, { prova: { integerValue: 0 } }],
      [false, 'lettore', 'create', 'users/uid-lettore/modifiche/1', {}, { prova: text('x') }],
      [false, 'tech', 'read', 'users/uid-utente/modifiche/1'],
      [false, 'visitor', 'create', 'users/uid-utente/modifiche/1'],
      [false, 'revoked', 'create', 'users/uid-revoked/modifiche/1', {}, { prova: { integerValue: 0 } }],

      [true, 'lettore', 'update', store, {}, { minibar_inventory: map({}), minibar_consumo_attuale: list() }],
      [false, 'lettore', 'update', store, {}, { minibar_inventory: map({}), nome: text('x') }],
      [false, 'revoked', 'update', store, {}, { minibar_inventory: map({}) }],

      [false, 'visitor', 'update', `${store}/config/comande_menu`, menu('a'), { ...menu('a'), x: text('') }],

      [true, 'visitor', 'create', `${store}/spooler_stampe/1`, job('10.0.0.7')],
      [true, 'visitor', 'create', `${store}/spooler_stampe/1`, job(' 10.0.0.7')],
      [false, 'visitor', 'create', `${store}/spooler_stampe/1`, job('10.0.0.9')],
      [false, 'admin', 'create', `${store}/spooler_stampe/1`, job('10.0.0.9')],
      [false, 'visitor', 'create', `${store}/spooler_stampe/1`, { printerIp: { nullValue: null } }],
      [true, 'visitor', 'create', 'anagrafica_locali/Vecchio/spooler_stampe/1', job('10.0.0.8')],
      [false, 'visitor', 'create', 'anagrafica_locali/Senza stampanti/spooler_stampe/1', job('10.0.0.8')],
      [true, 'visitor', 'create', 'anagrafica_locali/Grande/spooler_stampe/1', job('10.0.0.20')],
      [true, 'visitor', 'create', 'anagrafica_locali/Grande/spooler_stampe/abc-20', job('10.0.0.21')],
      [false, 'visitor', 'create', 'anagrafica_locali/Grande/spooler_stampe/abc-20', job('10.0.0.20')],
      [false, 'visitor', 'create', 'anagrafica_locali/Grande/spooler_stampe/1', job('10.0.0.21')],
      [false, 'visitor', 'read', `${store}/spooler_stampe/1`, job('10.0.0.7')],
      [true, 'lettore', 'delete', `${store}/spooler_stampe/1`, job('10.0.0.7')],

      [true, 'lettore', 'create', 'chat_globale/1', message('lettore')],
      [false, 'utente', 'create', 'chat_globale/1', message('admin')],
      [true, 'utente', 'update', 'chat_globale/1', message('utente'), message('utente', { text: text('x') })],
      [false, 'utente', 'update', 'chat_globale/1', message('utente'), message('admin')],
      [false, 'utente', 'update', 'chat_globale/1', message('admin'), message('admin', { text: text('x') })],
      [true, 'tech', 'update', 'chat_globale/1', message('utente'), message('utente', { text: text('x') })],
      [true, 'utente', 'delete', 'chat_globale/1', message('utente')],
      [false, 'lettore', 'delete', 'chat_globale/1', message('utente')],
      [true, 'tech', 'delete', 'chat_globale/1', message('utente')],
      [false, 'revoked', 'delete', 'chat_globale/1', message('revoked')],

      [true, 'lettore', 'update', 'chat_globale/1', message('tech'), message('tech', seenBy('lettore'))],
      [
        true,
        'lettore',
        'update',
        'chat_globale/1',
        message('tech', seenBy('a')),
        message('tech', seenBy('a', 'lettore')),
      ],
      [true, 'lettore', 'update', 'chat_globale/1', message('tech', seenBy('lettore'))],
      [
        false,
        'lettore',
        'update',
        'chat_globale/1',
        message('tech', seenBy('a')),
        message('tech', seenBy('lettore')),
      ],
      [false, 'lettore', 'update', 'chat_globale/1', message('tech'), message('tech', seenBy('utente'))],
      [false, 'revoked', 'update', 'chat_globale/1', message('tech'), message('tech', seenBy('revoked'))],
      [false, 'utente', 'create', 'chat_globale/1', message('utente', seenBy('admin'))],
      [false, 'utente', 'update', 'chat_globale/1', message('utente'), message('utente', seenBy('admin'))],
      [false, 'admin', 'update', 'chat_globale/1', message('admin'), message('utente')],
      [false, 'admin', 'update', 'chat_globale/1', message('admin'), message('admin', seenBy('utente'))],

      [true, 'lettore', 'read', 'chat_private/a_b', room],
      [false, 'admin', 'read', 'chat_private/a_b', room],
      [true, 'lettore', 'create', ownRoom, room],
      [
        true,
        'utente',
        'create',
        ownRoom,
        { participants: list('utente@example.com', 'Lettore@example.com') },
      ],
      [false, 'manutentore', 'create', ownRoom, room],
      [false, 'lettore', 'create', 'chat_private/a_b', room],
      [false, 'tech', 'create', ownRoom, { participants: list('tech@example.com', 'utente@example.com') }],
      [false, 'tech', 'create', ownRoom, three],
      [true, 'lettore', 'update', ownRoom, room, { ...room, created_at: { integerValue: 2 } }],
      [false, 'lettore', 'update', ownRoom, room, three],
      [true, 'lettore', 'update', ownRoom, { participants: list('utente@example.com', 'Lettore@x') }, room],
      // The chat room of two other users would have this ID, too: "anna@x" and "mario_utente@example.com".
      [
        false,
        'utente',
        'create',
        'chat_private/anna@x_mario_utente@example.com',
        { participants: list('anna@x_mario', 'utente@example.com') },
      ],
      [false, 'lettore', 'delete', 'chat_private/a_b', room],
      [true, 'admin', 'delete', 'chat_private/a_b', room],
      [true, 'utente', 'read', 'chat_private/a_b/messages/1', message('lettore')],
      [false, 'admin', 'read', 'chat_private/a_b/messages/1', message('lettore')],
      [false, 'utente', 'read', 'chat_private/missing/messages/1', message('utente')],
      [true, 'utente', 'create', 'chat_private/a_b/messages/1', message('utente')],
      [false, 'utente', 'create', 'chat_private/a_b/messages/1', message('lettore')],
      [false, 'admin', 'create', 'chat_private/a_b/messages/1', message('admin')],
      [
        true,
        'utente',
        'update',
        'chat_private/a_b/messages/1',
        message('lettore'),
        message('lettore', seenBy('utente')),
      ],
      [
        false,
        'utente',
        'update',
        'chat_private/a_b/messages/1',
        message('lettore'),
        message('lettore', { x: text('') }),
      ],
      [
        false,
        'admin',
        'update',
        'chat_private/a_b/messages/1',
        message('lettore'),
        message('lettore', { text: text('x') }),
      ],
      [true, 'admin', 'delete', 'chat_private/a_b/messages/1', message('lettore')],

      [true, 'utente', 'create', `${store}/chat_messages/1`, message('utente')],
      [false, 'utente', 'create', `${store}/chat_messages/1`, message('admin')],
      [false, 'lettore', 'create', `${store}/chat_messages/1`, message('lettore')],
      [
        true,
        'utente',
        'update',
        `${store}/chat_messages/1`,
        message('admin'),
        message('admin', seenBy('utente')),
      ],
      [
        true,
        'admin',
        'update',
        `${store}/chat_messages/1`,
        message('utente'),
        message('utente', { x: text('') }),
      ],
      [
        false,
        'utente',
        'update',
        `${store}/chat_messages/1`,
        message('admin'),
        message('admin', { x: text('') }),
      ],
      [
        false,
        'utente',
        'update',
        `${store}/chat_messages/1`,
        message('admin'),
        message('admin', seenBy('a')),
      ],
      [
        false,
        'lettore',
        'update',
        `${store}/chat_messages/1`,
        message('admin'),
        message('admin', seenBy('lettore')),
      ],
      [false, 'utente', 'delete', `${store}/chat_messages/1`, message('utente')],

      [true, 'utente', 'create', `${store}/audit_log/1`, { user: text('utente@example.com') }],
      [false, 'utente', 'create', `${store}/audit_log/1`, { user: text('admin@example.com') }],
      [false, 'lettore', 'create', `${store}/audit_log/1`, { user: text('lettore@example.com') }],
    ],
  )('%s: %s may %s %s (row %$)', (expected, name, action, path, before, after) => {
    // The `!` affects just the types: for `visitor` the map holds null, which stands for no
    // account.
    expect(allows(callers.get(name)!, action, path, before, after)).toBe(expected);
  });

  it('a role in the token overrides the role record, where a missing role means "utente"', () => {
    // Deleting here needs a manager and creating needs staff, so the token decides the first three
    // cases: admin in the token raises utente, lettore lowers admin, and utente makes up for the
    // missing record of `revoked`. With no role in the token or in the record, `norole` counts as
    // utente and may create, but not delete.
    expect(allows(account('utente', { role: 'admin' }), 'delete', 'registri_haccp/1')).toBe(true);
    expect(allows(account('admin', { role: 'lettore' }), 'create', 'registri_haccp/1')).toBe(false);
    expect(allows(account('revoked', { role: 'utente' }), 'create', 'registri_haccp/1')).toBe(true);
    expect(allows(account('norole'), 'create', 'registri_haccp/1')).toBe(true);
    expect(allows(account('norole'), 'delete', 'registri_haccp/1')).toBe(false);
  });

  it("the access rules check a guest's tickets for nine printers with under 600 expressions", () => {
    const costs = Array.from({ length: 9 }, (_, number) =>
      judge(null, 'create', 'anagrafica_locali/Grande/spooler_stampe/1', job(`10.0.0.${number + 1}`)),
    );
    // One read per ticket leaves 11 of the 20 reads of a commit. Under 600 expressions for nine
    // tickets means fewer than 67 each on average, and leaves at least 400 of the 1,000 for the
    // other writes of the order.
    expect(costs.every(({ allowed, reads }) => allowed && reads === 1)).toBe(true);
    expect(costs.reduce((sum, { expressions }) => sum + expressions, 0)).toBeLessThan(600);
  });

  it.each(['lettore', 'utente', 'admin'])(
    'the role %s can commit an order with tickets for nine printers',
    (name) => {
      const caller = callers.get(name)!;
      const large = 'anagrafica_locali/Grande';
      // Thirteen writes make up this commit: four documents and nine tickets. They use two stores
      // because `database` has enough printers only in Grande, but the order `open`, to which the
      // table refers, in Bar Centrale. The ticket IDs end with the position of the printer, so
      // `abc-0` goes with 10.0.0.1.
      const costs = [
        judge(caller, 'update', `${large}/config/comande_menu`, {}, { menu: list('a') }),
        judge(caller, 'create', `${store}/comande_attive/new`, { sala: text('Interna') }),
        judge(caller, 'create', `${store}/tavoli_aperti/a`, { comanda: text('open') }),
        judge(caller, 'create', `users/uid-${name}/modifiche/a`, { prova: { integerValue: '0' } }),
        ...Array.from({ length: 9 }, (_, place) =>
          judge(caller, 'create', `${large}/spooler_stampe/abc-${place}`, job(`10.0.0.${place + 1}`)),
        ),
      ];
      expect(costs.every(({ allowed }) => allowed)).toBe(true);
      expect(costs.reduce((sum, { expressions }) => sum + expressions, 0)).toBeLessThan(980);
      expect(costs.reduce((sum, { reads }) => sum + reads, 0)).toBeLessThanOrEqual(20);
    },
  );

  it('the access rules report which documents they looked up to decide about a read', () => {
    // The message is passed as undefined, and the lookups are reported all the same. They keep
    // their order: first the role of the caller, then the room above the message, whose
    // participants decide who may read it.
    expect(
      guard.read(callers.get('utente')!, 'chat_private/a_b/messages/1', undefined, lookup).lookedUp,
    ).toEqual(['ruoli_utenti/utente@example.com', 'chat_private/a_b']);
    expect(guard.read(null, 'system_control/config', undefined, lookup).lookedUp).toEqual([]);
  });
});

describe('each step of a fault ticket can be signed only by certain roles', () => {
  type Words = Record<string, string>;
  const fieldsOf = (words: Words): Fields =>
    Object.fromEntries(Object.entries(words).map(([name, value]) => [name, text(value)]));
  // The coloured signs are part of the stored states, so a state without its sign would be a
  // different value to the rules. The order is that of the work, but the check can also send a
  // ticket back from `repaired` to `inCharge`.
  const [open, inCharge, assigned, repaired, verified, closed] = [
    'APERTO 🔴',
    'IN CARICO 🟡',
    'ASSEGNATO 🟠',
    'INTERVENTO ESEGUITO 🔵',
    'VERIFICATO LOCALE 🟣',
    'CHIUSO 🟢',
  ] as const;
  const STATES = [open, inCharge, assigned, repaired, verified, closed];
  // These role lists belong to this block: `office` leaves out receptionist and admin, unlike
  // `WHO.office`, and `store` hides the store path of the same name declared above.
  const office = ['superadmin', 'tech'];
  const store = ['utente', 'admin', 'tech'];
  const worker = ['manutentore', 'tech'];

  // Lays `change` over `before`, so fields that a test does not name stay as stored. Without
  // `before`, the ticket is created from `change` alone.
  const mayWrite = (name: string, before: Words | undefined, change: Words) => {
    const caller = callers.get(name)!;
    const after = fieldsOf({ ...before, ...change });
    const verdict = before
      ? judge(caller, 'update', 'ticket_nc/1', fieldsOf(before), after)
      : judge(caller, 'create', 'ticket_nc/1', {}, after);
    // A commit contains only one fault ticket, so its rules may evaluate more expressions than those for other writes.
    if (verdict.allowed) expect([verdict.reads <= 1, verdict.expressions <= 120]).toEqual([true, true]);
    return verdict.allowed;
  };
  /** A signature with the user's own e-mail. */
  const signed = (name: string, signature: string) => ({ [signature]: `${name}@example.com` });

  // Each row claims that just the roles in `who` may sign with the given field, and just from a
  // state in `from` to a state in `to`. The check, for instance, has one start, two ends and three
  // roles, so 1 × 2 × 3 = 6 writes are expected.
  it.each<[step: string, signature: string, who: string[], from: string[], to: string[]]>([
    ['taking charge', 'operatore_presa_carico', office, [open], [inCharge, assigned]],
    ['the report', 'note_manutentore', worker, [assigned], [assigned, repaired]],
    ['the check', 'operatore_conferma', store, [repaired], [inCharge, verified]],
    ['the closing', 'operatore_chiusura', office, [inCharge, assigned, repaired, verified], [closed]],
  ])('a fault ticket allows %s only to the right roles and states', (_, signature, who, from, to) => {
    // Pairs with the same state twice belong to it, as a worker may write a report while the
    // ticket stays `assigned`. Six by six states are 36 pairs, and with seven roles each row tries
    // 252 writes.
    const steps = STATES.flatMap((before) => STATES.map((after) => [before, after]));
    // The ticket is assigned to the caller each time, so a refusal comes from role, state or
    // signature and not from the job being someone else's. That case has its own row further
    // below.
    const taken = ROLES.flatMap((name) =>
      steps
        .filter(([before, after]) =>
          mayWrite(
            name,
            { stato_ticket: before!, manutentore_assegnato: `${name}@example.com` },
            { stato_ticket: after!, ...signed(name, signature) },
          ),
        )
        .map((states) => [name, ...states].join(' > ')),
    );
    const expected = from.flatMap((before) => to.map((after) => `${before} > ${after}`));
    // Sorting is needed because `taken` follows the order of `ROLES` and the expected list that of
    // `who`, while `toEqual` compares position by position.
    expect(taken.sort()).toEqual(
      who.flatMap((name) => expected.map((states) => `${name} > ${states}`)).sort(),
    );
  });

  const found = { stato_ticket: open, operatore_apertura: 'utente@example.com', temperatura_rilevata: '9' };
  const atWork = { ...found, stato_ticket: assigned, manutentore_assegnato: 'manutentore@example.com' };
  // The signature is that of superadmin, so the same change sent by tech is refused. Where a row
  // spreads `closing` and then sets `stato_ticket` again, the later key wins: the ticket is open,
  // but already bears a closing signature.
  const closing = { stato_ticket: closed, operatore_chiusura: 'superadmin@example.com' };

  it.each<[expected: boolean, what: string, caller: string, before: Words | undefined, change: Words]>([
    [true, 'open one', 'utente', undefined, found],
    [false, "open one in a colleague's name", 'lettore', undefined, found],
    [false, 'open one that is closed', 'utente', undefined, { ...found, stato_ticket: closed }],
    [
      false,
      'open one that the office has signed',
      'utente',
      undefined,
      { ...found, ...closing, stato_ticket: open },
    ],
    [true, 'close it', 'superadmin', atWork, closing],
    [false, "close it in the manager's name", 'tech', atWork, closing],
    [
      false,
      'change the temperature on the way',
      'superadmin',
      atWork,
      { ...closing, temperatura_rilevata: '3' },
    ],
    [
      false,
      "report on a colleague's job",
      'manutentore',
      { ...atWork, manutentore_assegnato: 'x@example.com' },
      { note_manutentore: 'x' },
    ],
    [true, 'report on the own job', 'manutentore', atWork, { note_manutentore: 'x' }],
  ])('%s: with a fault ticket, a user may %s', (expected, _, name, before, change) => {
    expect(mayWrite(name, before, change)).toBe(expected);
  });
});

// The same tests run for each kind of chat. utente takes part in `a_b` and may write in the chat
// of the store, so in each of them the refusals concern the stated role alone.
describe.each(['chat_globale/1', 'chat_private/a_b/messages/1', `${store}/chat_messages/1`])(
  'chat messages in %s show the real role of their sender',
  (path) => {
    const from = (name: string, role: string, words = '') => ({
      senderEmail: text(`${name}@example.com`),
      senderRole: text(role),
      text: text(words),
    });

    it('only a technician can state another role in a chat message; it cannot be changed later', () => {
      const says = (name: string, role: string, claims = {}) =>
        allows(account(name, claims), 'create', path, {}, from(name, role));
      expect(says('utente', 'utente')).toBe(true);
      expect(says('utente', 'superadmin')).toBe(false);
      // If token and record have different roles, either is accepted.
      for (const role of ['utente', 'admin', 'superadmin'])
        expect(says('utente', role, { role: 'admin' }), role).toBe(role !== 'superadmin');
      // tech is not a participant of `a_b`, so a message there would be refused whatever role it
      // states.
      if (!path.includes('private')) expect(says('tech', 'manutentore')).toBe(true);

      // The stored message states admin, although the role record of its sender says utente. Its
      // words may change as long as the role stays, so a message keeps the role it was sent with;
      // even a change to utente is refused.
      const change = (role: string) =>
        allows(account('utente'), 'update', path, from('utente', 'admin'), from('utente', role, 'x'));
      expect(change('admin')).toBe(true);
      expect(change('utente')).toBe(false);
    });
  },
);

describe('guests can order and read orders without an account, within strict limits', () => {
  const flag = (value: boolean): Value => ({ booleanValue: value });
  // `integerValue` holds a whole number as text, as in the JSON form of Firestore, so `number(2)`
  // gives '2'. Fractions need `doubleValue`, as in the row with 4.99 portions.
  const number = (value: number): Value => ({ integerValue: `${value}` });
  const line = (id: string, more: Fields = {}) => map({ id: text(id), qty: number(1), ...more });
  const lines = (count: number) => Array.from({ length: count }, (_, place) => line(`${place}`));
  const seats = (posti: number, more: Fields = {}) => map({ posti: number(posti), ...more });
  const paid = { pagato_online: flag(true) };
  // The usual starting point of an update: pizza and two seats of Sushi are paid, cola is not. A
  // guest could not create this order, as paid items are refused in a new one.
  const order: Fields = {
    sala: text('Interna'),
    tavolo: text('5'),
    tipo_ordine: text('tavolo'),
    stato: text('in_attesa'),
    stato_pagamento: text('da_pagare'),
    operatore: text('📱 Cliente QR'),
    carrello: list(line('pizza', paid), line('cola')),
    formula_ayce: map({ Sushi: seats(2, paid) }),
  };
  const signed = (operatore: string) => ({ operatore: text(operatore) });
  // Eighteen formulas, of which the first has `taken` seats and the others none. Between
  // `manyFormulas(1)` and `manyFormulas(2)` one entry changes, and the rules have to find it in a
  // long map.
  const manyFormulas = (taken: number) => ({
    ...order,
    formula_ayce: map(
      Object.fromEntries(Array.from({ length: 18 }, (_, place) => [`${place}`, seats(place ? 0 : taken)])),
    ),
  });
  // Keeps the two stored dishes in place and puts new ones behind them, since a guest's cart may
  // grow, but not lose a dish or turn one into a paid one.
  const added = (...more: Value[]) => ({ carrello: list(line('pizza', paid), line('cola'), ...more) });
  // `more` can add `costo_coperto`: the rules accept 2, the value in the settings of the store,
  // and refuse 0. A `credito` of 0 is accepted, one of -500 or 1e12 is not.
  const checkout = (quando: number, credito = 0, more: Fields = {}) =>
    map({ quando: number(quando), righe: list(number(0)), credito: number(credito), ...more });
  const place = `${store}/comande_attive/1`;

  // An undefined `before` makes the row a new order, otherwise `change` is laid over the stored
  // one. Neighbouring rows mark the limits: 20 dishes fit into a new order and 21 do not. A
  // formula may gain seats, but not lose any. Its price may go from 28 to 25 while no seat is
  // taken, but cannot be set to -1 when two are. The rows with odd fields show that types and
  // sizes are checked, too.
  it.each<[expected: boolean, what: string, before: Fields | undefined, change: Fields]>([
    [true, 'order', undefined, { carrello: list(...lines(20)) }],
    [false, 'order more than the rules can check', undefined, { carrello: list(...lines(21)) }],
    [false, 'order what is already paid', undefined, { carrello: list(...lines(9), line('pizza', paid)) }],
    [
      false,
      'have a formula that is already paid',
      undefined,
      { formula_ayce: map({ Sushi: seats(2, paid) }) },
    ],
    [false, 'open a table with a malformed cart', undefined, { carrello: map({}) }],
    [false, 'order takeaway', undefined, { sala: text('ASPORTO') }],
    [false, 'set a field that only staff use', undefined, { cestinato: flag(true) }],
    [false, 'order in the name of a waiter', undefined, signed('anna')],
    ...(
      [
        ['timestamp_modifica', text('x')],
        ['timestamp_invio', text('x')],
        ['coperti', list('x')],
        ['totale', { doubleValue: 1e308 }],
        ['metodo_pagamento_qr', text('x'.repeat(60))],
        ['ultima_chiamata', list('x')],
        ['tavolo', text('x'.repeat(500))],
        ['chiamate_uscite', text('x'.repeat(200))],
      ] as const
    ).map(([field, odd]): [boolean, string, undefined, Fields] => [
      false,
      `order with an odd ${field}`,
      undefined,
      { [field]: odd },
    ]),
    [false, 'add a dish with an odd time', order, { ...added(line('pane')), timestamp_modifica: text('x') }],
    [
      true,
      'add a dish with all that belongs to it',
      order,
      {
        ...{ ...added(line('pane')), totale: number(9), timestamp_modifica: number(1_800_000_000_000) },
        ...{ metodo_pagamento_qr: text('stripe'), ultima_chiamata: text('uscita_2') },
        chiamate_uscite: map({ 1: number(2) }),
      },
    ],
    [true, 'add a dish', order, added(line('pane'))],
    [true, "sign a waiter's order as a guest", { ...order, ...signed('anna') }, signed('📱 Cliente QR')],
    [
      false,
      "add a dish to a waiter's order without signing it",
      { ...order, ...signed('anna') },
      added(line('pane')),
    ],
    [false, "sign a guest's order as a waiter", { ...order, ...signed('📱 Cliente QR') }, signed('anna')],
    [true, 'add the first dish', { ...order, carrello: list() }, { carrello: list(line('pane')) }],
    [false, 'add a paid dish', order, added(line('pane'), line('vino', paid))],
    [false, 'take a dish away', order, { carrello: list(line('pizza', paid)) }],
    [false, 'mark a dish as paid', order, { carrello: list(line('pizza', paid), line('cola', paid)) }],
    [
      true,
      'take more of a formula',
      order,
      { formula_ayce: map({ Sushi: seats(3, paid), Carne: seats(0) }) },
    ],
    [
      false,
      'pay for a formula',
      order,
      { formula_ayce: map({ Sushi: seats(2, paid), Carne: seats(1, paid) }) },
    ],
    [false, 'give a seat back', order, { formula_ayce: map({ Sushi: seats(1, paid) }) }],
    [false, 'drop a formula', order, { formula_ayce: map({ Carne: seats(0) }) }],
    [
      false,
      'lower the price of a formula',
      order,
      { formula_ayce: map({ Sushi: seats(2, { ...paid, prezzo_unitario: number(-1) }) }) },
    ],
    [
      true,
      'take the first seat of a formula that has become cheaper',
      { ...order, formula_ayce: map({ Sushi: seats(0, { prezzo_unitario: number(28) }) }) },
      { formula_ayce: map({ Sushi: seats(1, { prezzo_unitario: number(25) }) }) },
    ],
    [true, 'take one of many formulas', manyFormulas(1), manyFormulas(2)],
    [
      true,
      'take the first seats of one of many formulas',
      { ...order, formula_ayce: map({}) },
      manyFormulas(2),
    ],
    [true, 'call the waiter', order, { richiesta_cliente: text('servizio') }],
    [
      true,
      'call the waiter when all is paid',
      { ...order, stato_pagamento: text('pagato') },
      { richiesta_cliente: text('conto') },
    ],
    [false, 'say that all is paid', order, { stato_pagamento: text('pagato') }],
    [true, 'ask to pay', order, { pagamenti: list(checkout(1)) }],
    [
      true,
      'ask to pay after another guest has',
      { ...order, pagamenti: list(checkout(1)) },
      { pagamenti: list(checkout(1), checkout(2)) },
    ],
    [true, 'pay covers', order, { pagamenti: list(checkout(1, 0, { costo_coperto: number(2) })) }],
    [
      false,
      'set the price of covers',
      order,
      { pagamenti: list(checkout(1, 0, { costo_coperto: number(0) })) },
    ],
    [false, 'have money given back', order, { pagamenti: list(checkout(1, -500)) }],
    [false, 'claim an enormous credit', order, { pagamenti: list(checkout(1, 1e12)) }],
    [false, 'ask to pay without a time', order, { pagamenti: list(map({ credito: number(0) })) }],
    [
      false,
      "replace another guest's checkout",
      { ...order, pagamenti: list(checkout(1)) },
      { pagamenti: list(checkout(2)) },
    ],
    [false, 'say what the payment service has received', order, { pagamenti_ricevuti: list(map({})) }],
    [false, 'say what the till has taken', order, { incassato: map({ coperti: map({ cassa: number(5) }) }) }],
    [false, 'move to another table', order, { tavolo: text('6') }],
    [false, 'change an order of takeaway', { ...order, sala: text('ASPORTO') }, added(line('pane'))],
  ])('%s: a guest may %s', (expected, _, before, change) => {
    // A create starts from an order that a guest may open, with one unpaid dish and no formula.
    // `order` itself would be refused for its paid items, and a row that expects a refusal would
    // then pass for the wrong reason.
    const after = before
      ? { ...before, ...change }
      : { ...order, ...signed('📱 Cliente QR'), carrello: list(line('a')), formula_ayce: map({}), ...change };
    expect(allows(null, before ? 'update' : 'create', place, before, after)).toBe(expected);
  });

  /** A guest may still have a cart open when the store stops accepting orders from guests' phones. */
  it.each([
    ['Bar Centrale', ['open', 'add', 'sell', 'call', 'name']],
    ['Con cameriere', ['add', 'sell', 'call', 'name']],
    ['Vecchio', ['call']],
    // This store takes no orders. The access rules refuse new orders and dishes, but do not check this for the other
    // writes: the number of expressions per request is limited.
    ['Spento', ['sell', 'call', 'name']],
    ['Non esiste', ['call']],
  ])('the settings of %s allow guests these writes: %s', (name, expected) => {
    const at = `anagrafica_locali/${name}`;
    const opened = { ...order, ...signed('📱 Cliente QR'), carrello: list(line('a')), formula_ayce: map({}) };
    const change = (more: Fields) =>
      judge(null, 'update', `${at}/comande_attive/1`, order, { ...order, ...more });
    // `dish`, `category` and `menuOf` are declared further down in this block. That works because
    // a test body runs after the `describe` callback has finished; a table passed to `it.each` is
    // evaluated at once and could not use them up here.
    const steps = {
      open: judge(null, 'create', `${at}/comande_attive/1`, {}, opened),
      add: change(added(line('pane'))),
      sell: judge(
        null,
        'update',
        `${at}/config/comande_menu`,
        menuOf(category('Pizze', dish('a', 2))),
        menuOf(category('Pizze', dish('a', 1))),
      ),
      call: change({ richiesta_cliente: text('servizio'), timestamp_modifica: number(5) }),
      name: judge(null, 'create', `${at}/tavoli_aperti/a`, {}, { comanda: text('open') }),
    };
    // Names come out in the order of the keys of `steps`, so the expected lists must keep it too.
    // Con cameriere lacks `open` because its guests may not open a table themselves. Vecchio has
    // settings without `self_order_attivo` and Non esiste has no settings, and both are left with
    // `call`.
    expect(Object.entries(steps).flatMap(([step, { allowed }]) => (allowed ? [step] : []))).toEqual(expected);
    // For each of these writes, the access rules read at most one document, or two for `name`: the write that links the
    // table to its order.
    const { name: named, ...others } = steps;
    // `named` is put first, so its `place` is 0, which is falsy and gives the bound 2; the other
    // writes have a `place` from 1 and the bound 1.
    expect([named, ...Object.values(others)].every(({ reads }, place) => reads <= (place ? 1 : 2))).toBe(
      true,
    );
  });

  it('guests can read orders at tables, but no takeaway orders', () => {
    expect(allows(null, 'read', place, order)).toBe(true);
    expect(allows(null, 'read', place, { ...order, sala: text('ASPORTO') })).toBe(false);
    // A guest may also ask for an order that does not exist: there is no `sala` to check, and the
    // read is allowed.
    expect(guard.read(null, place, undefined, lookup).allowed).toBe(true);
  });

  // Without `stock`, the field `scorta_limite` is left out and the dish has no limited stock. The
  // condition compares with undefined because 0 is a real stock, that of a dish whose last portion
  // is sold. `more` comes last and can replace the price or the stock.
  const dish = (id: string, stock?: number, more: Fields = {}) =>
    map({
      id: text(id),
      prezzo: number(9),
      ...(stock !== undefined && { scorta_limite: number(stock) }),
      ...more,
    });
  const category = (name: string, ...prodotti: Value[]) =>
    map({ nome: text(name), prodotti: list(...prodotti) });
  const menuOf = (...categories: Value[]) => ({ menu: list(...categories) });
  const dishes = (stock: number, count: number) =>
    Array.from({ length: count }, (_, place) => dish(`${place}`, stock));
  const soldOut = { esaurito: flag(true) };
  // These categories hold the special cases for the rows below: `rosso` has no limited stock, and
  // `crema` is marked as sold out although 3 portions are left.
  const rest = [
    category('Vini', dish('rosso')),
    category('Dolci', dish('torta', 3), dish('crema', 3, soldOut)),
  ];

  // Each row is a menu that a guest writes over one with dish a at 1 portion and b at 5. Stocks
  // may fall by whole portions: a from 1 to 0 with b from 5 to 4 is allowed, while b from 5 to 6
  // or to 4.99 is not. Something must be sold, so the same menu again is refused, and names,
  // prices and positions must stay as they are.
  it.each<[expected: boolean, what: string, after: Value[]]>([
    [
      true,
      'sell the last portion',
      [category('Pizze', dish('a', 0, { esaurito: flag(true) }), dish('b', 5)), ...rest],
    ],
    [true, 'sell two dishes', [category('Pizze', dish('a', 0), dish('b', 4)), ...rest]],
    [
      false,
      'change a price',
      [category('Pizze', dish('a', 0, { prezzo: number(1) }), dish('b', 5)), ...rest],
    ],
    [false, 'write the menu again unchanged', [category('Pizze', dish('a', 1), dish('b', 5)), ...rest]],
    [
      false,
      'sell a fraction of a portion',
      [category('Pizze', dish('a', 1), dish('b', 5, { scorta_limite: { doubleValue: 4.99 } })), ...rest],
    ],
    [false, 'rename a category', [category('Altro', dish('a', 0), dish('b', 5)), ...rest]],
    [false, 'take a dish off the menu', [category('Pizze', dish('a', 0)), ...rest]],
    [false, 'put one dish in the place of another', [category('Pizze', dish('b', 5), dish('b', 5)), ...rest]],
    [
      false,
      'change the order of the categories',
      [rest[0]!, category('Pizze', dish('a', 1), dish('b', 5)), rest[1]!],
    ],
    [false, 'take a category away', rest],
    [
      false,
      'mark a dish without limited stock as sold out',
      [category('Pizze', dish('a', 1), dish('b', 5)), category('Vini', dish('rosso', 0, soldOut)), rest[1]!],
    ],
    [false, 'add portions to the stock', [category('Pizze', dish('a', 1), dish('b', 6)), ...rest]],
    [
      false,
      'remove the limit of the stock',
      [category('Pizze', dish('a', 1), dish('b', undefined, { scorta_limite: text('') })), ...rest],
    ],
    [
      false,
      'sell a dish that is marked as sold out',
      [
        category('Pizze', dish('a', 1), dish('b', 5)),
        rest[0]!,
        category('Dolci', dish('torta', 3), dish('crema', 2)),
      ],
    ],
  ])('%s: in the menu, a guest may %s', (expected, _, after) => {
    const before = menuOf(category('Pizze', dish('a', 1), dish('b', 5)), ...rest);
    expect(allows(null, 'update', `${store}/config/comande_menu`, before, menuOf(...after))).toBe(expected);
  });

  it('guests can write only the open order and a few cart IDs into the record of a table', () => {
    const record = (comanda: string, more: Fields = {}) => ({ comanda: text(comanda), ...more });
    const writes = (fields: Fields) => allows(null, 'create', `${store}/tavoli_aperti/a`, {}, fields);
    // The order `open` exists in this store and `gone` does not, so a table can refer only to an
    // order that is there.
    expect(writes(record('open', { invii: list('1') }))).toBe(true);
    expect(writes(record('gone'))).toBe(false);
    expect(writes(record('open', { nota: text('x') }))).toBe(false);
    // Twenty random IDs of 36 characters are accepted. The lists refused next are each too large
    // in one way, one ID of 65,000 characters or 2,000 empty ones, so a limit on the characters
    // alone or on the count alone would let one of them through.
    const names = Array.from({ length: 20 }, () => crypto.randomUUID());
    expect(writes(record('open', { invii: list(...names) }))).toBe(true);
    expect(writes(record('open', { invii: list('z'.repeat(65_000)) }))).toBe(false);
    expect(writes(record('open', { invii: list(...Array(2_000).fill('')) }))).toBe(false);
    expect(writes(record('open', { invii: list(map({})) }))).toBe(false);
  });

  /** Large orders that still fit into one commit. The guests' page splits larger ones into several commits. */
  it.each([
    { limited: 4, categories: 4, lines: 4, tickets: 6 },
    { limited: 4, categories: 1, lines: 4, tickets: 9 },
    { limited: 3, categories: 3, lines: 8, tickets: 7 },
    { limited: 2, categories: 2, lines: 12, tickets: 8 },
    { limited: 0, categories: 0, lines: 20, tickets: 9 },
  ])('guests can send in one commit: %o', ({ limited, categories, lines: count, tickets }) => {
    // The limited dishes are spread evenly, so `limited` must be a multiple of `categories`: 4 in
    // 4 gives one each, 4 in 1 gives four. With no categories the callback does not run, so 0 / 0
    // is not computed. The 30 dishes under Vini keep a stock of 9 in both versions and make the
    // menu long without being sold.
    const menu = (stock: number) =>
      menuOf(
        ...Array.from({ length: categories }, (_, place) =>
          category(`${place}`, ...dishes(stock, limited / categories)),
        ),
        category('Vini', ...dishes(9, 30)),
      );
    // Up to twenty dishes join the two already there, so the cart can reach 22: the limit of 20 in
    // the table above concerns the dishes of a new order.
    const grown = {
      ...order,
      ...added(...lines(count)),
      formula_ayce: map({ Sushi: seats(3, paid), Carne: seats(0) }),
    };
    const large = 'anagrafica_locali/Grande';
    // With `limited` at 0 the menu is left out, because a guest may not write it unchanged. The
    // first row thus sends a menu, an order, a table and six tickets, nine writes in all, and
    // their sums must stay within the limits that a commit has for reads and expressions.
    const costs = [
      ...(limited ? [judge(null, 'update', `${large}/config/comande_menu`, menu(5), menu(4))] : []),
      judge(null, 'update', place, order, grown),
      judge(null, 'create', `${store}/tavoli_aperti/a`, {}, { comanda: text('open') }),
      ...Array.from({ length: tickets }, (_, number) =>
        judge(null, 'create', `${large}/spooler_stampe/abc-${number}`, job(`10.0.0.${number + 1}`)),
      ),
    ];
    expect(costs.every(({ allowed }) => allowed)).toBe(true);
    expect(costs.reduce((sum, { expressions }) => sum + expressions, 0)).toBeLessThan(980);
    expect(costs.reduce((sum, { reads }) => sum + reads, 0)).toBeLessThanOrEqual(20);
  });
});

describe('each role may run only certain queries', () => {
  const participant = new Map([['participants', text('utente@example.com')]]);

  // A query is judged by its conditions, before any document is known. A visitor may read an order
  // at a table, but the list of orders is refused without a condition on `sala`, as takeaway
  // orders could be among the results, and allowed with Interna. For a group query the path is
  // empty. Six groups and seven roles give 42 rows; outside `chat_messages` the `&&` puts `false`
  // into the list, which equals no role, so admin is refused there.
  it.each<
    [
      boolean,
      string,
      string,
      (Partial<Record<'contains' | 'equal', ReadonlyMap<string, Value>> & { group: string }> | undefined)?,
    ]
  >([
    [true, 'utente', 'registri_haccp'],
    [false, 'visitor', 'registri_haccp'],
    [true, 'visitor', 'allergeni_catalogo'],
    [true, 'utente', `${store}/comande_attive`],
    [false, 'visitor', `${store}/comande_attive`],
    [true, 'visitor', `${store}/comande_attive`, { equal: new Map([['sala', text('Interna')]]) }],
    [false, 'visitor', `${store}/comande_attive`, { equal: new Map([['sala', text('ASPORTO')]]) }],
    [true, 'lettore', `${store}/registrazioni`],
    [true, 'lettore', `${store}/config`],
    [false, 'visitor', `${store}/config`],
    [true, 'utente', 'anagrafica_locali'],
    [true, 'receptionist', 'ruoli_utenti'],
    [false, 'utente', 'ruoli_utenti'],
    [false, 'admin', 'accesso_master'],
    [true, 'utente', 'users/uid-utente/documenti'],
    [false, 'utente', 'users/uid-tech/documenti'],
    [true, 'utente', 'chat_private', { contains: participant }],
    [false, 'lettore', 'chat_private', { contains: participant }],
    [false, 'utente', 'chat_private'],
    [true, 'utente', 'chat_private/a_b/messages'],
    [false, 'tech', 'chat_private/a_b/messages'],
    ...['config', 'macchinari', 'chat_messages', 'checklist', 'gas_config', 'olio_config'].flatMap((group) =>
      ROLES.map((role): [boolean, string, string, { group: string }] => [
        ['lettore', 'receptionist', 'superadmin', 'tech', group === 'chat_messages' && 'admin'].includes(
          role,
        ),
        role,
        '',
        { group },
      ]),
    ),
    [false, 'visitor', '', { group: 'macchinari' }],
    [false, 'revoked', '', { group: 'config' }],
    [false, 'tech', '', { group: 'documenti' }],
    [false, 'tech', '', { group: 'registrazioni' }],
  ])('%s: %s may list %s (row %$)', (expected, name, path, shape) => {
    const query = { path, equal: new Map(), contains: new Map(), ...shape };
    expect(guard.query(callers.get(name)!, query, lookup).allowed).toBe(expected);
  });

  it('a manager can query the chats of all stores even if the token has another role', () => {
    const query = { path: '', group: 'chat_messages', equal: new Map(), contains: new Map() };
    // The tokens all say utente, so the token alone could not tell these accounts apart. That
    // admin and receptionist pass shows that this query also takes the role record into account,
    // while `norole` without a role and `revoked` without a record gain nothing from it.
    const allowed = ['admin', 'receptionist', 'utente', 'norole', 'revoked'].filter(
      (name) => guard.query(account(name, { role: 'utente' }), query, lookup).allowed,
    );
    expect(allowed).toEqual(['admin', 'receptionist']);
  });
});
