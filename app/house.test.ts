import { readdirSync, readFileSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { expect, test } from 'vitest';

// Rules for the code that no compiler checks.

const sources = new Map(
  readdirSync(import.meta.dirname, { recursive: true, encoding: 'utf8' })
    .filter((file) => file.endsWith('.ts'))
    .map((file) => [file, readFileSync(join(import.meta.dirname, file), 'utf8')]),
);

const importsOf = (file: string, pattern = / from '(\.[^']+)';/g) =>
  [...sources.get(file)!.matchAll(pattern)].map(([, imported]) => join(dirname(file), imported!));

/** The layers, from the bottom up. All other folders are subsystems. */
const FLOORS = ['ground translation', 'ordering shell frame', 'register', '(subsystems)', 'signin', '.'];

function floorOf(file: string) {
  const [folder] = dirname(file).split('/');
  const floor = FLOORS.findIndex((folders) => folders.split(' ').includes(folder!));
  return floor < 0 ? FLOORS.indexOf('(subsystems)') : floor;
}

test('folders only import from their own layer or a lower one', () => {
  const upwards = [...sources.keys()]
    .filter((file) => !file.endsWith('.test.ts'))
    .flatMap((file) =>
      importsOf(file)
        .filter((imported) => floorOf(imported) > floorOf(file))
        .map((imported) => `${file} imports ${imported}`),
    );
  expect(upwards).toEqual([]);
});

/** These files may read the device's clock: they correct it, or only measure durations. */
const STOPWATCHES = [
  'ground/clock.ts',
  'ground/ping.ts',
  'chat/start.ts',
  'headoffice/register/group-register.ts',
  'readings/reading-form.ts',
  'shell/safe-reload.ts',
];

test('only ground/clock.ts tells the time, since a device’s clock or time zone may be wrong', () => {
  // Names of files and versions may contain the device's time, since it only has to make them unique.
  const inName = /\$\{Date\.now\(\)\}/g;
  const ownHour = /\bnew Date(\(\)|(?!\w|\())|\bDate\(\)|\bDate\.now\b/;
  const ownCalendar = /\.[gs]et(FullYear|Month|Date|Day|Hours|Minutes)\(/;
  const clocks = [...sources].filter(
    ([file, text]) =>
      !file.endsWith('.test.ts') &&
      !STOPWATCHES.includes(file) &&
      (ownHour.test(text.replace(inName, '')) || ownCalendar.test(text)),
  );
  expect(clocks.map(([file]) => file)).toEqual([]);
});

test('only ground/rights.ts decides what a role may do', () => {
  const asked = /\brole\)? *[!=]==? *['"]|\bCURRENT_ROLE *[!=]==?|\.includes\([\w.]*role\)/i;
  const elsewhere = [...sources].filter(
    ([file, text]) =>
      // The sign-in and the list of users may compare roles: one shows each role its first screen, the other leaves out
      // technicians.
      !/^signin\/|^ground\/rights|^staff\/user-list|\.test\.ts$/.test(file) && asked.test(text),
  );
  expect(elsewhere.map(([file]) => `${file}: see may(...) in ground/rights.ts`)).toEqual([]);
});

test('stored records are not cast to a complete type, since older ones lack newer fields', () => {
  const trusting = /\.\.\.\(\w+ as (?!Partial<)/;
  const readers = [...sources].filter(([file, text]) => !file.endsWith('.test.ts') && trusting.test(text));
  expect(readers.map(([file]) => `${file}: spread it as it is, and name what it needs`)).toEqual([]);
});

test('forms are cleared as a whole, so that a field that is added later is not forgotten', () => {
  const emptied = String.raw`\.(value = ''|checked = (true|false));\n`;
  const byHand = new RegExp(`${emptied}.*${emptied}`);
  const lists = [...sources].filter(([file, text]) => !file.endsWith('.test.ts') && byHand.test(text));
  expect(lists.map(([file]) => `${file}: see emptyFields`)).toEqual([]);
});

test('no style ends in "~ *" or "+ *", since each new entry of a list would restyle all others', () => {
  const styles = readdirSync(import.meta.dirname, { recursive: true, encoding: 'utf8' }).filter((file) =>
    file.endsWith('.css'),
  );
  const slow = styles.filter((file) =>
    /[~+] \*( ?[{,]|:.*[{,])$/m.test(readFileSync(join(import.meta.dirname, file), 'utf8')),
  );
  expect(slow).toEqual([]);
});

test('no regular expression has a lookbehind, which iOS cannot parse up to version 16.3', () => {
  const readers = [...sources].filter(([file, text]) => !file.endsWith('.test.ts') && /\(\?<[=!]/.test(text));
  expect(readers.map(([file]) => file)).toEqual([]);
});

test('every export is used by another file', () => {
  const users = new Map<string, Set<string>>();
  for (const [file, text] of sources)
    for (const [word] of text.matchAll(/\w+/g)) users.set(word, (users.get(word) ?? new Set()).add(file));
  const usedWhole = new Set(
    [...sources.keys()].flatMap((file) => importsOf(file, /import \* as \w+ from '(\.[^']+)';/g)),
  );
  const isUsedWhole = (file: string) => usedWhole.has(file.replace(/\.ts$/, ''));
  const unused = [...sources].flatMap(([file, text]) =>
    isUsedWhole(file)
      ? []
      : [...text.matchAll(/^export (?:async )?(?:const|let|function|class|interface|type) (\w+)/gm)]
          .map(([, name]) => name!)
          .filter((name) => users.get(name)!.size < 2)
          .map((name) => `${name} (${basename(file)})`),
  );
  expect(unused).toEqual([]);
});
