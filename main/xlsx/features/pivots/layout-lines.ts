// The lines of a pivot table's rows or columns. In the file, a line leaves out the leading members that it shares with the one before.

import { element } from '../../../office-graphics/markup'
import { attrsOf, findChildren, integerOf, type XNode } from '../../../office-graphics/xml'
import type { PivotDefinitionLine, PivotLayoutLine } from '../../contract'

/** No pivot table has more levels; a damaged one may claim any number. */
const MAX_LEVELS = 64

/** The grand total comes last. */
export function linesXml(name: 'rowItems' | 'colItems', lines: readonly PivotLayoutLine[]): string {
  let before: readonly number[] = []
  const items = lines.map(({ t, members }) => {
    let shared = 0
    while (shared < members.length - 1 && before[shared] === members[shared]) shared++
    before = members
    const own = members.slice(shared).map(member => element('x', { v: member || undefined }))
    return element('i', { r: shared || undefined, t: t === 'data' ? undefined : t }, own.join(''))
  })
  return element(name, { count: lines.length + 1 }, `${items.join('')}<i t="grand"><x/></i>`)
}

/** A table that tells no lines has one. */
export function readLines(items: XNode | undefined, levelCount: number): PivotDefinitionLine[] {
  if (!items) return [{ t: 'data', members: [], depth: 0, dataField: 0 }]
  let members = Array<number | null>(levelCount).fill(null)
  let dataField = 0
  return findChildren(items, 'i').map(line => {
    const { t = 'data', r, i } = attrsOf(line)
    const shared = Math.min(integerOf(r) ?? 0, MAX_LEVELS)
    const own = findChildren(line, 'x').map(x => integerOf(attrsOf(x)['v']) ?? 0)
    const depth = shared + own.length
    // Deeper levels of a line with data are those of the line before.
    const rest = t === 'data' ? members.slice(depth) : members.slice(depth).fill(null)
    members = [...Array.from({ length: shared }, (_, level) => members[level] ?? null), ...own, ...rest]
    dataField = integerOf(i) ?? dataField
    return { t, members, depth: t === 'grand' ? 0 : depth, dataField }
  })
}
