import { expect, test } from 'vitest';
import { type Category, menuFrom } from '../ordering/menu';
import { linesFrom, type OrderLine } from '../ordering/order';
import { mergedLines, slipsOf } from '../ordering/sending';
import { CODES, printersFrom } from '../ordering/tickets';
import { billTicket } from './bill-ticket';
import { courseCallTicket, customerAndTime, kitchenTicket } from './kitchen-tickets';
import type { PrintJob, TicketNote } from './print-job';
import { billJob, stationJobs } from './print-jobs';

const HEADER = { sala: 'Veranda', tavolo: '4', data: '5/1/2025 09:05', operatore: 'anna', note: '' };
const TILL = { name: 'Cassa', ip: '10.0.0.9', partite: ['cassa'] };

const dough = { id_catalogo: 'custom_1', nome: 'Integrale', prezzo: 1 };
const ham = { id_catalogo: 'ham', nome: 'Prosciutto di Parma', prezzo: 2.5 };

/** The readable text of a ticket, without the printer codes. */
const onPaper = (ticket: string) =>
  Object.values(CODES).reduce((text, code) => text.replaceAll(code, ''), ticket);

/** Replaces the printer codes in a ticket's text by their names. */
const withCodes = (ticket: string) =>
  Object.entries(CODES).reduce((text, [name, code]) => text.replaceAll(code, `<${name}>`), ticket);

function station(
  lines: object[],
  header: Partial<PrintJob['header']> = {},
  type: PrintJob['type'] = 'comanda',
) {
  const printout = { type, header: { ...HEADER, ...header }, lines: linesFrom(lines) };
  return stationJobs(printout, [{ ...TILL, partite: ['cucina'] }], [])[0]!;
}

function bill(lines: object[], note: Partial<TicketNote> = {}, type: PrintJob['type'] = 'preconto') {
  const header = { ...HEADER, locale: 'TRATTORIA', note: JSON.stringify(note) };
  return billTicket(billJob({ type, header, lines: linesFrom(lines) }, TILL));
}

test('a kitchen ticket lists the dishes course by course', () => {
  const dishes = [
    { nome: 'Tiramisù 🍰', qty: 1, uscita: 2 },
    {
      nome: 'Margherita',
      qty: 2,
      note: 'senza Basilico |  ben cotta | ',
      extra_aggiunti: [ham, dough],
    },
  ];
  const ticket = kitchenTicket(station(dishes));
  expect(onPaper(ticket)).toBe(`TAVOLO 4
Sala: Veranda
--------------------------------

-- PORTATA 1 --
2x Margherita
   >>> INTEGRALE <<<
   --- SENZA BASILICO
   +++ PROSCIUTTO DI PARMA
   *** BEN COTTA ***

-- PORTATA 2 --
1x Tiramisu'


Data: 5/1/2025 09:05
Op: anna




`);
  expect(withCodes(ticket)).toMatch(
    /^<reset><buzzer><centre><bold><large>TAVOLO 4<plain><normal>\n<centre>Sala.*\n-+\n\n<centre><bold>-- PORTATA 1 --<plain>\n<left><tall><bold>2x Margherita<plain><normal>\n/,
  );
  expect(withCodes(ticket)).toMatch(/\n\n\n<left>Data: .*\nOp: anna\n{5}<cut>$/);
});

test('if important characters of a note cannot be printed, the ticket says to read the screen', () => {
  const notes: [note: string, onPaper: string, isCut: boolean][] = [
    ['Caffè corretto, perché no', "CAFFE' CORRETTO, PERCHE' NO", false],
    ['l’ultimo a −2 °C – subito ✅', "L'ULTIMO A -2 C - SUBITO", false],
    ['ohne Nüße!', 'OHNE NUSSE!', false],
    ['对花生过敏 !', '!', true],
    ['аллергия: орехи (nuts)', ':       (NUTS)', true],
    ['🚫 noci', 'NOCI', true],
    ['allergica 🥜', 'ALLERGICA', true],
    ['✗ noci', 'NOCI', true],
    ['ben cotta, grazie 🙏🏻❤️', 'BEN COTTA, GRAZIE', false],
  ];
  for (const [note, text, isCut] of notes) {
    const ticket = onPaper(kitchenTicket(station([{ nome: 'Pizza 🍕', note }])));
    expect(ticket, note).toContain(
      `1x Pizza\n   *** ${text} ***\n${isCut ? '   NOTA: LEGGI SULLO SCHERMO\n' : '\n'}`,
    );
  }
});

