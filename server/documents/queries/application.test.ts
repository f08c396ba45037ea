import { readdirSync, readFileSync } from 'node:fs';
import { deleteApp, initializeApp } from 'firebase/app';
import {
  collection,
  getDocs,
  getFirestore,
  orderBy,
  query,
  type WhereFilterOp,
  where,
} from 'firebase/firestore/lite';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { openDatabase } from '../../database';
import { PROJECT } from '../../project';
import { openToAll } from '../samples';
import { openDocuments } from '../store';
import { parseQuery } from './parse-query';

// A query without its composite index fails on a real project, and here, only when somebody opens the screen. So each
// query of the application that has a condition or an order stands in this list, and is asked once.

type Asked = [
  from: string,
  where: [field: string, operator: WhereFilterOp][],
  orderBy?: [field: string, direction: 'asc' | 'desc'],
];

const period: Asked[1] = [
  ['timestamp', '>='],
  ['timestamp', '<='],
];

const lastChange: Asked[1] = [
  ['timestamp_ultimo_agg', '>='],
  ['timestamp_ultimo_agg', '<='],
];

/** By the file that asks. */
const QUERIES: Record<string, Asked[]> = {
  'gasoil/delivery-record.ts': [['anagrafica_locali/Bar/gas_carichi', [['tipo_gas', '==']]]],
  'gasoil/line-record.ts': [['anagrafica_locali/Bar/gas_sostituzioni', [], ['timestamp', 'desc']]],
  'cleaning/cleaning-record.ts': [
    [
      'registri_haccp',
      [
        ['locale', '=='],
        ['type', '=='],
        ['timestamp', '>='],
      ],
      ['timestamp', 'desc'],
    ],
    ['registri_haccp', [['locale', '=='], ['type', '=='], ...period], ['timestamp', 'desc']],
    ['registri_haccp', [['locale', '=='], ['type', '=='], ...period]],
    [
      'registri_haccp',
      [
        ['locale', '=='],
        ['type', '=='],
        ['timestamp', '>='],
      ],
    ],
    [
      'registri_haccp',
      [
        ['type', '=='],
        ['timestamp', '>='],
      ],
    ],
  ],
  'cleaning/swab-record.ts': [
    [
      'registri_haccp',
      [
        ['locale', '=='],
        ['type', '=='],
      ],
    ],
  ],
  'goods/product-record.ts': [['global_products', [['code', '==']]]],
  'goods/waste/waste-record.ts': [['anagrafica_locali/Bar/scarti_log', [], ['timestamp', 'desc']]],
  'goods/receipt-record.ts': [
    ['anagrafica_locali/Bar/merci', [['timestamp', '>=']], ['timestamp', 'desc']],
    ['anagrafica_locali/Bar/merci', period, ['timestamp', 'desc']],
    ['anagrafica_locali/Bar/merci', period],
  ],
  'readings/buffet/buffet-register.ts': [
    ['registri_haccp', [['locale', '=='], ['type', '=='], ...period], ['timestamp', 'desc']],
  ],
  'readings/buffet/exposure-record.ts': [['anagrafica_locali/Bar/buffet', [['stato', '==']]]],
  'readings/oil-notice-record.ts': [
    [
      'anagrafica_locali/Bar/avvisi_pendenti',
      [
        ['risolto', '=='],
        ['tipo', '=='],
      ],
    ],
  ],
  'readings/register/reading-source.ts': [
    ['anagrafica_locali/Bar/registrazioni', period, ['timestamp', 'desc']],
    ['anagrafica_locali/Bar/registrazioni', period],
  ],
  'readings/reading-record.ts': [
    ['anagrafica_locali/Bar/registrazioni', [['macchinario', '=='], ...period], ['timestamp', 'asc']],
  ],
  'signin/store-picker.ts': [['registri_haccp', [['timestamp', '>=']]]],
  'staff/personal-document-record.ts': [['users/anna/documenti', [], ['timestamp', 'desc']]],
  'tickets/actions.ts': [['ruoli_utenti', [['role', '==']]]],
  'tickets/ticket-record.ts': [
    ['ticket_nc', [['stato_ticket', 'in']]],
    [
      'ticket_nc',
      [
        ['stato_ticket', 'in'],
        ['locale', '=='],
      ],
    ],
    [
      'ticket_nc',
      [
        ['manutentore_assegnato', '=='],
        ['stato_ticket', 'in'],
      ],
    ],
    ['ticket_nc', lastChange],
    ['ticket_nc', [['stato_ticket', '=='], ...lastChange]],
  ],
  'workflow/archive/checklist-view.ts': [['anagrafica_locali/Bar/checklist', period, ['timestamp', 'desc']]],
  'workflow/archive/day-log.ts': [['registri_haccp', [['locale', '=='], ...period]]],
  'workflow/checklist-record.ts': [['anagrafica_locali/Bar/checklist', period]],
  'workflow/lost-phase-record.ts': [['anagrafica_locali/Bar/checklist', [['fase', '=='], ...period]]],
  'workflow/signing/phase-sources.ts': [['anagrafica_locali/Bar/registrazioni', [['timestamp', '>=']]]],
};

const documents = openDocuments({
  database: openDatabase(':memory:'),
  indexes: JSON.parse(readFileSync('firestore.indexes.json', 'utf8')),
  guard: openToAll,
});
const app = initializeApp({ projectId: PROJECT, apiKey: 'local' });

beforeAll(() => {
  // Takes the place of the network under the client package.
  vi.stubGlobal('fetch', async (address: string, { body }: { body: string }) => {
    const parent = decodeURIComponent(new URL(address).pathname).slice('/v1/'.length, -':runQuery'.length);
    await documents.run(parseQuery(parent, JSON.parse(body).structuredQuery));
    return Response.json([]);
  });
});
afterAll(async () => {
  await deleteApp(app);
  vi.unstubAllGlobals();
});

const asked = Object.entries(QUERIES).flatMap(([file, queries]) =>
  queries.map((one, index): [string, Asked] => [`${file}, ${index + 1}`, one]),
);

test.each(asked)('has its index: %s', async (_, [from, conditions, order]) => {
  const constraints = [
    ...conditions.map(([field, operator]) => where(field, operator, operator === 'in' ? [1, 2] : 1)),
    ...(order ? [orderBy(...order)] : []),
  ];
  await getDocs(query(collection(getFirestore(app), from), ...constraints));
});

test('no file with a query is missing in this list', () => {
  const GENERAL = ['ground/bulk.ts', 'ground/selection.ts'];
  const asking = readdirSync('app', { recursive: true, encoding: 'utf8' })
    .map((file) => file.replaceAll('\\', '/'))
    .filter((file) => /(?<!\.test)\.ts$/.test(file) && !GENERAL.includes(file))
    .filter((file) => /\borderBy\b|\bwhere(\(|:| \})/.test(readFileSync(`app/${file}`, 'utf8')));
  expect(asking.sort()).toEqual(Object.keys(QUERIES).sort());
});
