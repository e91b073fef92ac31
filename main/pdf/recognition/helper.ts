// Our own programs: a PNG on their standard input, lines of text as JSON on their output.

import { execFile } from 'node:child_process'
import type { OcrLine, OcrResult } from '../ocr'

const MOST_OUTPUT = 64 * 1024 * 1024

/** Left, bottom, right and top, as fractions of the page from its lower-left corner. */
type Box = [number, number, number, number]

interface HelperOutput {
  lines: { t: string; c: number; b: Box; chars?: { t: string; b: Box }[] }[]
  /** The share of the page that is plain paper. */
  paper?: number
}

interface HelperLimits {
  signal: AbortSignal | undefined
  timeout: number
}

export function readByHelper(program: string, picture: Uint8Array, limits: HelperLimits): Promise<OcrResult | undefined> {
  return new Promise((resolve, reject) => {
    const { stdin } = execFile(program, { maxBuffer: MOST_OUTPUT, windowsHide: true, ...limits }, (error, output) => {
      if (error) reject(error)
      else resolve(readHelperOutput(output))
    })
    // The program has ended before it has read all: its end tells enough.
    stdin!.on('error', () => undefined)
    stdin!.end(picture)
  })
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
  return { lines, ...(typeof output.paper === 'number' && { paperShare: output.paper }) }
}

function parsed(text: string): Partial<HelperOutput> | null {
  try {
    return JSON.parse(text) as Partial<HelperOutput> | null
  } catch {
    return null
  }
}

function rectOf([x0, y0, x1, y1]: Box): OcrLine['box'] {
  return { x0, y0, x1, y1 }
}
