// Which number in a repeated line counts the pages.

import { romanValue } from '../measures'
import type { BandLine } from './band-lines'

const DIGITS = /[0-9０-９]+/g
const ROMAN_NUMBER = /^[ivxlcdm]+$/
/** What may stand around a page number. */
const DECORATION = String.raw`[-—–‒―−‐·.()[\]/\s]*`
const PAGE_NUMBER = new RegExp(`^${DECORATION}(?:[0-9０-９]+|[ivxlcdm]+)${DECORATION}$`, 'i')
const PAGE_WORDS = /^(?:page|of|pg|p|seite|página|pág|pagina|folha|fls|第|页|頁|共|ページ|стр|из)+$/i

/** Such as "7", "- iv -" and "Page 3 of 12". */
export function isPageNumberLine({ text }: BandLine): boolean {
  return PAGE_NUMBER.test(text) || PAGE_WORDS.test(text.replaceAll(/\P{L}/gu, ''))
}

/**
 * Whether a line with other words may have the page's number: "Lease of Elm Street 3" and "Page 3 of the lease". "Exhibit 3" and "Section 3
 * applies" only happen to count like the pages.
 */
export function mayNumberPages({ text }: BandLine, { from, to }: PageCounter): boolean {
  const [before, after] = [text.slice(0, from), text.slice(to)].map(part => part.match(/\p{L}+/gu) ?? [])
  if (before!.length === 0 || [...before!, ...after!].some(word => PAGE_WORDS.test(word))) return true
  return before!.length > 1 && after!.length === 0
}

export function masked(text: string): string {
  return text.toLowerCase().replaceAll(DIGITS, '#')
}

export interface PageCounter {
  /** Which of the numbers in the line, and where in the first line's text. */
  from: number
  to: number
  /** The number on the first page of the document. */
  first: number
}

/**
 * The one number that counts the pages, when all other digits are the same on every line. Nothing when no number does: totals of a
 * statement and numbers of invoices belong to their pages.
 */
export function pageCounterOf(lines: readonly BandLine[]): PageCounter | undefined {
  const numbers = lines.map(line => numbersIn(line.text))
  const [first] = numbers
  if (!first || numbers.some(({ length }) => length !== first.length)) return undefined
  const offsets = (at: number) => numbers.map((line, index) => line[at]!.value - lines[index]!.page)
  const place = first.findIndex((_, at) => new Set(offsets(at)).size === 1 && numbers.every(line => !line[at]!.hasLeadingZero))
  const isConstant = first.every((number, at) => at === place || numbers.every(line => line[at]!.text === number.text))
  if (place < 0 || !isConstant || lines.length < 2) return undefined
  const { from, text } = first[place]!
  return { from, to: from + text.length, first: offsets(place)[0]! }
}

interface PrintedNumber {
  text: string
  from: number
  value: number
  hasLeadingZero: boolean
}

function numbersIn(text: string): PrintedNumber[] {
  const numbers = [...text.matchAll(DIGITS)].map(({ 0: digits, index }) => {
    const ascii = digits.normalize('NFKC')
    return { text: digits, from: index, value: Number(ascii), hasLeadingZero: ascii.length > 1 && ascii.startsWith('0') }
  })
  if (numbers.length > 0) return numbers
  const from = text.search(/[a-z]/i)
  const letters = text.slice(from).match(/^[a-z]+/i)?.[0] ?? ''
  const isRoman = ROMAN_NUMBER.test(letters.toLowerCase())
  return isRoman ? [{ text: letters, from, value: romanValue(letters), hasLeadingZero: false }] : []
}
