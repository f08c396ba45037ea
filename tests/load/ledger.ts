/** The content of a document, a file or an account as a short text; undefined if it does not exist. */
export type State = string | undefined;

export type Ledger = ReturnType<typeof openLedger>;

/** Records what was sent to the server, and what the server has acknowledged. */
export function openLedger() {
  /** The states of each saved item, by name, and the index of the last state that the server has acknowledged. */
  const things = new Map<string, { states: State[]; acknowledged: number }>();
  let acknowledged = 0;

  return {
    /** How many saves the server has acknowledged. */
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
     * Remembers which states the server has acknowledged. The returned function lists what the server has lost since
     * then.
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
