// The body of an answer from outside. Nobody vouches for whoever answers, so every reading has an end.

import { CodedError, errorText } from '../../common'

type Body = ReadableStream<Uint8Array>

/** The connection broke after the answer had begun. */
export class InterruptedError extends CodedError<'interrupted'> {
  constructor(cause: unknown) {
    super('interrupted', errorText(cause), { cause })
  }
}

const LONGEST_JSON = 8 * 1024 * 1024
const DEEPEST_JSON = 200
const JSON_TIMEOUT_MS = 30_000

/** Reading ends with the piece that passes the limit, so a longer result tells that the body was too long. */
export async function readBytes(body: Body | null, mostBytes: number, signal?: AbortSignal): Promise<Buffer> {
  const pieces: Uint8Array[] = []
  let length = 0
  const isEnough = (piece: Uint8Array): boolean => {
    pieces.push(piece)
    length += piece.length
    return length > mostBytes
  }
  if (body) await readPieces(body, isEnough, signal)
  return Buffer.concat(pieces)
}

export async function readText(body: Body | null, mostBytes: number, signal?: AbortSignal): Promise<string> {
  return (await readBytes(body, mostBytes, signal)).toString('utf8')
}

/**
 * A word of letters that join, or change beside others, written as such or by their numbers. A page that breaks a word of 100,000 of them
 * into lines measures all that is left for each, and answers nobody for a minute.
 */
const ENDLESS_WORD = /(?:[\u0590-\u18ff\ufb1d-\ufeff]|\\u(?:0[5-9a-f]|1[0-8]|f[b-e])[\da-f]{2}){300}/gi

/** For answers that tell little, and so come soon. Fails for what is no JSON. */
export async function readJson({ body }: Response): Promise<unknown> {
  const text = await readText(body, LONGEST_JSON, AbortSignal.timeout(JSON_TIMEOUT_MS))
  if (isDeep(text)) throw new SyntaxError('the JSON is too deep')
  return JSON.parse(text.replaceAll(ENDLESS_WORD, '$& '))
}

/** Whoever reads lists within lists without end takes a gigabyte for eight megabytes of them, and fails at last. */
function isDeep(text: string): boolean {
  let depth = 0
  // A text that nobody has closed goes to the end: looked for from each of its signs anew, that would take hours.
  for (const [mark] of text.matchAll(/"(?:[^"\\]|\\.)*(?:"|\\?$)|[[{]+|[\]}]+/gs)) {
    if (mark.startsWith('"')) continue
    depth += '[{'.includes(mark[0]!) ? mark.length : -mark.length
    if (depth > DEEPEST_JSON) return true
  }
  return false
}

/**
 * True when the reader had enough. The next piece is fetched when the reader is done with the last one. However the reading ends, the
 * body is cancelled, and with it the connection. The request's own signal has to be given here too: the client forgets readers that it
 * is aborted for after the last byte has come, and they would wait for ever.
 */
export async function readPieces(
  body: Body,
  isEnough: (piece: Uint8Array) => boolean | Promise<boolean>,
  signal?: AbortSignal,
): Promise<boolean> {
  const reader = body.getReader()
  const cancel = (): void => void reader.cancel().catch(() => undefined)
  const next = async () => {
    try {
      return await reader.read()
    } catch (error) {
      // The client tells broken connections in this way, and nothing else.
      throw error instanceof TypeError ? new InterruptedError(error) : error
    }
  }
  signal?.addEventListener('abort', cancel)
  try {
    signal?.throwIfAborted()
    for (let read = await next(); !read.done; read = await next()) if (await isEnough(read.value)) return true
    signal?.throwIfAborted()
    return false
  } finally {
    signal?.removeEventListener('abort', cancel)
    await reader.cancel().catch(() => undefined)
    reader.releaseLock()
  }
}