test('the ticket for a changed dish shows the dish before and after the change', () => {
  const pasta = { id: 'pasta', nome: 'Pasta' };
  const [nuts, milk, eggs, plain] = linesFrom([
    { ...pasta, note: 'allergico alle noci' },
    { ...pasta, note: 'allergico al latte' },
    { ...pasta, note: 'allergico alle uova', uscita: 2 },
    pasta,
  ]) as [OrderLine, OrderLine, OrderLine, OrderLine];
  const changes = [
    [eggs, '-- PORTATA 2 --\nPRIMA (PORTATA 1): 1x Pasta', '   *** ALLERGICO ALLE UOVA ***\n'],
    [plain, '-- PORTATA 1 --\nPRIMA: 1x Pasta', ''],
  ] as const;
  for (const [now, before, note] of changes) {
    const order = { carrello: [nuts, milk], uscite_smarcate: {}, uscite_consegnate: {} };
    const slips = slipsOf(mergedLines([nuts, now], order.carrello, [], order), []);
    expect(slips).toMatchObject([{ says: 'MODIFICA' }]);
    expect(onPaper(kitchenTicket(station(slips[0]!.lines)))).toContain(
      `${before}\n   *** ALLERGICO AL LATTE ***\nADESSO:\n1x Pasta\n${note}\n\nData`,
    );
  }
});

test('if the printer cannot print a name, the ticket says to read it on the screen', () => {
  const hint = '   NOTA: LEGGI SULLO SCHERMO\n';
  expect(onPaper(courseCallTicket(station([{ nome: '宫保鸡丁' }], {}, 'chiamata')))).toContain(
    `1x \n${hint}`,
  );
  const customer = { sala: 'ASPORTO', tavolo: '王伟 - 20:15' };
  expect(onPaper(kitchenTicket(station([{ nome: 'Pizza' }], customer)))).toContain(`\n${hint}Ore: 20:15\n`);
  const bag = bill([{ nome: 'Pizza' }], { isAsporto: true, clienteNome: '王伟' });
  expect(onPaper(bag)).toContain(`Cliente: \n${hint}`);
});

test('the ticket that tells a station to start a course lists dishes without their details', () => {
  const note = JSON.stringify({ numeroUscita: 2 });
  const job = station([{ nome: 'Tagliata', qty: 3, note: 'al sangue', uscita: 2 }], { note }, 'chiamata');
  expect(withCodes(courseCallTicket(job))).toBe(
    `<reset><buzzer><buzzer><centre><bold><large>>>> CHIAMATA <<<
<plain><normal><centre><bold><tall>AVANTI PORTATA 2
<plain><normal>--------------------------------
<centre><bold><large>TAVOLO 4<plain><normal>
<centre>Sala: Veranda
--------------------------------
<left><bold>3x Tagliata<plain>


<left>Op: anna
Data: 5/1/2025 09:05




<cut>`,
  );
});

test('the label of a takeaway is divided into name and time, even if the name contains dashes', () => {
  const cases: [label: string, name: string, time: string | undefined][] = [
    ['Rossi - 20:15', 'Rossi', '20:15'],
    ['Rossi - 20:15 (24/12)', 'Rossi', '20:15 (24/12)'],
    ['GLOVO - #49A2 - 20:15', 'GLOVO - #49A2', '20:15'],
    ['GLOVO - #49A2', 'GLOVO', '#49A2'],
    ['Al Banco', 'Al Banco', undefined],
  ];
  for (const [label, name, time] of cases) expect(customerAndTime(label), label).toEqual({ name, time });
  const ticket = onPaper(
    kitchenTicket(station([{ nome: 'Pizza' }], { sala: 'ASPORTO', tavolo: `${'x'.repeat(30)} - 20:15` })),
  );
  expect(ticket).toMatch(/^x{22}\nOre: 20:15\nSala: ASPORTO\n/);
});

