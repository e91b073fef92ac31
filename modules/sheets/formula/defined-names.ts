// Names for cells and formulas: as the user has made them, or those of the file.

import type { Book } from '../book/book'
import { namedCells } from './references'
import type { SheetCells } from './cell-ranges'
import { followerOf, type Step } from '../model/steps'
import type { DefinedName } from '../model/workbook'

interface NamesNow {
  steps: readonly Step[]
  names: readonly DefinedName[]
}

/** Asked at each selection, by the name box and by rules; they change seldom. */
const namesInFile = new WeakMap<Book, NamesNow>()
const cellNames = new WeakMap<Book, { lists: readonly unknown[]; names: readonly string[] }>()

export function definedNames(book: Book): readonly DefinedName[] {
  const { names, steps } = book.workbook
  if (names) return names
  const known = namesInFile.get(book)
  if (known?.steps === steps) return known.names
  const followed = followedNames(book)
  namesInFile.set(book, { steps, names: followed })
  return followed
}

function followedNames({ workbook, file }: Book): DefinedName[] {
  const follower = followerOf(workbook.steps, '')
  return file.record.definedNames.map(({ name, formula, sheetIndex }) => {
    const sheetId = sheetIndex === undefined ? undefined : file.record.sheets[sheetIndex]?.id
    return { name, formula: follower.formula(formula), ...(sheetId !== undefined && { sheetId }) }
  })
}

/** What a name means on a sheet: its own names come before those of the whole workbook. */
export function nameNow(book: Book, name: string, sheetId: string): DefinedName | undefined {
  const same = definedNames(book).filter(one => one.name.toLowerCase() === name.toLowerCase())
  return same.find(one => one.sheetId === sheetId) ?? same.find(one => one.sheetId === undefined)
}

/** "B5:C9", "Sheet!A1", a defined name, or a table, whose totals do not count. Undefined for what stands for no one area. */
export function cellsOfName(book: Book, typed: string, sheetId: string): SheetCells | undefined {
  const name = typed.trim()
  for (const sheet of book.workbook.sheets) {
    const table = book.feature(sheet, 'tables').find(one => one.name?.toLowerCase() === name.toLowerCase())
    if (!table) continue
    const { range, totalsRowCount = 0 } = table
    return { sheetId: sheet.id, area: { ...range, endRow: range.endRow - totalsRowCount } }
  }
  const defined = nameNow(book, name, sheetId)
  const [named, ...more] = namedCells(`=${defined?.formula ?? name}`)
  if (!named || more.length > 0 || (!defined && named.to !== name.length + 1)) return undefined
  const sheet = book.workbook.sheets.find(one =>
    named.sheetName === undefined ? one.id === sheetId : one.name.toLowerCase() === named.sheetName.toLowerCase(),
  )
  return sheet && { sheetId: sheet.id, area: named.area }
}

/** The names of cells and tables, each once, in the order of the alphabet. Those that programs keep for themselves are left out. */
export function namesOfCells(book: Book): readonly string[] {
  const lists = [definedNames(book), ...book.workbook.sheets.map(sheet => book.feature(sheet, 'tables'))]
  const known = cellNames.get(book)
  if (known?.lists.length === lists.length && lists.every((list, at) => list === known.lists[at])) return known.names
  const all = new Set(lists.flat().flatMap(({ name }) => (name?.startsWith('_xl') ? [] : (name ?? []))))
  const names = [...all].toSorted(new Intl.Collator().compare)
  cellNames.set(book, { lists, names })
  return names
}
