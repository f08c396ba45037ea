import { readdirSync, readFileSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { expect, test } from 'vitest';

// What keeps the house easy to change, and what no compiler looks at.

const sources = new Map(
  readdirSync(import.meta.dirname, { recursive: true, encoding: 'utf8' })
    .filter((file) => file.endsWith('.ts'))
    .map((file) => [file, readFileSync(join(import.meta.dirname, file), 'utf8')]),
);

const importsOf = (file: string, pattern = / from '(\.[^']+)';/g) =>
  [...sources.get(file)!.matchAll(pattern)].map(([, imported]) => join(dirname(file), imported!));

/** From the bottom up. Every other folder lies on the floor of the subsystems. */
const FLOORS = ['ground translation', 'ordering shell frame', 'register', '(subsystems)', 'signin', '.'];

function floorOf(file: string) {
  const [folder] = dirname(file).split('/');
  const floor = FLOORS.findIndex((folders) => folders.split(' ').includes(folder!));
  return floor < 0 ? FLOORS.indexOf('(subsystems)') : floor;
}

test('folders import what lies beside or below them', () => {
  const upwards = [...sources.keys()]
    .filter((file) => !file.endsWith('.test.ts'))
    .flatMap((file) =>
      importsOf(file)
        .filter((imported) => floorOf(imported) > floorOf(file))
        .map((imported) => `${file} imports ${imported}`),
    );
  expect(upwards).toEqual([]);
});

/** They measure how long something takes on this device, which needs no right hour. */
const STOPWATCHES = [
  'ground/clock.ts',
  'ground/ping.ts',
  'chat/start.ts',
  'headoffice/register/group-register.ts',
  'readings/reading-form.ts',
  'shell/new-start.ts',
];

test('what time it is, only one module says: a device may be wrong, or in another part of the world', () => {
  // A moment in the name of a file, or of a version, only makes it another one.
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

test('who may do something, only one table says', () => {
  const asked = /\brole\)? *[!=]==? *['"]|\bCURRENT_ROLE *[!=]==?|\.includes\([\w.]*role\)/i;
  const elsewhere = [...sources].filter(
    ([file, text]) =>
      // The sign-in leads each role to its first screen; the technician is none of the company's people.
      !/^signin\/|^ground\/rights|^staff\/user-list|\.test\.ts$/.test(file) && asked.test(text),
  );
  expect(elsewhere.map(([file]) => `${file}: see may(...) in ground/rights.ts`)).toEqual([]);
});

test('a stored record is not said to be whole: older ones lack each field that is added, and the compiler asks for it', () => {
  const trusting = /\.\.\.\(\w+ as (?!Partial<)/;
  const readers = [...sources].filter(([file, text]) => !file.endsWith('.test.ts') && trusting.test(text));
  expect(readers.map(([file]) => `${file}: spread it as it is, and name what it needs`)).toEqual([]);
});

test('a form is emptied as a whole: a list of its fields forgets the one that it gets next year', () => {
  const emptied = String.raw`\.(value = ''|checked = (true|false));\n`;
  const byHand = new RegExp(`${emptied}.*${emptied}`);
  const lists = [...sources].filter(([file, text]) => !file.endsWith('.test.ts') && byHand.test(text));
  expect(lists.map(([file]) => `${file}: see emptyFields`)).toEqual([]);
});

test('no style is for whatever comes after something: each new entry of any list would style all others anew', () => {
  const styles = readdirSync(import.meta.dirname, { recursive: true, encoding: 'utf8' }).filter((file) =>
    file.endsWith('.css'),
  );
  const slow = styles.filter((file) =>
    /[~+] \*( ?[{,]|:.*[{,])$/m.test(readFileSync(join(import.meta.dirname, file), 'utf8')),
  );
  expect(slow).toEqual([]);
});

test('no pattern looks behind: up to iOS 16.3 a phone does not even read a file with such a one, and shows no menu', () => {
  const readers = [...sources].filter(([file, text]) => !file.endsWith('.test.ts') && /\(\?<[=!]/.test(text));
  expect(readers.map(([file]) => file)).toEqual([]);
});

test('what a file exports is used by another one', () => {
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
