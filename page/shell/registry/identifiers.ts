// Numbers of companies and persons: whether their check digits are right, and which number a typed text stands for.

import type { RegistryLang } from './words'

export type LookupTarget = { kind: 'name' | 'inn' | 'ogrn' | 'nif' | 'invalid'; value: string }

const INN_10 = [2, 4, 10, 3, 5, 9, 4, 6, 8]
const INN_12_11 = [7, 2, 4, 10, 3, 5, 9, 4, 6, 8]
const INN_12_12 = [3, 7, 2, 4, 10, 3, 5, 9, 4, 6, 8]
const NIF = [9, 8, 7, 6, 5, 4, 3, 2]

/** Beginnings of the numbers that are given out. */
const NIF_FORM = /^(?:[1235-9]\d|45)\d{7}$/

const BARE_NUMBER = /^[\d\s.,-]*\d[\d\s.,-]*$/
const LABELLED_NUMBER = /^(?:инн|огрнип|огрн|nipc|nif|pt|inn|ogrnip|ogrn|tin)?[\s:.№#-]*[\d\s.,-]+$/iu

/** Whether the number is that of an organisation (10 digits) or a person (12). */
export function isValidInn(text: string): boolean {
  const digits = onlyDigits(text)
  if (digits.length === 10) return controlDigit(digits, INN_10) === Number(digits[9])
  if (digits.length !== 12) return false
  return controlDigit(digits, INN_12_11) === Number(digits[10]) && controlDigit(digits, INN_12_12) === Number(digits[11])
}

/** The state registration number of an organisation (13 digits) or a sole entrepreneur (15). */
export function isValidOgrn(text: string): boolean {
  const digits = onlyDigits(text)
  if (digits.length !== 13 && digits.length !== 15) return false
  // With 14 digits it is still exact.
  const number = Number(digits.slice(0, -1))
  return (number % (digits.length - 2)) % 10 === Number(digits.at(-1))
}

/** Nine digits and nothing else. */
export function isValidNif(text: string): boolean {
  if (!NIF_FORM.test(text)) return false
  const rest = weightedSum(text, NIF) % 11
  return (rest < 2 ? 0 : 11 - rest) === Number(text[8])
}

/** The tax number of a legal person. */
export function isValidNipc(text: string): boolean {
  return /^[5-9]/.test(text) && isValidNif(text)
}

/** Nothing for an empty text. `labelled`: numbers behind a label such as "NIF" count too. Portuguese registers know no other number. */
export function resolveLookupTarget(
  text: string,
  { labelled = false, contour }: { labelled?: boolean; contour?: RegistryLang } = {},
): LookupTarget | undefined {
  const typed = text.trim()
  if (!typed) return undefined
  const value = onlyDigits(typed)
  const isNumber = BARE_NUMBER.test(typed) || (labelled && LABELLED_NUMBER.test(typed))
  if (!isNumber || !value) return { kind: 'name', value: typed }
  if (contour === 'pt') return { kind: isValidNif(value) ? 'nif' : 'invalid', value }
  return { kind: isValidInn(value) ? 'inn' : isValidOgrn(value) ? 'ogrn' : 'invalid', value }
}

function onlyDigits(text: string): string {
  return text.replace(/\D/g, '')
}

function controlDigit(digits: string, weights: readonly number[]): number {
  return (weightedSum(digits, weights) % 11) % 10
}

function weightedSum(digits: string, weights: readonly number[]): number {
  return weights.reduce((sum, weight, index) => sum + weight * Number(digits[index]), 0)
}
