/**
 * Tells late answers from the one that is waited for now (race conditions, stale responses): whoever asks again, or for
 * something else, wants no earlier answer any more.
 *
 *     const nextLoad = latestOnly();
 *
 *     async function load() {
 *       const isLatest = nextLoad();
 *       const found = await read();
 *       if (isLatest()) show(found);
 *     }
 *
 * An answer that belongs to a store is not wanted either once the store is left: see `stay`.
 */
export function latestOnly() {
  let latest = 0;
  return () => {
    const mine = ++latest;
    return () => mine === latest;
  };
}
