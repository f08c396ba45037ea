import type { Request } from './requests';

export interface Damaged {
  method: string;
  address: string;
  headers: Record<string, string>;
  body: string;
}

/**
 * Pseudo-random numbers like those of `Math.random()`. The same seed gives the same ones, so that failures can be
 * reproduced.
 */
export function randomFrom(seed: number): () => number {
  let state = seed;
  return () => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
}

/** How many maps are nested in the last text of `ODD_JSON`. */
const DEEP = 2_000;
const ODD_JSON = [
  ...[
    'null',
    'true',
    '-1',
    '1.5',
    '1e999',
    '""',
    '[]',
    '{}',
    '[null]',
    '"__proto__"',
    '"__name__"',
    '"toString"',
  ],
  ...['"\\u0000"', '"\\ud800"', '"../../etc/passwd"', '"a//b"', '"`"', '"9999-99-99T99:99:99Z"', '"NaN"'],
  ...['{"__proto__":{"a":1}}', '{"toString":1}', '"projects/other/databases/(default)/documents/a/b"'],
  `"${'9'.repeat(400)}"`,
  `"${'x'.repeat(3_000_000)}"`,
  `${'['.repeat(50_000)}${']'.repeat(50_000)}`,
  `${'{"mapValue":{"fields":{"a":'.repeat(DEEP)}{"nullValue":null}${'}}}'.repeat(DEEP)}`,
];
const ODD_CHARACTERS = ['%', '%00', '%ff', '//', '..%2f', '?', '&', ';', "'"];
const ODD_VALUES = ['', 'x', '-1', '1e400', 'bytes=9-1', 'a, b'];

/** Damages a request at random: in several places, in one, or sometimes not at all. */
export function damage(request: Request, tokens: string[], random: () => number): Damaged {
  const anyOf = <Thing>(things: readonly Thing[]) => things[Math.floor(random() * things.length)]!;
  const sometimes = (chance: number) => random() < chance;
  const cut = (text: string) => text.slice(0, random() * text.length);
  const token = anyOf(tokens);

  let content = JSON.stringify(request.content) ?? '';
  if (sometimes(0.7)) content = replacePart(content, anyOf(ODD_JSON), random);
  if (sometimes(0.1)) content = cut(content);

  const { body, headers } = wrapped(request, content, token);
  const names = Object.keys(headers);
  if (names.length > 0 && sometimes(0.1)) headers[anyOf(names)] = anyOf(ODD_VALUES);

  let { address } = request;
  if (sometimes(0.1)) {
    const at = 1 + Math.floor(random() * address.length);
    address = address.slice(0, at) + anyOf(ODD_CHARACTERS) + address.slice(at);
  }
  return {
    method: sometimes(0.05) ? anyOf(['PUT', 'PATCH', 'POST']) : (request.method ?? 'POST'),
    address,
    headers,
    body: sometimes(0.1) ? cut(body) : body,
  };
}

/** Replaces a random value or key inside a JSON text, or the whole text. */
function replacePart(json: string, other: string, random: () => number): string {
  const beginnings = [0, ...Array.from(json.matchAll(/[:,[](?=["{[\dtfn-])/g), ({ index }) => index + 1)];
  const from = beginnings[Math.floor(random() * beginnings.length)]!;
  // Find the end of the JSON value that begins at `from`: try longer and longer texts until one is valid JSON.
  for (let to = from + 1; to <= json.length; to++) {
    if (!/[\]}",]/.test(json[to] ?? ',')) continue;
    try {
      JSON.parse(json.slice(from, to));
      return json.slice(0, from) + other + json.slice(to);
    } catch {
      // This text is not valid JSON yet: try a longer one.
    }
  }
  return other;
}

function wrapped({ wrapping, headers, address }: Request, content: string, token: string) {
  if (wrapping === 'stream') {
    const [authorization, message] = [`Authorization:Bearer ${token}\r\n`, content].map(encodeURIComponent);
    return { headers: {}, body: `headers=${authorization}&ofs=0&req0___data__=${message}` };
  }
  const kind = address.startsWith('/v0/') ? 'Firebase' : 'Bearer';
  const all: Record<string, string> = { ...headers, ...(token && { Authorization: `${kind} ${token}` }) };
  if (wrapping !== 'upload') return { headers: all, body: content };
  return {
    headers: {
      ...all,
      'X-Goog-Upload-Protocol': 'multipart',
      'Content-Type': 'multipart/related; boundary=part',
    },
    body: `--part\r\n\r\n${content}\r\n--part\r\n\r\ncontent\r\n--part--`,
  };
}