test('a pre-bill aligns all prices, and includes the covers', () => {
  const lines = [
    { nome: 'Pizza', prezzo: 8.5, qty: 1, note: 'senza basilico fresco', extra_aggiunti: [ham, dough] },
    { nome: 'Spaghetti allo scoglio', prezzo: 7, qty: 2 },
  ];
  const ticket = bill(lines, { nomeAzienda: 'Da Gino Srl', copertiQuantita: 4, copertoCostoUnitario: 2 });
  expect(onPaper(ticket)).toBe(`DA GINO SRL

PRE-CONTO NON FISCALE
--------------------------------
       DA PAGARE IN CASSA       
--------------------------------

Sala:   Veranda
Tavolo: 4
Op:     anna
Data:   5/1/2025 09:05
--------------------------------

1x Pizza                Eur 8.50
  - senza basilico fresco
  Integrale          (+Eur 1.00)
  + Prosciutto di .. (+Eur 2.50)
2x Spaghetti allo sc.. Eur 14.00

4x COPERTO              Eur 8.00

--------------------------------
TOTALE  Eur 30.50

Grazie e Arrivederci!




`);
  expect(withCodes(ticket)).toMatch(
    /^<reset><centre><bold><tall>DA GINO SRL\n\n<normal><plain>PRE-CONTO.*\n<right><tall><bold>TOTALE {2}Eur 30\.50\n\n<normal><plain><centre>Grazie e Arrivederci!\n{5}<cut>$/s,
  );
});

test('on a pre-bill, no line with a price is wider than the paper', () => {
  const prices = [9.5, 10, 100, 12345.6];
  const lines = prices.map((prezzo) => ({
    nome: 'Fiorentina di chianina alla brace',
    prezzo,
    extra_aggiunti: [{ ...ham, prezzo }],
  }));
  const rows = onPaper(bill(lines, { copertiQuantita: 9, copertoCostoUnitario: 20 })).split('\n');
  expect(rows.filter((row) => row.length > 32)).toEqual([]);
  expect(rows.filter((row) => /Eur/.test(row))).toHaveLength(10);
});

test('a dish with a negative price does not reduce the bill', () => {
  expect(
    onPaper(
      bill([
        { nome: 'Pizza', prezzo: 8 },
        { nome: 'Sconto', prezzo: -8 },
      ]),
    ),
  ).toContain('TOTALE  Eur 8.00');
});

test('a bill shows what is paid and what is due', () => {
  const takeaway = { isAsporto: true, titoloAsporto: '🛵 CONSEGNA A DOMICILIO', clienteNome: 'Rossi' };
  const cases: [note: Partial<TicketNote>, says: string][] = [
    [{}, '       DA PAGARE IN CASSA       \n'],
    [
      { totaleGiaPagato: 6, totaleDaSaldare: 4 },
      " GIA' PAGATO ONLINE: Eur 6.00\n DA SALDARE:         Eur 4.00\n",
    ],
    [{ totaleGiaPagato: 10, totaleDaSaldare: 0 }, '   TUTTO SALDATO ONLINE         \n'],
    [
      { ...takeaway, totaleGiaPagato: 6, totaleDaSaldare: 4 },
      " GIA' PAGATO: Eur 6.00\n DA SALDARE:  Eur 4.00\n",
    ],
    [{ ...takeaway, totaleGiaPagato: 10 }, '       TUTTO SALDATO            \n'],
    [{ ...takeaway, statoPagamento: 'pagato' }, '       TUTTO SALDATO            \n'],
    [{ ...takeaway, statoPagamento: 'da_pagare' }, '       DA PAGARE IN CASSA       \n'],
    [
      { totaleGiaPagato: 6, totaleDaSaldare: 4 },
      "\nTotale Lordo           Eur 10.00\nGia' Pagato           - Eur 6.00\n\nDA SALDARE  Eur 4.00\n",
    ],
    // If anything was paid at the till, the bill does not call the payment "ONLINE".
    [
      { pagatoInCassa: true, totaleGiaPagato: 6, totaleDaSaldare: 4 },
      " GIA' PAGATO: Eur 6.00\n DA SALDARE:  Eur 4.00\n",
    ],
    [{ pagatoInCassa: true, totaleGiaPagato: 10 }, '       TUTTO SALDATO            \n'],
    [{ totaleGiaPagato: 12, totaleDaSaldare: 0, daRestituire: 2 }, '\nDA RESTITUIRE  Eur 2.00\n'],
    [
      { copertiQuantita: 2, copertoCostoUnitario: 1.5, copertoPagato: true },
      '\n2x (V) COPERTO          Eur 3.00\n',
    ],
  ];
  for (const [note, says] of cases)
    expect(onPaper(bill([{ nome: 'Pizza', prezzo: 10 }], note)), JSON.stringify(note)).toContain(says);
});

