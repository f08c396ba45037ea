/*
 * Seeds one store with a signed, a missed and an old checklist phase, and follows them from the
 * archive list to the detailed day log. In between, the missed phase is justified twice through a
 * global function of the page. The justification has to reach two records, the store's own and the
 * one in `registri_haccp`, and the second attempt must leave the first reason on screen.
 */
import { expect, STORE, STORE_NAME, test } from './fixture';
import { dialogText, pressDialogButton } from './steps';

test("the archive lists a store's phases, and keeps the first reason given for a missed phase", async ({
  backstage,
  workIn,
}) => {
  // Months count from 0, so 2 is March and the date agrees with `2026-03-24` in the record names.
  const timestamp = new Date(2026, 2, 24, 15);
  const lost = { fase: 'TURNO', is_lost: true, giustificata: false };
  // Paths without a leading slash end up below the store, where the test later reads them with
  // `STORE`. The slash puts the register record at the top level.
  const page = await workIn(
    [],
    {
      'checklist/signed': {
        fase: 'APERTURA',
        email: 'anna@example.com',
        timestamp,
        checklist: { Luci: true, Gas: { status: false, note: 'Valvola rotta' } },
      },
      'checklist/LOST_TURNO_2026-03-24': { ...lost, timestamp },
      'checklist/old': { fase: 'SOSTA', timestamp, note: { _$litType$: 1 } },
      '/registri_haccp/LOST_Trattoria_TURNO_2026-03-24': {
        ...lost,
        type: 'checklist',
        locale: STORE_NAME,
        timestamp: timestamp.getTime(),
        dati: [{ task: 'Controllo Workflow', esito: 0 }],
      },
      'config/turni': { APERTURA: { start: 7, end: 11, attivo_dal: timestamp.getTime() } },
      'config/checklist': { TURNO: [{ text: 'Piano', type: 'standard' }] },
    },
    { role: 'admin', at: timestamp },
  );
  await page.locator('#tab-registro').click();
  await page.locator('#btn-reg-check').click();
  const row = (phase: string) => page.locator('#checklist-records li', { hasText: phase });
  await expect(row('APERTURA')).toContainText('ANOMALIE');
  await expect(row('APERTURA')).toContainText('Motivo: Valvola rotta');
  await expect(row('TURNO')).toContainText('PERSA');
  // This record has no `email`, so a general name stands in for the person. Its `note` is an
  // object instead of text, and the row must appear all the same.
  await expect(row('SOSTA')).toContainText('👤 Operatore');

  // The function below reads the reason from an input field. None of the screens has this field, so the test adds it.
  await page.evaluate(() => {
    const reason = document.createElement('input');
    reason.id = 'giustifica-LOST_TURNO_2026-03-24';
    // The blanks must be trimmed: the row is expected to show the reason directly between its
    // quotation marks.
    reason.value = ' Sciopero ';
    document.body.append(reason);
    (globalThis as unknown as Named).salvaGiustificazione('LOST_TURNO_2026-03-24', 'TURNO', '');
  });
  await expect(dialogText(page)).toContainText('La fase è stata giustificata');
  await pressDialogButton(page);
  await expect(row('TURNO')).toContainText('Giustificata da boss: "Sciopero"');
  const justified = { giustificata: true, giustificata_da: 'boss' };
  expect(await backstage.read(`${STORE}/checklist/LOST_TURNO_2026-03-24`)).toMatchObject(justified);
  expect(await backstage.read('registri_haccp/LOST_Trattoria_TURNO_2026-03-24')).toMatchObject({
    ...justified,
    note: 'Sciopero',
    esito: 'GIUSTIFICATA',
  });

  // A second justification does not replace the first reason.
  await page.evaluate(() => {
    (document.getElementById('giustifica-LOST_TURNO_2026-03-24') as HTMLInputElement).value = 'Ferie';
    (globalThis as unknown as Named).salvaGiustificazione('LOST_TURNO_2026-03-24', 'TURNO', '');
  });
  await expect(dialogText(page)).toContainText('già stata giustificata da boss');
  await pressDialogButton(page);
  await expect(row('TURNO')).toContainText('"Sciopero"');

  await page.evaluate(
    (store) => void (globalThis as unknown as Named).openLocaleChecklist(store),
    STORE_NAME,
  );
  // Only TURNO has a register record. Its single task has `esito: 0`, so 0 of 1 tasks gives 0%,
  // and the phases without a record show N/D.
  await expect(page.locator('.day-log-phase')).toContainText(['N/D', '0% Comp.', 'N/D']);
  await page.getByRole('button', { name: 'Vedi Log Dettagliato' }).click();
  await expect(page.locator('#day-log-records')).toContainText('❌ Controllo Workflow');
});

interface Named {
  salvaGiustificazione(record: string, phase: string, moment: string): void;
  openLocaleChecklist(store: string): void;
}
