/*
 * The tests call the page's own alert, confirm and prompt functions, which the page puts on
 * `globalThis`. Each test starts dialogs inside the page and keeps their promises there in
 * `answers`. It then acts on the `#sys-modal` box from outside, with keys or clicks, and reads
 * `answers` back to compare the results. Because dialogs queue up, the order in which they are
 * started decides which one a key press reaches.
 */
import type { Page } from '@playwright/test';
import { expect, test } from './fixture';

interface Dialogs {
  showCustomAlert(message: string, title?: string): Promise<void>;
  showCustomConfirm(message: string): Promise<boolean>;
  showCustomPrompt(message: string, placeholder?: string): Promise<string | null>;
  /**
   * Set by the tests, not by the application: it keeps the promises in the page between two
   * `evaluate` calls.
   */
  answers: Promise<unknown[]>;
}

const modal = (page: Page) => page.locator('#sys-modal');
/**
 * `evaluate` waits for the promise it gets, so call this only after every stored dialog has been
 * answered.
 */
const answers = (page: Page) => page.evaluate(() => (globalThis as unknown as Dialogs).answers);

test('dialogs opened at the same time appear one after the other, and work with the keyboard', async ({
  visit,
}) => {
  const page = await visit();
  await page.waitForFunction(() => 'showCustomAlert' in globalThis);
  await page.locator('#email').focus();
  await page.evaluate(() => {
    const dialogs = globalThis as unknown as Dialogs;
    // The function returns nothing, so `evaluate` ends at once. Returning the promise would block
    // the test before it could press a key.
    dialogs.answers = Promise.all([
      dialogs.showCustomConfirm('Prima <b>domanda</b>'),
      dialogs.showCustomPrompt('Seconda', 'un segnaposto'),
      dialogs.showCustomPrompt('Terza'),
      dialogs.showCustomPrompt('Quarta'),
      dialogs.showCustomAlert('Quinta', ''),
    ]);
  });

  await expect(modal(page).locator('b')).toHaveText('domanda');
  // There are two buttons and three presses: the third returns to "Conferma", so Tab stays inside
  // the dialog.
  for (const focused of ['Conferma', 'Annulla', 'Conferma']) {
    await page.keyboard.press('Tab');
    await expect(modal(page).getByRole('button', { name: focused })).toBeFocused();
  }
  await page.keyboard.press('Enter');

  await expect(page.locator('#sys-modal-title')).toHaveText('Inserimento');
  await expect(modal(page).getByPlaceholder('un segnaposto')).toBeFocused();
  await page.keyboard.type('  trenta gradi ');
  await page.keyboard.press('Enter');
  await expect(modal(page)).toContainText('Terza');
  // Confirming only spaces gives an empty string, while Escape on the next prompt gives null.
  await page.keyboard.type('  ');
  await page.keyboard.press('Enter');
  await expect(modal(page)).toContainText('Quarta');
  await page.keyboard.press('Escape');
  await expect(modal(page)).toContainText('Quinta');
  await expect(page.locator('#sys-modal-title')).toHaveText('');
  await expect(modal(page).getByRole('button')).toHaveText(['OK']);
  await page.keyboard.press('Enter');

  expect(await answers(page)).toEqual([true, 'trenta gradi', '', null, undefined]);
  await expect(modal(page)).toBeHidden();
  await expect(page.locator('#email')).toBeFocused();

  await page.evaluate(() => {
    const dialogs = globalThis as unknown as Dialogs;
    dialogs.answers = Promise.all(['Sesta', 'Settima'].map((asked) => dialogs.showCustomConfirm(asked)));
  });
  // The second click must not answer "Settima", which opens next; otherwise the result would be
  // true twice.
  await modal(page).getByRole('button', { name: 'Conferma' }).dblclick();
  await expect(modal(page)).toContainText('Settima');
  await modal(page).getByRole('button', { name: 'Annulla' }).click();
  expect(await answers(page)).toEqual([true, false]);
});

test('the next dialog works even if a script has changed or removed the current one', async ({ visit }) => {
  const page = await visit();
  await page.waitForFunction(() => 'showCustomAlert' in globalThis);
  await page.evaluate(() => {
    const dialogs = globalThis as unknown as Dialogs;
    dialogs.showCustomAlert('In corso');
    // Change the open dialog, as a script outside the application could.
    document.getElementById('sys-btn-confirm')!.style.display = 'none';
    document.getElementById('sys-modal-input')!.setAttribute('type', 'password');
    document.getElementById('sys-modal')!.classList.add('hidden');
    dialogs.answers = Promise.all([dialogs.showCustomPrompt('Come ti chiami?')]);
  });
  await expect(page.locator('#sys-modal-input')).toHaveAttribute('type', 'text');
  await page.locator('#sys-modal-input').fill('Anna');
  await modal(page).getByRole('button', { name: 'OK' }).click();
  expect(await answers(page)).toEqual(['Anna']);

  // Without the box, the prompt falls back to the browser's own, whose text comes back untrimmed.
  // The handler must be set first, since `evaluate` waits for the answer.
  page.on('dialog', (box) => box.accept(' dal browser '));
  const typed = await page.evaluate(() => {
    document.getElementById('sys-modal')!.remove();
    return (globalThis as unknown as Dialogs).showCustomPrompt('Senza <b>riquadro</b>');
  });
  expect(typed).toBe(' dal browser ');
});

test('a success message does not interrupt typing, and gives way to a dialog with a question', async ({
  visit,
}) => {
  const page = await visit();
  await page.waitForFunction(() => 'showCustomAlert' in globalThis);
  await page.locator('#email').pressSequentially('an');
  // Here `evaluate` does wait for the alert's promise, which therefore settles while the message
  // is still on screen.
  await page.evaluate(() => (globalThis as unknown as Dialogs).showCustomAlert('✅ Salvato!', 'Successo'));
  await page.keyboard.type('na');
  await expect(modal(page)).toContainText('✅ Salvato!');
  await expect(page.locator('#email')).toHaveValue('anna');

  await page.evaluate(() => {
    const dialogs = globalThis as unknown as Dialogs;
    dialogs.answers = Promise.all([dialogs.showCustomConfirm('Continuare?')]);
  });
  await modal(page).getByRole('button', { name: 'Conferma' }).click();
  expect(await answers(page)).toEqual([true]);
  // The success message has come back after the question, and still needs its own OK.
  await modal(page).getByRole('button', { name: 'OK' }).click();
  await expect(modal(page)).toBeHidden();
  await expect(page.locator('#email')).toBeFocused();
});