test('a delivery ticket contains the address', () => {
  const ticket = onPaper(
    bill([{ nome: 'Pizza', prezzo: 10 }], {
      isAsporto: true,
      titoloAsporto: '🛵 CONSEGNA A DOMICILIO',
      orarioRitiro: '20:15',
      clienteNome: 'Rossi',
      clienteTelefono: '333 1234567',
      indirizzoVia: 'Via Roma 1',
      indirizzoPiano: '3',
      copertiQuantita: 1,
      copertoCostoUnitario: 2,
    }),
  );
  expect(ticket).toContain('\nCONSEGNA A DOMICILIO\n  20:15  \n\n-');
  expect(ticket).toContain('Cliente: Rossi\nTelefono: 333 1234567\n');
  expect(ticket).toContain(`TOTALE  Eur 10.00

--------------------------------
DATI DI CONSEGNA
Indirizzo: Via Roma 1
Piano: 3
--------------------------------

Grazie`);
});

test('remarks are printed in full, so that equal dishes can be told apart', () => {
  const lines = ['noci', 'arachidi'].map((nuts) => ({ nome: 'Pad Thai', note: `allergica alle ${nuts}` }));
  for (const type of ['preconto', 'comanda_cliente'] as const)
    expect(onPaper(bill(lines, { isAsporto: true }, type))).toMatch(
      /alle noci\n1x Pad Thai.*alle arachidi\n/s,
    );
});

test('the printed order summary for guests shows no prices', () => {
  const lines = [{ nome: 'Pizza con un nome che non ha mai fine', prezzo: 9, extra_aggiunti: [ham] }];
  const copy = onPaper(bill(lines, { copertiQuantita: 2 }, 'comanda_cliente'));
  expect(copy).toContain(`TRATTORIA\n\nECCO COS'HAI ORDINATO\n${'-'.repeat(32)}\nSala:   Veranda\n`);
  expect(copy).toContain('\n1x Pizza con un nome che non h..\n  + Prosciutto di P..');
  expect(copy).toContain(`\n\n2x COPERTO\n\n${'-'.repeat(32)}\n\nBUON APPETITO!\n`);
  expect(copy).not.toContain('Eur');
});

test('a station without a printer uses that of another; dishes without a station are not printed', () => {
  const menu: Category[] = menuFrom([
    { nome: 'Pizze', partita: 'pizzeria', prodotti: [{ id_catalogo: 'pizza' }] },
    { nome: 'Vini', partita: 'nessuna', prodotti: [{ id_catalogo: 'vino' }] },
    { nome: 'Bar', partita: 'bar', prodotti: [{ id_catalogo: 'acqua' }] },
  ]);
  const lines = linesFrom(['vino', 'acqua', 'pizza', 'pasta', 'acqua'].map((id) => ({ id, nome: id })));
  const cases: [printers: object[], tickets: string[]][] = [
    [
      [
        { ip: '1', partite: ['cucina'] },
        { ip: ' 2 ', partite: [' Bar ', 'pizzeria'] },
      ],
      ['2 acqua acqua', '2 pizza', '1 pasta'],
    ],
    [
      [
        { ip: '1', partite: ['cassa'] },
        { ip: '2', partite: ['cucina'] },
      ],
      ['2 acqua acqua', '2 pizza', '2 pasta'],
    ],
    [[{ ip: '1', partite: ['cassa'] }], ['1 acqua acqua', '1 pizza', '1 pasta']],
    [[{ partite: ['cucina'] }, { ip: '2', partite: ['bar'] }], ['2 acqua acqua']],
  ];
  for (const [lista, tickets] of cases) {
    const jobs = stationJobs({ type: 'comanda', header: HEADER, lines }, printersFrom({ lista }), menu);
    const told = jobs.map(({ printerIp, items }) => [printerIp, ...items.map(({ nome }) => nome)].join(' '));
    expect(told, JSON.stringify(lista)).toEqual(tickets);
  }
});

test('a station without a kitchen display can still have a printer', () => {
  const menu = menuFrom([{ nome: 'Focacce', partita: 'Forno', prodotti: [{ id_catalogo: 'focaccia' }] }]);
  const printout = { type: 'comanda', header: HEADER, lines: linesFrom([{ id: 'focaccia' }]) } as const;
  const lista = [
    { ip: '1', partite: ['cucina'] },
    { ip: '2', partite: ['FORNO'] },
  ];
  expect(stationJobs(printout, printersFrom({ lista }), menu).map(({ printerIp }) => printerIp)).toEqual([
    '2',
  ]);
});
