// Pictures, charts and shapes of a sheet, whose frames are anchored to its cells.

import { applySplices, type Splice } from '../../../office-graphics/xml'
import { ElementFinder, flagAttr, readRoot, type MarkupElement } from '../../../office-graphics/markup'
import { clampedPosition, movePosition, moveRange, type Axis, type Shift, type SheetShifts } from '../references/shifts'

/**
 * Moves the frames of drawings, and of buttons and embedded documents in a worksheet, when rows or
 * columns are shifted. Both rewriters find the corners of an anchor and hand them to moveCorners
 * one axis at a time, which runs their positions through moveMarks shift by shift and answers
 * splices. Splices count in the original text, so they are gathered first and applied together.
 * The boxes of notes use moveMarks too.
 */
interface Mark {
  position: number
  /** The corner lay in removed cells and now lies at the edge of what is left. */
  isClamped: boolean
}

const NAMES = { row: ['row', 'rowOff'], column: ['col', 'colOff'] } as const

export function shiftDrawingAnchors(xml: string, shifts: SheetShifts): string {
  // Taken from the root's own name: "xdr:wsDr" gives "xdr:", and a root without a colon gives no
  // prefix.
  const prefix = /^[^:]*:/.exec(readRoot(xml)?.name ?? '')?.[0] ?? ''
  const finder = new ElementFinder(xml)
  const splices: Splice[] = []
  for (const kind of ['twoCellAnchor', 'oneCellAnchor']) {
    for (const anchor of finder.all(prefix + kind)) {
      const corners = ['from', 'to'].flatMap(name => finder.next(prefix + name, anchor.contentFrom, anchor.contentTo) ?? [])
      for (const axis of ['row', 'column'] as const) splices.push(...moveCorners(xml, finder, prefix, corners, axis, shifts[axis]))
    }
  }
  return applySplices(xml, splices)
}

/** Buttons and embedded documents tell their place in the worksheet too. Some stay where they are, whatever comes in above. */
export function shiftObjectAnchors(worksheetXml: string, shifts: SheetShifts): string {
  if (!worksheetXml.includes('moveWithCells=')) return worksheetXml
  const finder = new ElementFinder(worksheetXml)
  const anchors = Array.from(finder.all('anchor')).filter(({ from, contentFrom }) =>
    flagAttr(worksheetXml.slice(from, contentFrom), 'moveWithCells'),
  )
  const splices = anchors.flatMap(({ contentFrom, contentTo }) => {
    const corners = ['from', 'to'].flatMap(name => finder.next(name, contentFrom, contentTo) ?? [])
    // In a worksheet the corners have no prefix, but the row and column elements inside them do.
    return (['row', 'column'] as const).flatMap(axis => moveCorners(worksheetXml, finder, 'xdr:', corners, axis, shifts[axis]))
  })
  return applySplices(worksheetXml, splices)
}

/** The marks of an anchor under one shift: two corners that a move keeps together, or one. */
export function moveMarks(marks: readonly Mark[], shift: Shift): Mark[] {
  if (shift.kind !== 'swap') return marks.map(mark => moveAnchorMark(mark, shift))
  const [first, last] = marks
  if (!first) return []
  if (!last) return [{ ...first, position: clampedPosition(first.position, shift) }]
  // Both ends move as one range, since moving each alone could tear the frame apart when only one
  // lies in the swapped cells.
  const { start, end } = moveRange(first.position, last.position, [shift], Infinity)!
  return [
    { ...first, position: start },
    { ...last, position: end },
  ]
}

function moveAnchorMark(mark: Mark, shift: Shift): Mark {
  const isRemoved = movePosition(mark.position, [shift]) === null
  // Once clamped, a mark stays so through later shifts, because its offset belonged to a cell that
  // is gone.
  return { position: clampedPosition(mark.position, shift), isClamped: mark.isClamped || isRemoved }
}

function moveCorners(
  xml: string,
  finder: ElementFinder,
  prefix: string,
  corners: readonly MarkupElement[],
  axis: Axis,
  shifts: readonly Shift[],
): Splice[] {
  const [name, offsetName] = NAMES[axis]
  const elements = corners.flatMap(corner => finder.next(prefix + name, corner.contentFrom, corner.contentTo) ?? [])
  const old = elements.map(element => Number(xml.slice(element.contentFrom, element.contentTo)))
  // A corner without a position is dropped above, and then the indexes of elements and corners
  // would no longer match. Such an axis stays as it is.
  if (elements.length < corners.length || !old.every(Number.isInteger)) return []
  const moved = shifts.reduce<Mark[]>(
    moveMarks,
    old.map(position => ({ position, isClamped: false })),
  )
  return moved.flatMap(({ position, isClamped }, at) => {
    // An offset into a removed cell means nothing at the edge, so it becomes 0, even where the
    // position comes out unchanged.
    const offset = isClamped ? finder.next(prefix + offsetName, corners[at]!.contentFrom, corners[at]!.contentTo) : undefined
    return [
      ...(position === old[at] ? [] : [withText(elements[at]!, String(position))]),
      ...(offset && xml.slice(offset.contentFrom, offset.contentTo) !== '0' ? [withText(offset, '0')] : []),
    ]
  })
}

function withText({ contentFrom, contentTo }: MarkupElement, insert: string): Splice {
  return { from: contentFrom, to: contentTo, insert }
}
