// Notes of cells: their texts, the threads of replies, and the boxes that show them. Those of removed cells go. Buttons and embedded
// documents have boxes in the same part.

import { applySplices, type Splice } from '../../../office-graphics/xml'
import { ElementFinder, rawAttr, setAttrs, type MarkupElement } from '../../../office-graphics/markup'
import { moveRefRange } from '../references/formula-references'
import { movePosition, type Axis, type SheetShifts } from '../references/shifts'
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

export interface NoteBox extends MarkupElement {
  /** Where it says this of its cell. */
  field: (name: 'Row' | 'Column' | 'Anchor' | 'MoveWithCells') => MarkupElement | undefined
}

export function noteBoxesIn(xml: string): NoteBox[] {
  return boxesIn(xml).filter(({ isNote }) => isNote)
}

/** Other shapes of the same part, such as the pictures of a page header, belong to no cell. */
function boxesIn(xml: string): (NoteBox & { isNote: boolean })[] {
  const finder = new ElementFinder(xml)
  return Array.from(finder.all('v:shape')).flatMap(shape => {
    // Programs name this vocabulary as they like.
    const [, prefix] = /<([\w.-]+:)ClientData[\s>]/.exec(xml.slice(shape.contentFrom, shape.contentTo)) ?? []
    const data = prefix && finder.next(`${prefix}ClientData`, shape.contentFrom, shape.contentTo)
    if (!data) return []
    const isNote = rawAttr(xml.slice(data.from, data.contentFrom), 'ObjectType') === 'Note'
    return { ...shape, isNote, field: name => finder.next(prefix + name, data.contentFrom, data.contentTo) }
  })
}

export function shiftNoteShapes(xml: string, shifts: SheetShifts): string {
  const splices = boxesIn(xml).flatMap(({ from, to, isNote, field }): Splice[] => {
    if (!isNote) return shiftObjectBox(xml, field, shifts)
    const splices: Splice[] = []
    for (const [name, axis] of [
      ['Row', 'row'],
      ['Column', 'column'],
    ] as const) {
      const element = field(name)
      const position = element && Number(xml.slice(element.contentFrom, element.contentTo))
      if (!element || position === undefined || !Number.isInteger(position)) continue
      const moved = movePosition(position, shifts[axis])
      if (moved === null) return [{ from, to, insert: '' }]
      if (moved !== position) splices.push({ from: element.contentFrom, to: element.contentTo, insert: String(moved) })
    }
    const anchor = field('Anchor')
    const old = anchor && xml.slice(anchor.contentFrom, anchor.contentTo)
    const moved = old && shiftBox(old, shifts)
    if (anchor && moved && moved !== old) splices.push({ from: anchor.contentFrom, to: anchor.contentTo, insert: moved })
    return splices
  })
  return applySplices(xml, splices)
}

/** The element, in spite of its name, says that the object stays where it is. */
function shiftObjectBox(xml: string, field: NoteBox['field'], shifts: SheetShifts): Splice[] {
  const [anchor, stays] = [field('Anchor'), field('MoveWithCells')]
  if (!anchor || (stays && !/false/i.test(xml.slice(stays.contentFrom, stays.contentTo)))) return []
  const old = xml.slice(anchor.contentFrom, anchor.contentTo)
  const moved = withMovedNumbers(old, (start, end, axis) => {
    const marks = shifts[axis].reduce(
      moveMarks,
      [start, end].map(position => ({ position, isClamped: false })),
    )
    return marks.map(({ position }) => position)
  })
  return moved === old ? [] : [{ from: anchor.contentFrom, to: anchor.contentTo, insert: moved }]
}

/** A box may stand astride rows that change places. It then follows its first corner. */
function shiftBox(text: string, shifts: SheetShifts): string {
  return withMovedNumbers(text, (start, end, axis) => {
    const [mark] = shifts[axis].reduce(moveMarks, [{ position: start, isClamped: false }])
    return [mark!.position, mark!.position + end - start]
  })
}

/** Eight numbers: column and offset, row and offset, for the upper left corner and for the lower right one. */
function withMovedNumbers(text: string, move: (start: number, end: number, axis: Axis) => readonly number[]): string {
  const numbers = Array.from(text.matchAll(/-?\d+/g), ([number]) => Number(number))
  if (numbers.length !== 8) return text
  for (const [start, end, axis] of [
    [0, 4, 'column'],
    [2, 6, 'row'],
  ] as const) {
    const [from, to] = move(numbers[start]!, numbers[end]!, axis)
    numbers[start] = from!
    numbers[end] = to!
  }
  let next = 0
  return text.replace(/-?\d+/g, () => String(numbers[next++]))
}
