// A server on this machine for the fakes of outside services: it notes what it was asked and counts its open connections.

import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo, Socket } from 'node:net'

export interface HeardRequest {
  method: string
  /** With the query. */
  path: string
  headers: Record<string, string>
  /** Parsed when it is JSON or a form (`FormData`), else its text. */
  body: unknown
}

export interface FakeServer {
  readonly url: string
  /** Oldest first. */
  readonly requests: HeardRequest[]
  /** Connections with a request under way; the client may keep idle ones for later. */
  readonly busyConnections: number
  close(): Promise<void>
}

export type Answering = (request: HeardRequest, response: ServerResponse) => unknown

/** On any free port, unless one is given. */
export async function startFakeServer(answer: Answering, port = 0): Promise<FakeServer> {
  const requests: HeardRequest[] = []
  const busy = new Set<Socket>()
  const server = createServer((incoming, response) => {
    const { socket } = incoming
    busy.add(socket)
    response.once('close', () => busy.delete(socket))
    void heard(incoming).then(request => {
      requests.push(request)
      return answer(request, response)
    })
  })
  await new Promise<void>((resolve, reject) => void server.once('error', reject).listen(port, '127.0.0.1', resolve))
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    requests,
    get busyConnections() {
      return busy.size
    },
    close: () =>
      new Promise(resolve => {
        server.close(() => resolve())
        server.closeAllConnections()
      }),
  }
}

export function answerJson(response: ServerResponse, value: unknown, status = 200, headers: Record<string, string | string[]> = {}): void {
  response.writeHead(status, { 'Content-Type': 'application/json', ...headers }).end(JSON.stringify(value))
}

async function heard(incoming: IncomingMessage): Promise<HeardRequest> {
  const pieces: Buffer[] = []
  for await (const piece of incoming) pieces.push(piece as Buffer)
  return {
    method: incoming.method!,
    path: incoming.url!,
    headers: Object.fromEntries(Object.entries(incoming.headers).map(([name, value]) => [name, String(value)])),
    body: await bodyOf(Buffer.concat(pieces), incoming.headers['content-type'] ?? ''),
  }
}

async function bodyOf(bytes: Buffer, type: string): Promise<unknown> {
  if (type.startsWith('multipart/form-data')) return new Response(new Uint8Array(bytes), { headers: { 'Content-Type': type } }).formData()
  const text = bytes.toString('utf8')
  return type.includes('json') && text ? JSON.parse(text) : text
}

/** Writes until the client has had enough. */
export function answerWithoutEnd(response: ServerResponse, text = ' '): void {
  const piece = text.repeat(Math.ceil(65_536 / text.length))
  const write = (): void => {
    while (!response.destroyed && response.write(piece));
    response.once('drain', write)
  }
  write()
}
