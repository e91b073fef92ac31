// What the open workbook holds now: what the user has changed, over what the file has, with the results of formulas as last calculated.

import { PLAIN_STYLE, type CellArea, type CellScalar, type CellStyle, type RichRun } from '../../../main/xlsx/contract'
import { valueAt, type ValueSpan } from '../../../main/xlsx/package'
import { BLANK_SHEET, type FileSheet } from '../model/feature'
import { featureInFile, featureOf, type FeatureName, type FeatureValues } from '../model/features'
import { copyFollower, followerOf, formulaNow, type FormulaText, type Place, type Step } from '../model/steps'
import { cellCount, isWholeColumns, isWholeRows } from '../model/selection'
import { copyIdOf, sheetOf, type Sheet, type Workbook } from '../model/workbook'
import type { CellRecord } from './cell-blocks'
import type { OpenedFile } from './opened-file'
import type { Results } from './results'
import { runsIn, withStyleEdit } from './styles'
import { ThemedStyles } from './theme'
import { UsedAreas } from './used-area'

export interface Cell {
  /** The value; of a formula, its result. */
  value: CellScalar
  formula?: FormulaText
  rich?: readonly RichRun[]
  style: CellStyle
  /** The file's cell is still to come. */
  isMissing?: true
}

/** Of one selection. */
const MOST_LISTED = 500_000

export class Book {
  readonly file: OpenedFile
  readonly results: Results
  /** As it is now. Who changes it puts the new one here. */
  workbook: Workbook
  readonly #followed = new Map<string, Followed>()
  readonly #themed: ThemedStyles
  readonly #lineStylesOf = new WeakMap<FileSheet, LineStyles>()
  readonly #used = new UsedAreas()

  constructor(file: OpenedFile, results: Results, workbook: Workbook) {
    this.file = file
    this.results = results
    this.workbook = workbook
    this.#themed = new ThemedStyles(file.record)
  }

  sheet(id: string): Sheet {
    return sheetOf(this.workbook, id)
  }

  fileSheet({ source }: Sheet): FileSheet | undefined {
    return source === undefined ? undefined : this.file.sheet(source)
  }

  /** A feature as it is now, in present places. */
  feature<Name extends FeatureName>(sheet: Sheet, name: Name): FeatureValues[Name] {
    const changed = sheet.features[name]
    if (changed !== undefined) return changed as FeatureValues[Name]
    const { steps } = this.workbook
    const inFile = this.fileSheet(sheet) ?? BLANK_SHEET
    let followed = this.#followed.get(sheet.id)
    if (followed?.steps !== steps || followed.inFile !== inFile) {
      followed = { steps, inFile, values: {} }
      this.#followed.set(sheet.id, followed)
    }
    if (!(name in followed.values)) {
      followed.values[name] = featureOf(name).follow(
        featureInFile(name, inFile, copyIdOf(sheet)),
        followerOf(steps, sheet.id),
      ) as FeatureValues[Name]
    }
    return followed.values[name] as FeatureValues[Name]
  }

  cell(sheet: Sheet, { row, column }: Place): Cell {
    return this.cellOf(sheet, sheet.rows.idAt(row), sheet.columns.idAt(column))
  }

