// The body of a provider's reply: a text, or server-sent events. Of these each line that begins with "data:" is one event, and
// nothing else counts.

import { parseRecord } from '../../../common'
import { AiInterruptedError, isAiNetworkError } from './failures'

/** A model's whole answer is far shorter; without a bound a hostile server could fill the memory with one line. */
const LONGEST_LINE = 64 * 1024 * 1024

type Body = ReadableStream<Uint8Array>

/** Reading ends with the piece that passes the limit, so a longer result tells that the body was too long. */
export async function readBytes(body: Body | null, mostBytes: number): Promise<Buffer> {
  const pieces: Uint8Array[] = []
  let length = 0
  const isEnough = (piece: Uint8Array): boolean => {
    pieces.push(piece)
    length += piece.length
    return length > mostBytes
  }
  if (body) await readPieces(body, isEnough)
  return Buffer.concat(pieces)
}

export async function readText(body: Body | null, mostBytes: number): Promise<string> {
  return (await readBytes(body, mostBytes)).toString('utf8')
}

/** Reports each event as soon as its line is complete, until the text "[DONE]"; one that is no record is an empty one. */
export async function readEvents(body: Body, onBytes: () => void, onEvent: (event: object) => void): Promise<void> {
  const decoder = new TextDecoder()
  let rest = ''
  // Packets cut lines, and letters of several bytes, wherever they like.
  const isDone = (piece: Uint8Array): boolean => {
    onBytes()
    const lines = decoder.decode(piece, { stream: true }).split('\n')
    lines[0] = rest + lines[0]!
    rest = lines.pop()!
    if (rest.length > LONGEST_LINE) throw new Error('the reply has a line without an end')
    return lines.some(line => isLast(line, onEvent))
  }
  const wasDone = await readPieces(body, isDone)
  if (!wasDone) isLast(rest + decoder.decode(), onEvent)
}

function isLast(line: string, onEvent: (event: object) => void): boolean {
  if (!line.startsWith('data:')) return false
  const payload = line.slice(5).trim()
  if (payload === '[DONE]') return true
  if (payload) onEvent(parseRecord(payload))
  return false
}

/** True when the reader had enough. However the reading ends, the body is cancelled, and with it the connection. */
async function readPieces(body: Body, isEnough: (piece: Uint8Array) => boolean): Promise<boolean> {
  const reader = body.getReader()
  const next = async () => {
    try {
      return await reader.read()
    } catch (error) {
      throw isAiNetworkError(error) ? new AiInterruptedError(error) : error
    }
  }
  try {
    for (let read = await next(); !read.done; read = await next()) if (isEnough(read.value)) return true
    return false
  } finally {
    await reader.cancel().catch(() => undefined)
    reader.releaseLock()
  }
}
