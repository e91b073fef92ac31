// The engine speaks a few languages. In the one that writes numbers and dates as the user does, texts become the numbers that he means,
// wherever a formula needs one. Formulas reach it in English all the same.

import type { ValueWriting } from '../../../main/xlsx/number-format'

/** Beside texts, whose signs mean nothing, numbers and what parts arguments, or rows and columns of arrays. */
const PIECE = /"(?:[^"]|"")*"|'(?:[^']|'')*'|[,;]|(?<![\p{L}\p{N}_.])(?:\d+\.\d*|\.\d+)/gu
const PLAIN_NUMBER = /^-?\d*\.\d+(?:E[-+]?\d+)?$/i

export function engineLanguage({ separators, dateOrder }: ValueWriting): string {
  if (separators.decimal === ',') return separators.group === '.' ? 'es' : 'fr'
  return dateOrder.startsWith('d') ? 'en-GB' : 'en'
}

/** What is put into a cell, as the engine reads it where decimals follow a comma. */
export function withDecimalCommas(input: string): string {
  if (PLAIN_NUMBER.test(input)) return input.replace('.', ',')
  if (!input.startsWith('=')) return input
  return input.replace(PIECE, piece => {
    if (piece === ',') return ';'
    if (piece === ';') return '\\'
    return /^["']/.test(piece) ? piece : piece.replace(/^\./, '0.').replace('.', ',')
  })
}
