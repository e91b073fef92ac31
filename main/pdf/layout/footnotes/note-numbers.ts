// Numbers of notes: digits, full-width digits, small Roman numerals.

import { romanValue } from '../measures'
import type { ExtractedChar } from '../records'

const DIGIT = /^[0-9０-９]$/
const ROMAN = /^[ivx]{1,6}$/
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
export function romanNumber(text: string): number | undefined {
  const value = ROMAN.test(text) ? romanValue(text) : 0
  return value >= 1 && value <= ROMAN_MAX ? value : undefined
}
