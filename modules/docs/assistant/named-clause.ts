// Whether a place lies in the clause that a model names.

import { clausePathAt, numbersOf } from './clause-paths'
import type { ToldDocument } from './told-text'

/** By its name, by its numbers alone, or within the clause: the closest way in which any of the places fits. */
export function isInClause(document: ToldDocument, at: number, clause: string, others: readonly { at: number }[]): boolean {
  const wanted = numbersOf(clause)
  const isCalled = (_: ToldDocument, place: number): boolean =>
    lettersOf(clausePathAt(document, place).labels.join(' ')) === lettersOf(clause)
  const has = (_: ToldDocument, place: number): boolean => clausePathAt(document, place).numbers.join() === wanted.join()
  const ways = wanted.length > 0 ? [isCalled, has, isWithin, isWithinCalled] : [isCalled, isWithinCalled]
  return ways.find(fits => others.some(one => fits(document, one.at, clause)))?.(document, at, clause) ?? false
}

export function isWithin(document: ToldDocument, at: number, clause: string): boolean {
  const { numbers } = clausePathAt(document, at)
  const wanted = numbersOf(clause)
  return wanted.length > 0 && wanted.every((part, index) => part === numbers[index])
}

export function isWithinCalled(document: ToldDocument, at: number, clause: string): boolean {
  const { labels } = clausePathAt(document, at)
  return labels.some((_, index) => lettersOf(labels.slice(0, index + 1).join(' ')) === lettersOf(clause))
}

function lettersOf(number: string): string {
  return number
    .replace(/^clause /i, '')
    .replaceAll(/[^\p{L}\p{N}]/gu, '')
    .toLowerCase()
}
