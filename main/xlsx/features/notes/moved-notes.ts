// Notes that have gone along with their cells, in a sorted list say. Before anything else of them is changed, each part that tells where
// they stand gets their new places.

import { ElementFinder, rawAttr, setAttrs, type MarkupElement } from '../../../office-graphics/markup'
import { applySplices, type Splice } from '../../../office-graphics/xml'
import { noteBoxesIn, toA1Address } from '../../package'
import type { Note } from './comments-part'

type Place = Pick<Note, 'row' | 'column'>

/** By the address that a note has in the file. What stands anywhere else is gone. */
export type NoteMoves = ReadonlyMap<string, Place>

export function noteMoves(notes: readonly Note[]): NoteMoves {
  const moved = notes.flatMap(({ row, column, was }) => (was ? [[addressOf(was), { row, column }] as const] : []))
  const stayed = notes.flatMap(({ row, column, was }) => (was ? [] : [[addressOf({ row, column }), { row, column }] as const]))
  // A new note may stand where another one was.
  return new Map([...stayed, ...moved])
}

/** For the notes of a sheet (`comment`) and for their threads (`threadedComment`). */
export function withMovedNotes(xml: string, element: 'comment' | 'threadedComment', moves: NoteMoves): string {
  const splices = Array.from(new ElementFinder(xml).all(element)).flatMap(({ from, contentFrom, to }): Splice[] => {
    const tag = xml.slice(from, contentFrom)
    const ref = rawAttr(tag, 'ref') ?? ''
    const place = moves.get(ref)
    if (!place) return [{ from, to, insert: '' }]
    const address = addressOf(place)
    return address === ref ? [] : [{ from, to: contentFrom, insert: setAttrs(tag, { ref: address }) }]
  })
  return applySplices(xml, splices)
}

/** Their boxes keep their distance from the cells. */
export function withMovedBoxes(xml: string, moves: NoteMoves): string {
  const numberIn = (element: MarkupElement | undefined): number => Number(element && xml.slice(element.contentFrom, element.contentTo))
  const splices = noteBoxesIn(xml).flatMap(({ from, to, field }): Splice[] => {
    const [rowField, columnField, anchor] = [field('Row'), field('Column'), field('Anchor')]
    const was = { row: numberIn(rowField), column: numberIn(columnField) }
    const place = moves.get(addressOf(was))
    if (!rowField || !columnField || !place) return [{ from, to, insert: '' }]
    if (place.row === was.row && place.column === was.column) return []
    const written = (element: MarkupElement, text: string): Splice => ({ from: element.contentFrom, to: element.contentTo, insert: text })
    const box = anchor && movedBox(xml.slice(anchor.contentFrom, anchor.contentTo), place.row - was.row, place.column - was.column)
    return [
      ...(box === undefined ? [] : [written(anchor!, box)]),
      written(rowField, String(place.row)),
      written(columnField, String(place.column)),
    ]
  })
  return applySplices(xml, splices)
}

/** Eight numbers: column and offset, row and offset, for the upper left corner and for the lower right one. */
function movedBox(text: string, rows: number, columns: number): string {
  let at = -1
  return text.replaceAll(/-?\d+/g, number => {
    at++
    return at % 2 === 1 ? number : String(Math.max(0, Number(number) + (at % 4 === 0 ? columns : rows)))
  })
}

function addressOf({ row, column }: Place): string {
  return toA1Address(row, column)
}
