import type { IncomingMessage, ServerResponse } from 'node:http';
import type { Http2ServerRequest, Http2ServerResponse } from 'node:http2';

/** The same code serves HTTP/1.1 and HTTP/2. */
export type HttpRequest = IncomingMessage | Http2ServerRequest;
export type HttpResponse = ServerResponse | Http2ServerResponse;

/** One service of the server. It answers the request itself; what it throws becomes an error answer. */
export type Service = (request: HttpRequest, response: HttpResponse, url: URL) => Promise<void> | void;
