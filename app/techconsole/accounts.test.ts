import { expect, test } from 'vitest';
import { accountChoices } from './accounts';

test("the technician's own account is listed first, then the others by role and e-mail", () => {
  const choices = accountChoices(
    [
      { email: 'zoe@zelu.it', role: 'admin' },
      { email: 'tech@zelu.it', role: 'tech' },
      { email: 'bob@zelu.it', role: 'utente' },
      { email: 'new@zelu.it' },
      { email: 'ada@zelu.it', role: 'admin' },
    ],
    'tech@zelu.it',
  );
  expect(choices.map(({ label }) => label)).toEqual([
    '[TECH] tech@zelu.it (Predefinito)',
    '[UTENTE] new@zelu.it',
    '[ADMIN] ada@zelu.it',
    '[ADMIN] zoe@zelu.it',
    '[UTENTE] bob@zelu.it',
  ]);
});
