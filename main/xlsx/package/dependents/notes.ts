// Notes of cells: their texts, the threads of replies, and the boxes that show them. Those of removed cells go.

import { applySplices, type Splice } from '../../../office-graphics/xml'
import { ElementFinder, rawAttr, setAttrs } from '../../../office-graphics/markup'
import { moveRefRange } from '../references/formula-references'
import { movePosition, type SheetShifts } from '../references/shifts'
import { moveMarks } from './drawing-anchors'

/** For the notes of a sheet (`comment`) and for their threads (`threadedComment`). */
export function shiftNotes(xml: string, element: 'comment' | 'threadedComment', shifts: SheetShifts): string {
  const splices = Array.from(new ElementFinder(xml).all(element)).flatMap(({ from, contentFrom, to }): Splice[] => {
    const tag = xml.slice(from, contentFrom)
    const ref = rawAttr(tag, 'ref') ?? ''
    const moved = moveRefRange(ref, shifts)
    if (moved === null) return [{ from, to, insert: '' }]
    return moved === ref ? [] : [{ from, to: contentFrom, insert: setAttrs(tag, { ref: moved }) }]
  })
  return applySplices(xml, splices)
}

/** The boxes of notes. Other shapes of the same part, such as the pictures of a page header, belong to no cell. */
export function shiftNoteShapes(xml: string, shifts: SheetShifts): string {
  const finder = new ElementFinder(xml)
  const splices = Array.from(finder.all('v:shape')).flatMap((shape): Splice[] => {
    const data = finder.next('x:ClientData', shape.contentFrom, shape.contentTo)
    if (!data || rawAttr(xml.slice(data.from, data.contentFrom), 'ObjectType') !== 'Note') return []
    const field = (name: string) => finder.next(name, data.contentFrom, data.contentTo)
    const splices: Splice[] = []
    for (const [name, axis] of [
      ['x:Row', 'row'],
      ['x:Column', 'column'],
    ] as const) {
      const element = field(name)
      const position = element && Number(xml.slice(element.contentFrom, element.contentTo))
      if (!element || position === undefined || !Number.isInteger(position)) continue
      const moved = movePosition(position, shifts[axis])
      if (moved === null) return [{ from: shape.from, to: shape.to, insert: '' }]
      if (moved !== position) splices.push({ from: element.contentFrom, to: element.contentTo, insert: String(moved) })
    }
    const anchor = field('x:Anchor')
    const old = anchor && xml.slice(anchor.contentFrom, anchor.contentTo)
    const moved = old && shiftBox(old, shifts)
    if (anchor && moved && moved !== old) splices.push({ from: anchor.contentFrom, to: anchor.contentTo, insert: moved })
    return splices
  })
  return applySplices(xml, splices)
}

/** Eight numbers: column and offset, row and offset, for the upper left corner and for the lower right one. */
function shiftBox(text: string, shifts: SheetShifts): string {
  const numbers = Array.from(text.matchAll(/-?\d+/g), ([number]) => Number(number))
  if (numbers.length !== 8) return text
  for (const [start, end, axis] of [
    [0, 4, 'column'],
    [2, 6, 'row'],
  ] as const) {
    // A box may stand astride rows that change places. It then follows its first corner.
    const size = numbers[end]! - numbers[start]!
    const [mark] = shifts[axis].reduce(moveMarks, [{ position: numbers[start]!, isClamped: false }])
    numbers[start] = mark!.position
    numbers[end] = mark!.position + size
  }
  let next = 0
  return text.replace(/-?\d+/g, () => String(numbers[next++]))
}
