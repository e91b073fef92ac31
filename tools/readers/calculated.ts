// Formulas as the helper calculates them, beside an office program of others.

import { readFileSync } from 'node:fs'
import { escapeXmlText } from '../../main/office-graphics/xml'
import { XlsxSidecarClient } from '../../main/hosts/sheets'
import { columnToLetters, withFutureFunctionMarkers } from '../../main/xlsx/package'
import { buildWorkbookHelper } from '../../test/fakes/workbook-helper'
import { withXlsxFile, type XlsxTexts } from '../../test/fakes/xlsx'
import type { Office } from './office'

/** One for each formula whose results differ. They stand in `column` of `sheet`, from its first row on. */
export async function differentResults(
  workbook: XlsxTexts,
  sheet: string,
  column: number,
  formulas: readonly string[],
  office: Office,
): Promise<string[]> {
  const client = new XlsxSidecarClient(await buildWorkbookHelper())
  try {
    return await withXlsxFile(workbook, async path => {
      const expected = (await office.cellsOf(readFileSync(path), 'xlsx'))[sheet]!
      const range = { startRow: 0, endRow: formulas.length - 1, startColumn: column, endColumn: column }
      const { cells } = await client.request('recalc_cells', { path, edits: [], reads: [{ sheet, range }] })
      const ours = new Map(cells.map(cell => [cell.row, cell]))
      return formulas.flatMap((formula, row) => {
        const cell = ours.get(row)
        const truth = ['FALSE', 'TRUE'].indexOf(cell?.formatted ?? '')
        const found = cell?.number ?? (truth >= 0 ? truth : (cell?.formatted ?? ''))
        const wanted = expected[row]![column]!
        return isSame(wanted, found) ? [] : [`${formula}: ${found} instead of ${wanted}`]
      })
    })
  } finally {
    client.stop()
  }
}

/** The cell of a formula. In braces it is one of an array. */
export function formulaCell(row: number, column: number, formula: string): string {
  const address = `${columnToLetters(column)}${row + 1}`
  const [, array] = /^\{(.*)\}$/s.exec(formula) ?? []
  const text = escapeXmlText(withFutureFunctionMarkers(array ?? formula))
  return `<c r="${address}"><f${array === undefined ? '' : ` t="array" ref="${address}"`}>${text}</f></c>`
}

/** Errors are null to the office program. */
function isSame(expected: string | number | null, found: string | number): boolean {
  if (expected === null) return String(found).startsWith('#')
  if (typeof expected !== 'number' || typeof found !== 'number') return expected === found
  return Math.abs(expected - found) <= Math.abs(expected) * 1e-7 + 1e-9
}
