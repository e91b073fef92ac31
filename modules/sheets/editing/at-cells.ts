// What belongs to single cells beside their contents, and goes where these go: links and notes.

import type { CellArea } from '../../../main/xlsx/contract'
import type { Book } from '../book/book'
import type { CellEdit } from '../model/edits/cells'
import { withFeature } from '../model/edits/features'
import type { Note } from '../model/features/notes'
import { contains } from '../model/selection'
import { linkNow, type Place } from '../model/steps'
import type { Sheet, Workbook } from '../model/workbook'

export type Links = ReadonlyMap<string, string>

export function placeKey({ row, column }: Place): string {
  return `${row},${column}`
}

/** By `placeKey`. */
export function linksIn(book: Book, sheet: Sheet, area: CellArea): Links {
  const links = new Map<string, string>()
  const placeOf = (row: number, column: number): Place | undefined => {
    const place = { row: sheet.rows.placeOf(row) ?? -1, column: sheet.columns.placeOf(column) ?? -1 }
    return contains(area, place) ? place : undefined
  }
  const { steps } = book.workbook
  const inFile = book.fileSheet(sheet)
  for (const { range, target } of inFile?.hyperlinks.toReversed() ?? []) {
    const link = linkNow({ target, steps: 0 }, steps, sheet.id)
    for (let row = range.startRow; row <= Math.min(range.endRow, inFile!.record.rowCount); row++) {
      for (let column = range.startColumn; column <= Math.min(range.endColumn, inFile!.record.columnCount); column++) {
        const place = placeOf(row, column)
        if (place) links.set(placeKey(place), link)
      }
    }
  }
  for (const { row, column, value } of sheet.cells) {
    const place = value.link === undefined ? undefined : placeOf(row, column)
    if (place && value.link) links.set(placeKey(place), linkNow(value.link, steps, sheet.id))
    else if (place) links.delete(placeKey(place))
  }
  return links
}

/** For a cell that gets another link, or none. */
export function linkEdit(link: string | undefined, old: string | undefined): Pick<CellEdit, 'link'> {
  return link === old ? {} : { link: link ?? null }
}

/** `placeAfter` answers undefined for a note that goes with its cell. */
export function withMovedNotes(book: Book, workbook: Workbook, sheet: Sheet, placeAfter: (place: Place) => Place | undefined): Workbook {
  const notes = book.feature(sheet, 'notes')
  const moved = notes.flatMap((note): Note[] => {
    const place = placeAfter(note)
    return place === undefined ? [] : [place.row === note.row && place.column === note.column ? note : { ...note, ...place }]
  })
  const areSame = moved.length === notes.length && moved.every((note, at) => note === notes[at])
  return areSame ? workbook : withFeature(workbook, sheet.id, 'notes', moved)
}

/** More in one paste nobody reads, and no save could write. */
const MOST_COPIES = 10_000

/** In another cell. A conversation becomes a note that every program shows: newer ones would bring it back from the cell that has it. */
export function copiedNote({ author, text, conversation }: Note, { row, column }: Place): Note {
  return { row, column, author: conversation === undefined ? author : '', text: conversation ?? text }
}

/** They take the place of those that the cells have. Cells that are copied without one leave these alone. */
export function withCopiedNotes(book: Book, workbook: Workbook, sheet: Sheet, copies: readonly Note[]): Workbook {
  if (copies.length === 0 || copies.length > MOST_COPIES) return workbook
  const taken = new Set(copies.map(placeKey))
  return withFeature(workbook, sheet.id, 'notes', [...book.feature(sheet, 'notes').filter(note => !taken.has(placeKey(note))), ...copies])
}
