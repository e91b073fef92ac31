// Numbers of notes: digits, full-width digits, small Roman numerals.

import type { ExtractedChar } from '../records'

const DIGIT = /^[0-9０-９]$/
const ROMAN = /^[ivx]{1,6}$/
const ROMAN_VALUES: Readonly<Record<string, number>> = { i: 1, v: 5, x: 10 }
const ROMAN_MAX = 40

export function isDigit(char: ExtractedChar): boolean {
  return DIGIT.test(char.text)
}

export function digitValue(digits: readonly ExtractedChar[]): number {
  return Number(
    digits
      .map(char => char.text)
      .join('')
      .normalize('NFKC'),
  )
}

/** Nothing for other letters, and beyond 40. */
export function romanValue(text: string): number | undefined {
  if (!ROMAN.test(text)) return undefined
  const values = Array.from(text, letter => ROMAN_VALUES[letter]!)
  const value = values.reduce((sum, one, index) => sum + (one < (values[index + 1] ?? 0) ? -one : one), 0)
  return value >= 1 && value <= ROMAN_MAX ? value : undefined
}