  /** By the ids of its row and column, which who draws many cells looks up once. */
  cellOf(sheet: Sheet, rowId: number, columnId: number): Cell {
    return this.cellFrom(sheet, rowId, columnId, this.#stored(sheet, rowId, columnId))
  }

  /** With what the file has there; undefined while it is still to come. */
  cellFrom(sheet: Sheet, rowId: number, columnId: number, stored: CellRecord | null | undefined): Cell {
    const change = sheet.cells.get(rowId, columnId)
    const own = stored ? (this.#fileStyle(stored.styleIndex) ?? this.usualStyle) : undefined
    const before = change?.isStyleReset ? this.usualStyle : (own ?? this.#lineStyle(sheet, rowId, columnId))
    const style = change?.style ? withStyleEdit(before, change.style) : before
    if (change?.content) {
      const cell = { ...change.content, style }
      return cell.formula || cell.value === null ? this.#withResult(cell, sheet, rowId, columnId) : cell
    }
    if (stored === undefined) return { value: null, style, isMissing: true }
    if (!stored) return this.#withResult({ value: null, style }, sheet, rowId, columnId)
    const { value, formula, rich } = stored
    const content = formula === undefined ? {} : { formula: this.formulaInFile(sheet, formula) }
    return this.#withResult({ value, ...content, ...(rich && { rich: runsIn(style, rich) }), style }, sheet, rowId, columnId)
  }

  /** From the first cell to the last row and column that hold something. */
  usedArea(sheet: Sheet): CellArea {
    return this.#used.of(sheet, this.fileSheet(sheet), this.results)
  }

  /** Of whole rows and columns, and of areas beyond any screen, what the sheet has come to: nobody waits for a million cells. */
  usedPart(sheet: Sheet, area: CellArea): CellArea {
    const used = this.usedArea(sheet)
    const endRow = Math.min(area.endRow, Math.max(area.startRow, used.endRow))
    const endColumn = Math.min(area.endColumn, Math.max(area.startColumn, used.endColumn))
    const part = { ...area, ...(isWholeColumns(area) && { endRow }), ...(isWholeRows(area) && { endColumn }) }
    return cellCount(part) > MOST_LISTED ? { ...area, endRow, endColumn } : part
  }

  /** Without "=", as it is by now. */
  formula(sheet: Sheet, formula: FormulaText): string {
    return formulaNow(formula, this.workbook.steps, sheet.id)
  }

  /** One that the file has on the sheet, or on the original of a copied one, which reads its own cells also where it names them by their sheet. */
  formulaInFile(sheet: Sheet, text: string): FormulaText {
    const copyId = text.includes('!') ? copyIdOf(sheet) : undefined
    const own = copyId === undefined ? text : copyFollower(this.fileSheet(sheet)!.record.name, copyId).formula(text)
    return { text: own, steps: 0 }
  }

  /** Null for an empty cell, undefined while the file's is still to come. */
  #stored(sheet: Sheet, rowId: number, columnId: number): ReturnType<OpenedFile['cells']['at']> {
    if (sheet.source === undefined || rowId >= sheet.rows.length || columnId >= sheet.columns.length) return null
    return this.file.cells.at(sheet.source, rowId, columnId)
  }

  #withResult(cell: Cell, sheet: Sheet, rowId: number, columnId: number): Cell {
    const result = this.results.at(sheet, rowId, columnId)
    if (result === undefined) return cell
    // Results of formulas elsewhere may spill into a cell that seems empty, or that has in the file what spilled there last.
    const mayChange = cell.formula !== undefined || cell.value === null || isResultInFile(this, sheet, rowId, columnId)
    return mayChange ? { ...cell, value: result } : cell
  }

  /** The style of cells without a format of their own. */
  get usualStyle(): CellStyle {
    return this.#fileStyle(0) ?? PLAIN_STYLE
  }

  #fileStyle(index: number): CellStyle | undefined {
    return this.#themed.at(index, this.workbook.theme)
  }

  #lineStyle(sheet: Sheet, rowId: number, columnId: number): CellStyle {
    const inFile = this.fileSheet(sheet)
    const index = inFile && this.#lineStyles(inFile).at(rowId, columnId)
    const style = (index === undefined ? undefined : this.#fileStyle(index)) ?? this.usualStyle
    const changed = valueAt(sheet.columnLooks, columnId)?.style
    return changed ? withStyleEdit(style, changed) : style
  }

  #lineStyles(inFile: FileSheet): LineStyles {
    const styles = this.#lineStylesOf.get(inFile) ?? new LineStyles(inFile)
    this.#lineStylesOf.set(inFile, styles)
    return styles
  }
}

/** Whether it has, as far as the file knows, one of several results of a formula elsewhere. */
export function isResultInFile({ file }: Book, { source, rows, columns }: Sheet, rowId: number, columnId: number): boolean {
  return source !== undefined && rowId < rows.length && columnId < columns.length && file.isResult(source, rowId, columnId)
}

interface Followed {
  steps: readonly Step[]
  inFile: FileSheet
  values: Partial<FeatureValues>
}

/** The formats of whole rows and columns, which cells have that the file does not name. */
class LineStyles {
  readonly #rows: readonly ValueSpan<number>[]
  readonly #columns: readonly ValueSpan<number>[]

  constructor({ rows, record }: FileSheet) {
    this.#rows = rows.flatMap(({ startRow, endRow, styleIndex }) =>
      styleIndex === undefined ? [] : { start: startRow, end: endRow, value: styleIndex },
    )
    this.#columns = record.columnWidths.flatMap(({ startColumn, endColumn, styleIndex }) =>
      styleIndex === undefined ? [] : { start: startColumn, end: endColumn, value: styleIndex },
    )
  }

  at(row: number, column: number): number | undefined {
    return valueAt(this.#rows, row) ?? valueAt(this.#columns, column)
  }
}
