// Dashes of lines, by the names that files give them.

import { at, findChildren, intAttr, valOf, type XNode } from '../xml'

/** In widths of the line, a dash first. */
export const DASHES: ReadonlyMap<string, readonly number[]> = new Map([
  ['dot', [1, 3]],
  ['dash', [4, 3]],
  ['lgDash', [8, 3]],
  ['dashDot', [4, 3, 1, 3]],
  ['lgDashDot', [8, 3, 1, 3]],
  ['lgDashDotDot', [8, 3, 1, 3, 1, 3]],
  ['sysDot', [1, 1]],
  ['sysDash', [3, 1]],
  ['sysDashDot', [3, 1, 1, 1]],
  ['sysDashDotDot', [3, 1, 1, 1, 1, 1]],
])
const WHOLE = 100_000

/** Lengths of a line's own count as the dashes that they come closest to. */
export function readDash(line: XNode): string | undefined {
  const own = findChildren(at(line, 'a:custDash'), 'a:ds').flatMap(dash => [length(dash, 'd'), length(dash, 'sp')])
  if (own.length === 0) return valOf(line, 'a:prstDash')
  const alike = [...DASHES].filter(([, lengths]) => lengths.length === own.length)
  const distance = (lengths: readonly number[]): number => lengths.reduce((sum, one, at) => sum + Math.abs(Math.log(one / own[at]!)), 0)
  return alike.toSorted(([, a], [, b]) => distance(a) - distance(b))[0]?.[0] ?? 'dash'
}

function length(dash: XNode, name: string): number {
  return Math.max((intAttr(dash, name) ?? 0) / WHOLE, 0.1)
}
