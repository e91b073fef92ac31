// Formulas of the whole workbook, written anew where cells that they name are moved or go.

import type { CellArea } from '../../../main/xlsx/contract'
import { columnKey, withoutSheetInRanges, withoutTableColumns, withoutTables } from '../../../main/xlsx/package'
import type { Book } from '../book/book'
import type { SheetsEditor } from '../editor/sheets-editor'
import { definedNames } from '../formula/defined-names'
import { marksOf, withReferences } from '../formula/references'
import { editCells, type CellEdit } from '../model/edits/cells'
import { withFeature } from '../model/edits/features'
import type { Lines } from '../model/edits/lines'
import { featureOf } from '../model/features'
import { totalsOf } from '../model/features/tables'
import { isOneCell } from '../model/selection'
import { followerOf, type Follower, type Place } from '../model/steps'
import { sheetOf, type Sheet, type Workbook } from '../model/workbook'
import { readFormulaCells } from '../book/formula-cells'

export type FormulaEdits = readonly { sheetId: string; edits: readonly CellEdit[] }[]

/** `rewrite` gets formulas without "=". Those that it answers unchanged stay as they are. */
export function rewrittenFormulas(
  { book, api, file }: SheetsEditor,
  rewrite: (formula: string, home: Sheet, place: Place) => string,
): Promise<FormulaEdits> {
  const steps = book.workbook.steps.length
  return Promise.all(
    book.workbook.sheets.map(async sheet => {
      const edits: CellEdit[] = []
      const add = (rowId: number, columnId: number, formula: string): void => {
        const [row, column] = [sheet.rows.placeOf(rowId), sheet.columns.placeOf(columnId)]
        if (row === undefined || column === undefined) return
        const text = rewrite(formula, sheet, { row, column })
        if (text !== formula) edits.push({ row, column, content: { value: null, formula: { text, steps } } })
      }
      for (const { row, column, value } of sheet.cells) {
        if (value.content?.formula) add(row, column, book.formula(sheet, value.content.formula))
      }
      if (sheet.source !== undefined) {
        const cells = await readFormulaCells(api, { sessionId: file.sessionId, sheetId: sheet.source })
        for (const { row, column, formula } of cells) {
          if (formula === undefined || sheet.cells.get(row, column)?.content) continue
          add(row, column, book.formula(sheet, book.formulaInFile(sheet, formula)))
        }
      }
      return { sheetId: sheet.id, edits }
    }),
  )
}

export function withFormulas(workbook: Workbook, changed: FormulaEdits): Workbook {
  return changed.reduce((now, { sheetId, edits }) => (edits.length > 0 ? editCells(now, sheetId, edits) : now), workbook)
}

/** What is allowed on a sheet is known once that has been read. */
export async function loadSources({ file }: Book): Promise<void> {
  await Promise.all(file.sheets.map(({ id }) => file.load(id)))
}

/** `isOfRule`: what it tells for the first of several cells counts on from there. */
type RewriteSource = (formula: string, home: Sheet, isOfRule?: boolean) => string

/** The same for what else reads cells: names, charts and lists of allowed values. `workbook` is that of the book with a change of its cells. */
export function withRewrittenSources(book: Book, workbook: Workbook, rewrite: RewriteSource): Workbook {
  const next = withRewrittenNames(book, workbook, rewrite)
  // Rules of newer programs stay as the file has them.
  const isRewritten = (sheet: Sheet, name: SourceName): boolean =>
    name === 'drawings' || (name === 'validation' && !book.feature(sheet, name).some(({ isExtended }) => isExtended))
  return withRewrittenFeatures(book, next, rewrite, isRewritten)
}

function withRewrittenNames(book: Book, workbook: Workbook, rewrite: RewriteSource): Workbook {
  const old = definedNames(book)
  // Names tell the sheets of their cells.
  const names = old.map(name => ({ ...name, formula: rewrite(name.formula, book.workbook.sheets[0]!) }))
  return names.some(({ formula }, at) => formula !== old[at]!.formula) ? { ...workbook, names } : workbook
}

type SourceName = 'drawings' | 'validation' | 'conditionalFormats'

