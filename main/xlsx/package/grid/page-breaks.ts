// The page breaks that a user has set. Each is told by the first row, or column, of the new page, and moves with it.

import { applySplices, type Splice } from '../../../office-graphics/xml'
import { ElementFinder, flagAttr, indexAttr, readRoot, setAttrs } from '../../../office-graphics/markup'
import { LAST_INDEX, clampedPosition, type SheetShifts } from '../references/shifts'

const SECTIONS = { rowBreaks: 'row', colBreaks: 'column' } as const

export function shiftPageBreaks(xml: string, shifts: SheetShifts): string {
  const sections = (readRoot(xml)?.children ?? []).filter(child => child.name in SECTIONS)
  const splices = sections.flatMap(({ name, from, contentFrom, contentTo, to }): Splice[] => {
    const axis = SECTIONS[name as keyof typeof SECTIONS]
    if (shifts[axis].length === 0) return []
    // By the new place: where a whole page is removed, two breaks become one.
    const breaks = new Map<number, string>()
    for (const element of new ElementFinder(xml).all('brk', contentFrom, contentTo)) {
      const tag = xml.slice(element.from, element.to)
      const id = shifts[axis].reduce(clampedPosition, indexAttr(tag, 'id') ?? 0)
      if (id > 0 && id <= LAST_INDEX[axis]) breaks.set(id, setAttrs(tag, { id }))
    }
    if (breaks.size === 0) return [{ from, to, insert: '' }]
    const tags = Array.from(breaks)
      .toSorted(([a], [b]) => a - b)
      .map(([, tag]) => tag)
    const counts = { count: tags.length, manualBreakCount: tags.filter(tag => flagAttr(tag, 'man')).length }
    return [{ from, to: contentTo, insert: setAttrs(xml.slice(from, contentFrom), counts) + tags.join('') }]
  })
  return applySplices(xml, splices)
}
