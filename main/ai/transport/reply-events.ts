// A reply in server-sent events. Each line that begins with "data:" is one event, and nothing else counts.

import { CodedError, parseRecord } from '../../../common'
import { readPieces } from '../../web'

/** Far more than any model's answer. Without a bound a provider that never ends would fill the memory. */
export const LONGEST_REPLY = 64 * 1024 * 1024

/** Reports each event as soon as its line is complete, until the text "[DONE]"; one that is no record is an empty one. */
export async function readEvents(
  body: ReadableStream<Uint8Array>,
  onBytes: () => void | Promise<void>,
  onEvent: (event: object) => void,
  signal?: AbortSignal,
): Promise<void> {
  const decoder = new TextDecoder()
  let rest = ''
  let length = 0
  // Packets cut lines, and letters of several bytes, wherever they like.
  const isDone = async (piece: Uint8Array): Promise<boolean> => {
    await onBytes()
    length += piece.length
    if (length > LONGEST_REPLY) throw new CodedError('endless', 'the reply has no end')
    const lines = decoder.decode(piece, { stream: true }).split('\n')
    lines[0] = rest + lines[0]!
    rest = lines.pop()!
    return lines.some(line => isLast(line, onEvent))
  }
  const wasDone = await readPieces(body, isDone, signal)
  if (!wasDone) isLast(rest + decoder.decode(), onEvent)
}

function isLast(line: string, onEvent: (event: object) => void): boolean {
  if (!line.startsWith('data:')) return false
  const payload = line.slice(5).trim()
  if (payload === '[DONE]') return true
  if (payload) onEvent(parseRecord(payload))
  return false
}
