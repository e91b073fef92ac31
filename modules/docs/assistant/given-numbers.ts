// Numbers that a model gives with the words of a clause. They come by themselves, and are no part of its words.

import { loosely } from '../../../common'
import { typedNumber } from './clause-paths'

/** "12 months" in clause 1 does not begin with its number. */
export function withoutNumber(words: string, numbers: readonly string[]): string {
  const number = numbers.find(
    one => one && loosely(words).startsWith(loosely(one)) && !/^(?:[\p{L}\p{N}]|[.,]\p{N})/u.test(words.slice(one.length)),
  )
  return number === undefined ? words : words.slice(number.length).replace(/^[.):\s]+/, '')
}

/** Models give a blank where a tab or several blanks stand. */
export function isSame(own: string, wanted: string, numbers: readonly string[]): boolean {
  const plain = (words: string): string => loosely(words).replaceAll(/\s+/g, ' ')
  return [wanted, withoutNumber(wanted, numbers)].some(words => plain(words) === plain(own))
}

/** The bullet or number with which a text begins: "-", "4.2(a)", "Cláusula 2.ª 1". */
export function toldBefore(words: string): string | undefined {
  const { kind, label = '' } = typedNumber(words) ?? {}
  const heading = kind === 'clause' ? label : ''
  const own = /^\s*(?:-|\(?[\d.]+\)?(?:\(?\p{L}{1,4}\))?|\(?\p{L}{1,4}\))(?=\s)/u.exec(words.slice(heading.length))?.[0] ?? ''
  return heading + own || undefined
}

/** As clauses are told: "3", "2.1" and "2.1(a)". */
const TOLD = /^(\d+(?:\.\d+)*)(?:(?:\(\p{L}{1,4}\))+(?=\s)|\.?(?=\s+["“«(]?\p{Lu}))/u
/** So many clauses may come or go before one in a single change. */
const MOST_MOVED = 5

/** The number that a model expects where `own` stands now: others go or come before it. "30 Days" begins with none. */
export function expectedNumber(words: string, own: string): string | undefined {
  const [label, digits] = TOLD.exec(words.trimStart()) ?? []
  if (!label || !/^\d/.test(own)) return undefined
  const isCounted = /[.(]/.test(label.replace(/\.$/, '')) ? /[.(]/.test(own) : Math.abs(Number(digits) - Number(own)) <= MOST_MOVED
  return isCounted ? label : undefined
}

/** How deep a clause lies that is told so; nothing for other lines. */
export function toldDepth(line: string): number | undefined {
  const [label, digits] = TOLD.exec(line.trimStart()) ?? []
  return label === undefined ? undefined : digits!.split('.').length + label.split('(').length - 1
}

/** Numbers come by themselves, whichever a model gives. Nothing changes where no words are left. */
export function newWords(old: string, now: string | undefined, numbers: readonly string[]): string | undefined {
  if (!now) return now
  // The number of a list comes without its point.
  const kinds = [old, ...numbers.flatMap(number => [`${number} `, `${number}. `])].map(words => typedNumber(words)?.kind)
  const given = typedNumber(now)
  const others = [given && kinds.includes(given.kind) ? given.label : undefined, expectedNumber(now, numbers[0] ?? '')].filter(
    label => label !== undefined,
  )
  return withoutNumber(now, [...numbers, ...others]) || undefined
}
