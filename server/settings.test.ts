import { expect, test } from 'vitest';
import { CannotStart } from './cannot-start';
import { readSettings } from './settings';

test('without any settings, only this machine can reach the server', () => {
  expect(readSettings({})).toMatchObject({ port: 8080, host: '127.0.0.1', tls: undefined });
});

test('an e-mail address is changed to lower case, and an empty setting is ignored', () => {
  const settings = readSettings({ TECH_EMAIL: ' Tech@Example.com ', SUPPORT_EMAIL: '', PORT: '' });
  expect(settings).toMatchObject({ port: 8080, technician: { email: 'tech@example.com' } });
  expect(settings.supportEmail).toBeUndefined();
});

test.each([
  { PORT: '80a' },
  { PORT: '70000' },
  { TECH_EMAIL: 'technician' },
  { ADMIN_PASSWORD: '12345' },
  { SERVICE_KEY: 'not long enough' },
  { MASTER_PIN: 'hello' },
  { TIME_ZONE: 'Rome' },
  { MANUAL_URL: 'javascript:alert(1)' },
  { TLS_CERT: 'package.json' },
  { TLS_CERT: 'no-such-file', TLS_KEY: 'package.json' },
])('with %o the server does not start, and reveals no secret', (environment) => {
  const [name = '', value = ''] = Object.entries(environment)[0]!;
  const reading = () => readSettings(environment);
  expect(reading).toThrow(CannotStart);
  expect(reading).toThrow(name);
  if (/PASSWORD|KEY$|PIN$/.test(name)) expect(reading).not.toThrow(value);
});
