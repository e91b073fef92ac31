// The one port that the program opens, for this machine only: pages send and get large bytes through it, and the browser
// fetches the large files and pictures of pages from it. Whoever does not know the token of a page, or of the files, is refused.

import { randomBytes, timingSafeEqual } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { type IncomingMessage, type Server, createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { Duplex } from 'node:stream'
import type { WebSocket, WebSocketServer } from 'ws'

export interface Loopback {
  readonly port: number
  /** Makes a page's address for its socket. Connections to it are handed over when they come from a document of this origin. */
  openDoor(origin: string, connected: (socket: WebSocket) => void): { url: string; close: () => void }
  /** Answers an address for the bytes, good for one request, and the token that opens it. */
  offer(body: Uint8Array | { file: string }, status: number, headers: Record<string, string>): { url: string; token: string }
  close(): void
}

/** At once: in the usual small pieces, large programs take two to five times as long. */
const READ_BYTES = 1024 * 1024

export const FILE_TOKEN = 'x-file-token'

interface Door {
  origin: string
  connected: (socket: WebSocket) => void
}

export async function openLoopback(): Promise<Loopback> {
  const doors = new Map<string, Door>()
  const offers = new Map<string, { body: Uint8Array | { file: string }; status: number; headers: Record<string, string> }>()
  const fileToken = newToken()
  let lastOffer = 0
  let sockets: WebSocketServer | undefined

  const server = createServer((request, response) => {
    const offer = offers.get(request.url!)
    if (!offer || !isSame(request.headers[FILE_TOKEN], fileToken)) return response.writeHead(403).end()
    offers.delete(request.url!)
    const { body, status } = offer
    // The browser would keep a copy on the disk, of pictures in documents as well.
    const headers = { ...offer.headers, 'Cache-Control': 'no-store' }
    // Films of unknown length are not played.
    if (!('file' in body)) return response.writeHead(status, { ...headers, 'Content-Length': body.length }).end(body)
    const stream = createReadStream(body.file, { highWaterMark: READ_BYTES })
    stream.once('open', () => response.writeHead(status, headers))
    stream.once('error', () => (response.headersSent ? response.destroy() : response.writeHead(404).end()))
    stream.pipe(response)
  })
  server.on('upgrade', async (request: IncomingMessage, stream: Duplex, head: Buffer) => {
    const door = doors.get(request.url!.slice(1))
    if (!door || request.headers.origin !== door.origin) return stream.destroy()
    // Most sessions never need it, so it is loaded late.
    const { WebSocketServer } = await import('ws')
    sockets ??= new WebSocketServer({ noServer: true, maxPayload: 0, perMessageDeflate: false })
    sockets.handleUpgrade(request, stream, head, door.connected)
  })
  await listen(server)
  const { port } = server.address() as AddressInfo

  return {
    port,
    openDoor: (origin, connected) => {
      const token = newToken()
      doors.set(token, { origin, connected })
      return { url: `ws://127.0.0.1:${port}/${token}`, close: () => doors.delete(token) }
    },
    offer: (body, status, headers) => {
      const address = `/${++lastOffer}`
      offers.set(address, { body, status, headers })
      return { url: `http://127.0.0.1:${port}${address}`, token: fileToken }
    },
    close: () => {
      server.close()
      server.closeAllConnections()
      sockets?.clients.forEach(socket => socket.terminate())
    },
  }
}

function listen(server: Server): Promise<void> {
  return new Promise((resolve, reject) => {
    server.once('error', reject)
    server.listen(0, '127.0.0.1', resolve)
  })
}

function newToken(): string {
  return randomBytes(24).toString('base64url')
}

function isSame(given: string | string[] | undefined, token: string): boolean {
  return typeof given === 'string' && given.length === token.length && timingSafeEqual(Buffer.from(given), Buffer.from(token))
}
