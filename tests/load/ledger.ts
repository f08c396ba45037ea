/** What a document, a file or an account holds, in a word; undefined when it does not exist. */
export type State = string | undefined;

export type Ledger = ReturnType<typeof openLedger>;

/** What was saved, as those know it who saved it. */
export function openLedger() {
  /** All that each thing was asked to hold, and how many of these requests the server has acknowledged. */
  const things = new Map<string, { states: State[]; acknowledged: number }>();
  let acknowledged = 0;

  return {
    /** How often the server has said that something is saved. */
    get acknowledged() {
      return acknowledged;
    },

    async save(name: string, state: State, send: () => Promise<unknown>): Promise<void> {
      const thing = things.get(name) ?? { states: [undefined], acknowledged: 0 };
      things.set(name, thing);
      thing.states.push(state);
      await send();
      thing.acknowledged = thing.states.length - 1;
      acknowledged++;
    },

    /**
     * Remembers this moment. The function that it returns names all things which hold neither what they held then nor
     * anything later. What they do hold counts from then on.
     */
    remember() {
      const moment = Array.from(things, ([name, thing]) => ({ name, thing, since: thing.acknowledged }));
      return async (find: (name: string, expected: State[]) => State | Promise<State>): Promise<string[]> => {
        const lost: string[] = [];
        for (const { name, thing, since } of moment) {
          const expected = thing.states.slice(since);
          const found = await find(name, expected);
          if (!expected.includes(found)) lost.push(`${name}: ${found} in place of ${expected.join(' or ')}`);
          things.set(name, { states: [found], acknowledged: 0 });
        }
        return lost;
      };
    },
  };
}
