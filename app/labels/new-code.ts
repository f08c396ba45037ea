/** A new code such as "PANE-417": the start of the name and a random number. Empty if all 900 are taken. */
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