function withRewrittenFeatures(
  book: Book,
  workbook: Workbook,
  rewrite: RewriteSource,
  isRewritten: (sheet: Sheet, name: SourceName) => boolean,
): Workbook {
  let next = workbook
  for (const sheet of book.workbook.sheets) {
    const { features } = sheetOf(workbook, sheet.id)
    for (const name of ['drawings', 'validation', 'conditionalFormats'] as const) {
      if (!isRewritten(sheet, name)) continue
      let isChanged = false
      const rewritten = (text: string, isOfRule: boolean): string => {
        const written = rewrite(text, sheet, isOfRule)
        isChanged ||= written !== text
        return written
      }
      const follower: Follower = {
        ...followerOf([], sheet.id),
        formula: text => rewritten(text, false),
        ruleFormula: (text, areas) => rewritten(text, areas.length > 1 || !areas.every(isOneCell)),
      }
      const value = featureOf(name).follow(features[name] ?? book.feature(sheet, name), follower)
      if (isChanged) next = withFeature(next, sheet.id, name, value as never)
    }
  }
  return next
}

/** Before cells go: what names nothing else says so. No save would write a formula that names removed cells. */
export function formulasWithout(editor: SheetsEditor, sheet: Sheet, isGone: (area: CellArea) => boolean): Promise<FormulaEdits> {
  const withoutTable = withoutTableCells(editor.book, sheet, isGone)
  return rewrittenFormulas(editor, (formula, home) =>
    withReferences(withoutTable(formula), ({ sheetName = home.name, area }, written) =>
      sheetName.toLowerCase() === sheet.name.toLowerCase() && isGone(area) ? '#REF!' : written,
    ),
  )
}

/** For tables that go, and columns and totals of others: formulas know them by their names. */
function withoutTableCells(book: Book, sheet: Sheet, isGone: (area: CellArea) => boolean): (formula: string) => string {
  const all = book.feature(sheet, 'tables')
  const tables = new Set(all.flatMap(({ name, range }) => (name !== undefined && isGone(range) ? name.toLowerCase() : [])))
  const columns = new Map(
    all.map(table => {
      const { name = '', range, columns: names = [] } = table
      const totals = totalsOf(table)
      const isColumnGone = (at: number): boolean =>
        isGone({ ...range, startColumn: range.startColumn + at, endColumn: range.startColumn + at })
      const gone = names.filter((_, at) => isColumnGone(at))
      return [name.toLowerCase(), new Set([...gone, ...(totals && isGone(totals) ? ['#Totals'] : [])].map(columnKey))]
    }),
  )
  return formula => withoutTableColumns(withoutTables(formula, tables), columns, undefined)
}

/** Before a sheet goes. Answers what takes its name out of formulas, names, and what the user has made or changed. */
export async function withoutSheetNamed(editor: SheetsEditor, gone: Sheet): Promise<(workbook: Workbook) => Workbook> {
  const { book } = editor
  const order = book.workbook.sheets.map(({ name }) => name)
  const tables = new Set(book.feature(gone, 'tables').flatMap(({ name }) => name?.toLowerCase() ?? []))
  const rewrite: RewriteSource = (formula, home) =>
    withReferences(withoutTables(withoutSheetInRanges(formula, gone.name, order), tables), ({ sheetName = home.name }, written) =>
      sheetName.toLowerCase() === gone.name.toLowerCase() ? '#REF!' : written,
    )
  const orphans = await rewrittenFormulas(editor, (formula, home) => (home.id === gone.id ? formula : rewrite(formula, home)))
  return workbook => {
    const named = withRewrittenNames(book, withFormulas(workbook, orphans), rewrite)
    return withRewrittenFeatures(
      book,
      named,
      rewrite,
      (home, name) => home.id !== gone.id && (name === 'drawings' || home.features[name] !== undefined),
    )
  }
}

/**
 * The same for names, and for charts, lists and rules that the user has made or changed: they would go on with other cells, which come into
 * the place of those that go. The rules of the file follow by themselves (`marksGone`).
 */
export function withoutGoneSources(
  book: Book,
  workbook: Workbook,
  sheet: Sheet,
  lines: Lines,
  isGone: (area: CellArea) => boolean,
): Workbook {
  // What is told for the first cell of a rule counts on from there, and names count from the cell that uses them.
  const isFixed = (written: string): boolean => marksOf(written).includes(lines === 'rows' ? 'r' : 'c')
  const withoutTable = withoutTableCells(book, sheet, isGone)
  const rewrite: RewriteSource = (formula, home) =>
    withReferences(withoutTable(formula), ({ sheetName = home.name, area }, written) =>
      sheetName.toLowerCase() === sheet.name.toLowerCase() && isFixed(written) && isGone(area) ? '#REF!' : written,
    )
  const named = withRewrittenNames(book, workbook, rewrite)
  return withRewrittenFeatures(book, named, rewrite, (home, name) => name === 'drawings' || home.features[name] !== undefined)
}
