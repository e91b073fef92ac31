// The workbook as the file has it: its record, and what has been read of its sheets so far.

import type { SheetsApi } from '../../../bridge'
import type { WorkbookFile, WorksheetMetadata } from '../../../main/xlsx/contract'
import { blankSheet } from '../model/edits/sheets'
import { BLANK_SHEET, type FileSheet } from '../model/feature'
import type { FileWorkbook } from '../model/save-request'
import type { Workbook } from '../model/workbook'
import { CellBlocks } from './cell-blocks'

export type ReadingApi = Pick<SheetsApi, 'readCells' | 'readSheet' | 'readFormulaCells' | 'readMedia'>

export interface OpenedFileOptions {
  api: ReadingApi
  record: WorkbookFile
  /** More of it can be shown. */
  arrived: () => void
  /** Cells that are to be shown are long in coming. */
  lasting: (isLasting: boolean) => void
  failed: (error: unknown) => void
}

/**
 * Sheets come in two stages: the constructor gives each a placeholder made from the record, and
 * `load` replaces it with what the file tells. Cells are read apart from that, block by block, so
 * a loaded sheet may still have cells that are unread.
 */
export class OpenedFile implements FileWorkbook {
  readonly record: WorkbookFile
  readonly cells: CellBlocks
  readonly #options: OpenedFileOptions
  /**
   * Entries are replaced as a whole, never changed in place, so what others keep by the
   * `FileSheet` object is not reused after loading.
   */
  readonly #sheets = new Map<string, FileSheet>()
  /**
   * Promises stay here after success, so that a sheet is read once however often it is asked for.
   */
  readonly #loading = new Map<string, Promise<void>>()

  constructor(options: OpenedFileOptions) {
    const { api, record, arrived, lasting, failed } = options
    this.#options = options
    this.record = record
    this.cells = new CellBlocks({ sessionId: record.sessionId, read: api.readCells, arrived, lasting, failed })
    for (const sheet of record.sheets) this.#sheets.set(sheet.id, this.#fileSheet(sheet))
  }

  get sessionId(): string {
    return this.record.sessionId
  }

  get sheets(): readonly WorksheetMetadata[] {
    return this.record.sheets
  }

  sheet(id: string): FileSheet | undefined {
    return this.#sheets.get(id)
  }

  /** Whether the cell has one of several results of a formula elsewhere. */
  isResult(sheetId: string, row: number, column: number): boolean {
    const { arrays = [] } = this.#sheets.get(sheetId) ?? {}
    return arrays.some(({ startRow, endRow, startColumn, endColumn }) => {
      // The first cell is no result, as it has the formula itself: for an array in rows 2 to 4 of
      // one column, row 2 gives false, rows 3 and 4 give true.
      const isFirst = row === startRow && column === startColumn
      return !isFirst && row >= startRow && row <= endRow && column >= startColumn && column <= endColumn
    })
  }

  /** Whether the sheet's rows, rules and merged cells are known. */
  isLoaded(id: string): boolean {
    // An id that the file does not have counts as loaded, since there is nothing to wait for.
    return this.#sheets.get(id)?.isLoaded ?? true
  }

  load(id: string): Promise<void> {
    const known = this.#loading.get(id)
    if (known) return known
    const loading = this.#load(id)
    this.#loading.set(id, loading)
    return loading
  }

  async #load(id: string): Promise<void> {
    const { api, arrived, failed } = this.#options
    const sheet = this.record.sheets.find(one => one.id === id)
    if (!sheet) return
    try {
      const read = await api.readSheet({ sessionId: this.sessionId, sheetId: id })
      // The order matters: what was read overrides the blank defaults, and `isLoaded` comes last
      // to override the placeholder's false.
      this.#sheets.set(id, { ...this.#fileSheet(sheet), ...read, isLoaded: true })
      arrived()
    } catch (error) {
      // Forgotten so that the next `load` tries again. The promise resolves even so: whoever
      // awaits it learns of the failure only through `failed` or `isLoaded`.
      this.#loading.delete(id)
      failed(error)
    }
  }

  #fileSheet(record: WorksheetMetadata): FileSheet {
    const { visuals, dxfStyles } = this.record
    return {
      ...BLANK_SHEET,
      isLoaded: false,
      record,
      visuals: visuals.filter(({ sheetId }) => sheetId === record.id),
      highlightStyles: dxfStyles,
    }
  }
}

export function openedWorkbook({ sheets }: WorkbookFile): Workbook {
  return { sheets: sheets.map(({ id, name, hidden }) => ({ ...blankSheet(id, name, id), isHidden: hidden })), steps: [] }
}
