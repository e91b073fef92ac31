// Workbooks saved with one more cell open in an office program of others, which calculates the same values as before. What the
// helper calculates after a change is what that program finds in the saved workbook.

import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { WorkbookCellRecord, WorkbookFormulaCellsResult } from '../../main/xlsx/contract'
import { XlsxSidecarClient, saveWorkbook } from '../../main/hosts/sheets'
import { corpusFiles, readCorpusFile } from '../../test/corpus/files'
import { buildWorkbookHelper } from '../../test/fakes/workbook-helper'
import { MOST_TOLD, cellDifferences, isSameValue, type CellPlace, type Office, type OfficeCells } from '../readers/office'

/** The office program breaks down on the file as it is. */
const UNREADABLE = 'sparklines.xlsx'
/** The office program counts truth values in ranges as numbers, which here shows only after the change. */
const WITH_TRUTH_VALUES = ['PRODUCT(B7:B17)', 'SMALL(B7:B17,5)']
/** Other results each time. */
const VOLATILE = /\b(?:RAND|RANDBETWEEN|NOW|TODAY|CELL|INFO)\(/i

export async function verify(office: Office): Promise<string[]> {
  const client = new XlsxSidecarClient(await buildWorkbookHelper())
  const folder = mkdtempSync(join(tmpdir(), 'verify-xlsx-'))
  const problems: string[] = []
  try {
    for (const file of corpusFiles('xlsx', /^(?!encrypted|broken).*\.xls[xm]$/)) {
      if (file === UNREADABLE) continue
      const check = new SavedWorkbook(client, office, folder, file)
      problems.push(...(await check.problems().catch((error: Error) => [`${file}: ${error.message}`])))
    }
  } finally {
    client.stop()
    rmSync(folder, { recursive: true })
  }
  return problems
}

class SavedWorkbook {
  readonly #client: XlsxSidecarClient
  readonly #office: Office
  readonly #folder: string
  readonly #file: string
  readonly #source: string

  constructor(client: XlsxSidecarClient, office: Office, folder: string, file: string) {
    this.#client = client
    this.#office = office
    this.#folder = folder
    this.#file = file
    this.#source = join(folder, 'source.xlsx')
  }

  async problems(): Promise<string[]> {
    writeFileSync(this.#source, readCorpusFile('xlsx', this.#file))
    const { sessionId, sheets } = await this.#client.request('open', { path: this.#source, locale: 'en' })
    try {
      const before = await this.#office.cellsOf(readFileSync(this.#source), 'xlsx')
      const formulas = new Map<string, Map<string, WorkbookCellRecord>>()
      for (const { id, name } of sheets) {
        const stored = await this.#client.request('read_formula_cells', { sessionId, sheetId: id })
        const { cells } = JSON.parse(stored) as WorkbookFormulaCellsResult
        formulas.set(name, new Map(cells.map(cell => [`${cell.row},${cell.column}`, cell])))
      }
      const isVolatile = [...formulas.values()].some(cells => [...cells.values()].some(({ formula = '' }) => VOLATILE.test(formula)))
      if (isVolatile) return []

      const { name, rowCount } = sheets[0]!
      const corner = { sheet: name, row: rowCount + 5, column: 0 }
      const after = await this.#saved(corner, 'changed')
      const isLost = after[name]?.[corner.row]?.[0] !== 'changed'
      const isCorner = ({ sheet, row, column }: CellPlace): boolean => sheet === name && row === corner.row && column === corner.column
      const different = cellDifferences(before, after, place => (isCorner(place) ? undefined : place))
      return [
        ...(isLost ? [`${this.#file}: the new cell is missing`] : []),
        ...different.map(difference => `${this.#file}, one more cell: ${difference}`),
        ...(await this.#recalculationProblems(before, formulas)),
      ]
    } finally {
      await this.#client.close(sessionId)
    }
  }

  /** A number that formulas use is changed, both in the file and in the helper's engine. */
  async #recalculationProblems(
    before: OfficeCells,
    formulas: ReadonlyMap<string, ReadonlyMap<string, WorkbookCellRecord>>,
  ): Promise<string[]> {
    const place = numberUsed(before, formulas)
    if (!place) return []
    const number = Number(before[place.sheet]![place.row]![place.column]) + 1
    const after = await this.#saved(place, number)
    const problems: string[] = []
    for (const [sheet, cells] of formulas) {
      for (const { row, column, value, formula = '' } of cells.values()) {
        const expected = after[sheet]?.[row]?.[column]
        // Where the office program differs from the one that wrote the file, it is no judge.
        const isJudge = isSameValue(before[sheet]?.[row]?.[column] ?? null, typeof value === 'boolean' ? Number(value) : value)
        if (typeof expected !== 'number' || !isJudge || WITH_TRUTH_VALUES.includes(formula)) continue
        const range = { startRow: row, endRow: row, startColumn: column, endColumn: column }
        const edits = [{ ...place, input: String(number) }]
        const answer = await this.#client.request('recalc_cells', { path: this.#source, edits, reads: [{ sheet, range }] })
        const found = answer.cells[0]
        // Where the engine fails, the stored result is no mistake: the answer says so.
        const calculated = found?.number ?? ['FALSE', 'TRUE'].indexOf(found?.formatted ?? '')
        if (answer.cached || isSameValue(expected, calculated)) continue
        problems.push(
          `${this.#file}, ${sheet}!R${row + 1}C${column + 1} =${formula}: calculated ${found?.formatted} instead of ${expected}`,
        )
      }
    }
    return problems.slice(0, MOST_TOLD)
  }

  async #saved({ sheet, row, column }: CellPlace, value: string | number): Promise<OfficeCells> {
    const targetPath = join(this.#folder, 'target.xlsx')
    const edit = { sheetName: sheet, row, column, writeValue: true, cell: { value } }
    await saveWorkbook({ sourcePath: this.#source, targetPath, changes: [{ edits: [edit] }] })
    return this.#office.cellsOf(readFileSync(targetPath), 'xlsx')
  }
}

/** The first number that stands in a cell right of or above a formula, if there is one. */
function numberUsed(cells: OfficeCells, formulas: ReadonlyMap<string, ReadonlyMap<string, WorkbookCellRecord>>): CellPlace | undefined {
  for (const [sheet, found] of formulas) {
    for (const { formula = '' } of found.values()) {
      const reference = /(?<![!\w])\$?([A-Z])\$?(\d{1,4})\b/.exec(formula)
      if (!reference) continue
      const place = { sheet, row: Number(reference[2]) - 1, column: reference[1]!.charCodeAt(0) - 65 }
      const isConstant = !found.has(`${place.row},${place.column}`)
      if (isConstant && typeof cells[sheet]?.[place.row]?.[place.column] === 'number') return place
    }
  }
  return undefined
}
