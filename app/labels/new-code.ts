/** PANE-417: the beginning of a name and a number by chance, with which no other product is called. */
export function newCode(name: string, taken: ReadonlySet<string>, chance = Math.random) {
  const start = name
    .replace(/[^a-z\d]/gi, '')
    .slice(0, 4)
    .toUpperCase();
  const free = Array.from({ length: 900 }, (_, number) => `${start}-${number + 100}`).filter(
    (code) => !taken.has(code),
  );
  return free[Math.floor(chance() * free.length)] ?? '';
}
