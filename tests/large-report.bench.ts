/*
 * Fills the database with 300 stores and a month of records, opens the page as a manager and
 * clicks through to printing. Inside the page, a replacement for `window.print` stops the clock,
 * while a timer notes the longest gap between its beats. The times are only logged; what the test
 * checks is the number of printed rows.
 */
import { ACCOUNTS } from './accounts';
import { expect, test } from './fixture';
import { timeFixedWork, timeText } from './load/phone';

// How long the head office of a large company waits for a printed month: 300 stores, 50,000 records.

const KINDS = [
  { type: 'temperature', macchinario: 'Frigo 1', valore: 3.5, esito: '✅ CONFORME', is_edited: true },
  { type: 'temperature', macchinario: 'Frigo 2', valore: 9.5, esito: '⚠️ FUORI RANGE', azione: 'Regolato' },
  { type: 'pulizia', taskNome: 'Cappa', zona: 'Cucina', esito: 'COMPLETATO' },
  {
    type: 'checklist',
    fase: 'APERTURA',
    esito: 'COMPLETED',
    dati: Array.from({ length: 6 }, (_, place) => ({ task: `Controllo ${place}`, esito: 1, tipo: 'check' })),
  },
];

test('how long it takes to prepare the monthly report of 300 stores for printing', async ({
  backstage,
  visit,
}) => {
  // Numbers from 300 on wrap round: machines 7, 307, 607, 907 and 1207 all belong to Store 007, as
  // Frigo 0 to Frigo 4.
  const store = (number: number) => `Store ${String(number % 300).padStart(3, '0')}`;
  // Months count from 0, so this is 1 March. With steps of 50 seconds, record 49,999 falls almost
  // 29 days later, still in March.
  const month = new Date(2026, 2, 1).getTime();
  const off = { active: false };
  const each = <T>(many: number, make: (number: number) => T) =>
    Array.from({ length: many }, (_, number) => make(number));
  await backstage.writeMany([
    ...each(
      300,
      (number) =>
        [`anagrafica_locali/${store(number)}`, { type: 'fisso', creato_il: new Date(2026, 0) }] as never,
    ),
    // The stores have no phases: otherwise the page would first record the missed ones.
    ...each(
      300,
      (number) =>
        [
          `anagrafica_locali/${store(number)}/config/turni`,
          { APERTURA: off, TURNO: off, CHIUSURA: off },
        ] as never,
    ),
    ...each(
      1500,
      (number) =>
        [
          `anagrafica_locali/${store(number)}/macchinari/${number}`,
          { name: `Frigo ${Math.floor(number / 300)}`, type: 'freddo', min: 0, max: 4 },
        ] as never,
    ),
    ...each(
      50_000,
      (number) =>
        [
          `registri_haccp/${number}`,
          {
            locale: store(number),
            operatore: 'anna',
            timestamp: month + number * 50_000,
            ...KINDS[number % 4],
          },
        ] as never,
    ),
  ]);

  await backstage.write(`ruoli_utenti/${ACCOUNTS.manager}`, { privacyAccepted: true });
  const page = await visit('manager');
  await page.locator('#sa-welcome-message-zone li').first().waitFor();
  await timeFixedWork(page);
  const measured = await page.evaluate(async () => {
    let longest = 0;
    let last = performance.now();
    // A beat cannot run while other code holds the page's thread, so a block of 400 ms shows up as
    // a gap of about that length.
    const beat = setInterval(() => {
      longest = Math.max(longest, performance.now() - last);
      last = performance.now();
    }, 10);
    const began = performance.now();
    const ready = new Promise<number>((done) => {
      // Must be replaced before the click, whose handlers run at once.
      window.print = () => done(performance.now() - began);
    });
    document.querySelectorAll<HTMLElement>('#sa-welcome-message-zone .btn:last-child')[2]!.click();
    const time = await ready;
    clearInterval(beat);
    return { time, longest };
  });
  console.log(
    `\nA month on paper ${timeText(measured.time)}   aim: 10000 ms; the page busy for ${timeText(measured.longest)} at most\n`,
  );
  // Guards against a good time that was reached by printing only part of the month.
  expect(await page.locator('#print-content tbody tr').count()).toBe(50_000);
});
