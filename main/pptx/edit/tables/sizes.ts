// Widths and heights, in the XML of a table's frame.

import { editFirst, firstTag, flagAttr, intAttr, setAttrs, type MarkupElement } from '../../../office-graphics/markup'
import { applySplices } from '../../../office-graphics/xml'
import type { Offset, OpenedDeck } from '../../model'
import { editElement, type ElementPlace } from '../elements/edit-element'
import { readTable, withFrameSize } from './table-markup'

type Size = Pick<Offset, 'cx' | 'cy'>

/** A table from right to left keeps its right edge. Nothing without such a column. */
export function withColumnWidth(xml: string, column: number, widthEmu: number): string | undefined {
  const { columns } = readTable(xml)
  const place = columns[column]
  if (!place) return undefined
  const width = atLeastOne(widthEmu)
  const grown = width - lengthOf(xml, place, 'w')
  const sized = withFrameSize(withLengths(xml, [place], 'w', [width]))
  const isRtl = flagAttr(firstTag(xml, 'a:tblPr'), 'rtl')
  if (!isRtl) return sized
  return editFirst(sized, 'p:xfrm', frame => editFirst(frame, 'a:off', place => setAttrs(place, { x: (intAttr(place, 'x') ?? 0) - grown })))
}

export function withRowHeight(xml: string, row: number, heightEmu: number): string | undefined {
  const place = readTable(xml).rows[row]
  return place && withFrameSize(withLengths(xml, [place], 'h', [atLeastOne(heightEmu)]))
}

/** The frame alone: other programs read there how high the rows have become with their texts. */
export function setTableFrameHeight(opened: OpenedDeck, place: ElementPlace, cy: number): void {
  editElement(opened, place, xml => editFirst(xml, 'p:xfrm', frame => editFirst(frame, 'a:ext', extent => setAttrs(extent, { cy }))))
}

/** All columns and rows grow or shrink alike. Answers how large the table is then: each keeps some room. */
export function resizeTable(opened: OpenedDeck, place: ElementPlace, size: Size): Size {
  editElement(opened, place, xml => withTableSize(xml, size))
  const { cx, cy } = place.slide.elements.find(({ id }) => id === place.el.id)!.transform.offset
  return { cx, cy }
}

function withTableSize(xml: string, size: Size): string {
  const scaled = (text: string, places: readonly MarkupElement[], name: 'w' | 'h', total: number): string =>
    withLengths(
      text,
      places,
      name,
      scaleToSum(
        places.map(place => lengthOf(text, place, name)),
        Math.max(places.length, Math.round(total)),
      ),
    )
  const widened = scaled(xml, readTable(xml).columns, 'w', size.cx)
  return withFrameSize(scaled(widened, readTable(widened).rows, 'h', size.cy))
}

/** Whole numbers from 1 on; what rounding leaves goes to the last. */
function scaleToSum(lengths: readonly number[], total: number): number[] {
  const sum = lengths.reduce((all, length) => all + length, 0)
  if (sum <= 0) return [...lengths]
  const scaled = lengths.map(length => atLeastOne((length * total) / sum))
  const rest = total - scaled.reduce((all, length) => all + length, 0)
  return [...scaled.slice(0, -1), Math.max(1, scaled.at(-1)! + rest)]
}

function withLengths(xml: string, places: readonly MarkupElement[], name: 'w' | 'h', lengths: readonly number[]): string {
  return applySplices(
    xml,
    places.map(({ from, contentFrom }, index) => ({
      from,
      to: contentFrom,
      insert: setAttrs(xml.slice(from, contentFrom), { [name]: lengths[index]! }),
    })),
  )
}

function lengthOf(xml: string, { from, contentFrom }: MarkupElement, name: 'w' | 'h'): number {
  return intAttr(xml.slice(from, contentFrom), name) ?? 0
}

function atLeastOne(length: number): number {
  return Math.max(1, Math.round(length))
}
