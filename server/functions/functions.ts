import type { Caller, Identify } from '../caller';
import { readJson, type Service, sendJson, tokenOf } from '../http';
import { Refusal } from '../refusal';

/** A function that the pages call by name. What it returns, or the refusal that it throws, reaches the page. */
export type CallableFunction = (data: unknown, caller: Caller | null) => Promise<unknown>;

const LARGEST_INPUT = 1024 * 1024;
/** Only the staff send photos. */
const LARGEST_OF_STRANGERS = 64 * 1024;

/** Answers `POST /functions/<name>` with what the function of this name returns. */
export function callableFunctions(
  functions: Readonly<Record<string, CallableFunction>>,
  identify: Identify,
): Service {
  return async (request, response, url) => {
    const name = url.pathname.slice('/functions/'.length);
    const called = Object.hasOwn(functions, name) ? functions[name] : undefined;
    if (!called || request.method !== 'POST')
      throw new Refusal('NOT_FOUND', `There is no function "${name}".`);
    const caller = await identify(tokenOf(request));
    const isStranger = !caller?.hasRole;
    const { data } = await readJson(request, isStranger ? LARGEST_OF_STRANGERS : LARGEST_INPUT, isStranger);
    sendJson(response, { result: (await called(data, caller)) ?? null });
  };
}
