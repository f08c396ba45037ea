/*
 * Fills a month and a store with records, then lets a colleague keep writing readings while the
 * technician's console exports or resets. `beside` runs both at once, times each write and adds a
 * line to `lines`, which is printed at the end. Its first call runs with nothing else going on and
 * gives the figures to compare the others with. The export and the reset have to succeed, but no
 * limit is set for the waits.
 */
import { PASSWORD, STAFF } from './accounts';
import { openBackstage } from './backstage';
import { expect, STORE, STORE_NAME, test } from './fixture';
import { timeFixedWork, timeText } from './load/phone';
import { dialogText, pressDialogButton } from './steps';

// How long others wait while the technician exports a month of 200,000 records, and then resets a store that has 50,000.

const numbers = (many: number) => Array.from({ length: many }, (_, number) => number);

test('measures how long colleagues wait for a save during an export and a reset', async ({
  address,
  backstage,
  openOffice,
  visit,
}) => {
  test.setTimeout(900_000);
  const now = new Date();
  // The first day of last month. 200,000 records, 12 seconds apart, span 27.8 days, so they fit
  // even into February.
  const month = new Date(now.getFullYear(), now.getMonth() - 1, 1).getTime();
  await backstage.write(STORE, { type: 'fisso' });
  await backstage.hire(STAFF.utente, { role: 'utente' });
  await backstage.writeMany(
    numbers(200_000).map((number) => [
      `registri_haccp/${number}`,
      {
        type: 'temperature',
        locale: number % 10 ? `Store ${number % 300}` : STORE_NAME,
        timestamp: month + number * 12_000,
        operatore: 'anna',
        esito: '✅ CONFORME',
        macchinario: 'Frigo',
        valore: 3,
      },
    ]),
  );
  // Every tenth record above belongs to the store, which makes 20,000. These 30,000 bring it to
  // the 50,000 that the reset deletes.
  await backstage.writeMany(
    numbers(30_000).map((number) => [`${STORE}/registrazioni/${number}`, { temperatura: 3, timestamp: now }]),
  );

  const [technician] = await Promise.all([visit('technician'), openOffice('VISTA GENERALE')]);
  await timeFixedWork(technician);
  const colleague = await openBackstage(address, STAFF.utente);
  const lines: string[] = [];
  /** Writes readings as a colleague until `work` is done, and reports how long the writes took. */
  const beside = async (what: string, work: Promise<unknown>) => {
    const began = Date.now();
    let isDone = false;
    // `finally` also ends the loop when the work fails, and `await done` then throws its error.
    const done = work.finally(() => {
      isDone = true;
    });
    const waits: number[] = [];
    while (!isDone) {
      const asked = performance.now();
      await colleague.write(`anagrafica_locali/Bar/registrazioni/${asked}`, { temperatura: 3 });
      waits.push(performance.now() - asked);
      await new Promise((next) => setTimeout(next, 100));
    }
    await done;
    waits.sort((one, other) => one - other);
    // With 101 sorted waits, the shares 0.5, 0.95 and 1 pick the indexes 50, 95 and 100. The loop
    // writes at least once, so the list is never empty.
    const at = (share: number) => timeText(waits[Math.floor((waits.length - 1) * share)]!);
    lines.push(
      `  ${what.padEnd(20)}${timeText(Date.now() - began)}; a write meanwhile: half ${at(0.5)}, 95 % ${at(0.95)}, longest ${at(1)}`,
    );
  };

  await beside('nothing else', new Promise((done) => setTimeout(done, 5000)));
  await technician.getByRole('button', { name: 'Apri Console di Controllo' }).click();
  await technician.getByRole('button', { name: 'TOOLS' }).click();
  await technician.getByLabel('Target Operativo').selectOption('ALL');
  // Local midnight on the first can still be the month before in UTC, which `toISOString` uses.
  // Adding one day, 864e5 milliseconds, avoids that.
  await technician.locator('#export-month').fill(new Date(month + 864e5).toISOString().slice(0, 7));
  const outcome = technician.waitForEvent('dialog', { timeout: 0 });
  technician.on('dialog', (box) => box.accept());
  await technician.getByRole('button', { name: 'Esporta CSV' }).click();
  await beside('export of 200,000', outcome);
  expect((await outcome).message()).toContain('successo');

  await technician.getByLabel('Target Operativo').selectOption(STORE_NAME);
  await technician.getByRole('button', { name: 'Factory Reset' }).click();
  await pressDialogButton(technician, 'Conferma');
  await technician.locator('#wipe-pass-input').fill(PASSWORD);
  await technician.getByRole('button', { name: 'WIPE DATA' }).click();
  // Measuring starts once the progress shows the total, so the password check is left out.
  await expect(dialogText(technician)).toContainText(/\d \/ 50\.\d+/);
  await beside(
    'reset of 50,000',
    dialogText(technician).filter({ hasText: 'azzerati con successo' }).waitFor({ timeout: 600_000 }),
  );
  await colleague.close();
  console.log(lines.join('\n'));
});
