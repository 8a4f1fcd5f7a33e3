// For tests: a small stand-in for a language-model server.
import { once } from 'node:events';
import { createServer, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { json } from 'node:stream/consumers';
import type { AiChatRequest } from '../contract/assistant';

export type Reply = (response: ServerResponse, request: AiChatRequest) => unknown;

/**
 * One JSON object with a newline after it, so that a reply can write several of them as a stream.
 */
export const line = (content: string): string => `${JSON.stringify({ message: { content } })}\n`;
export const says =
  (content: string): Reply =>
  response =>
    response.end(line(content));

/** Each chat request is answered by the next of `replies`. */
export async function modelServer(models: object[] = [{ name: 'qwen3:8b' }]) {
  // Filled by the test, also after the start. When it is empty, a chat request is still recorded
  // but gets no answer and stays open.
  const replies: Reply[] = [];
  const requests: AiChatRequest[] = [];
  const server = createServer(async (request, response) => {
    // The list of models is answered apart, so it uses up no reply and is not recorded.
    if (request.url === '/api/tags') return response.end(JSON.stringify({ models }));
    requests.push((await json(request)) as AiChatRequest);
    await replies.shift()?.(response, requests.at(-1)!);
  }).listen(0, '127.0.0.1');
  await once(server, 'listening');
  const close = () => {
    // Closing alone just stops new connections; those still open, such as an unanswered chat, are
    // cut next.
    server.close();
    server.closeAllConnections();
  };
  return { url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`, replies, requests, close };
}
