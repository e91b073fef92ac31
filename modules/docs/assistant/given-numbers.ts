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

export function isSame(own: string, wanted: string, numbers: readonly string[]): boolean {
  return [wanted, withoutNumber(wanted, numbers)].some(words => loosely(words) === loosely(own))
}

/** The bullet or number with which a text begins: "-", "4.2(a)", "Cláusula 2.ª 1". */
export function toldBefore(words: string): string | undefined {
  const { kind, label = '' } = typedNumber(words) ?? {}
  const heading = kind === 'clause' ? label : ''
  const own = /^\s*(?:-|\(?[\d.]+\)?(?:\(?\p{L}{1,4}\))?|\(?\p{L}{1,4}\))(?=\s)/u.exec(words.slice(heading.length))?.[0] ?? ''
  return heading + own || undefined
}

/** Numbers come by themselves, whichever a model gives. Nothing changes where no words are left. */
export function newWords(old: string, now: string | undefined, numbers: readonly string[]): string | undefined {
  if (!now) return now
  // The number of a list comes without its point.
  const kinds = [old, ...numbers.flatMap(number => [`${number} `, `${number}. `])].map(words => typedNumber(words)?.kind)
  const given = typedNumber(now)
  const cited = /^\d+(?:\.\d+)*\(\p{L}{1,4}\)(?=\s)/u.exec(now)?.[0]
  const others = [given && kinds.includes(given.kind) ? given.label : undefined, cited].filter(label => label !== undefined)
  return withoutNumber(now, [...numbers, ...others]) || undefined
}
