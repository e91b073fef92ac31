// Our own programs: a PNG on their standard input, lines of text as JSON on their output.

import { execFile } from 'node:child_process'
import { availableParallelism } from 'node:os'
import pLimit from 'p-limit'
import type { OcrEngine, OcrLine, OcrResult } from '../layout'
import type { HelperBox, HelperOutput } from './helper-output'

const MOST_OUTPUT = 64 * 1024 * 1024
/** A page full of small print takes ten seconds where nothing else runs, and many times as long on a busy computer. */
const PATIENCE_MS = 120_000

/** Each takes a core for seconds. */
const inTurns = pLimit(Math.ceil(availableParallelism() / 2))

/** It gives nothing when the program fails in any way. */
export function createHelperOcrEngine(program: string, ...args: string[]): OcrEngine {
  const options = { maxBuffer: MOST_OUTPUT, timeout: PATIENCE_MS, windowsHide: true }
  const run = (picture: Uint8Array): Promise<OcrResult | undefined> =>
    new Promise(resolve => {
      const { stdin } = execFile(program, args, options, (error, output) => resolve(error ? undefined : readHelperOutput(output)))
      // It has ended before it has read all: its end tells enough.
      stdin!.on('error', () => undefined)
      stdin!.end(picture)
    })
  return picture => inTurns(run, picture)
}

export function readHelperOutput(text: string): OcrResult | undefined {
  const output = parsed(text.replace(/^\uFEFF/, ''))
  if (!Array.isArray(output?.lines)) return undefined
  const lines = output.lines.map(({ t, c, b, chars }): OcrLine => ({
    text: t,
    confidence: c,
    box: rectOf(b),
    ...(chars && { chars: chars.map(char => ({ text: char.t, box: rectOf(char.b) })) }),
  }))
  return {
    lines,
    ...(typeof output.paper === 'number' && { paperShare: output.paper }),
    ...(output.isUpsideDown === true && { isUpsideDown: true }),
  }
}

function parsed(text: string): Partial<HelperOutput> | null {
  try {
    return JSON.parse(text) as Partial<HelperOutput> | null
  } catch {
    return null
  }
}

function rectOf([x0, y0, x1, y1]: HelperBox): OcrLine['box'] {
  return { x0, y0, x1, y1 }
}
