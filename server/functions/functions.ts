import type { Caller, Identify } from '../caller';
import { readJson, type Service, sendJson, tokenOf } from '../http';
import { Refusal } from '../refusal';

/** A function that the pages call by name. They get what it returns, or the refusal that it throws. */
export type CallableFunction = (data: unknown, caller: Caller | null) => Promise<unknown>;

const MAX_INPUT_SIZE = 1024 * 1024;
/** Callers without a role may send less, since only staff send photos. */
const MAX_STRANGER_INPUT_SIZE = 64 * 1024;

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
    const { data } = await readJson(
      request,
      isStranger ? MAX_STRANGER_INPUT_SIZE : MAX_INPUT_SIZE,
      isStranger,
    );
    sendJson(response, { result: (await called(data, caller)) ?? null });
  };
}
