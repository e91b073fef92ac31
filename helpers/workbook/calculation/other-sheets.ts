// What a workbook remembers of others that its formulas lead to: the values of their cells, as they were.

import type { CellScalar } from '../../../main/xlsx/contract'
import { decodeCellText, formulaWords, parseA1 } from '../../../main/xlsx/package'
import { child, children, flagOf, type Element } from '../package'
import type { OpenWorkbook } from '../workbook'

interface OtherSheet {
  /** As formulas name it: "[1]Rates", and "[1]" for names of the whole workbook. */
  name: string
  names: { name: string; formula: string }[]
  cells: { row: number; column: number; value: CellScalar }[]
}

/**
 * Each linked workbook gives one entry for its names, without cells, and then one for each sheet
 * with remembered values. The second link gives "[2]", then for example "[2]Rates".
 */
export async function readOtherSheets({ linkParts, pack }: OpenWorkbook): Promise<OtherSheet[]> {
  const sheets: OtherSheet[] = []
  for (const [at, path] of linkParts.entries()) {
    const book = child(await pack.optionalElement(path), 'externalBook')
    const number = `[${at + 1}]`
    // A missing name becomes an empty one instead of being left out, since `sheetId` counts places
    // in this list.
    const names = children(child(book, 'sheetNames'), 'sheetName').map(({ attributes }) => attributes['val'] ?? '')
    sheets.push({ name: number, names: readNames(book, number), cells: [] })
    for (const data of children(child(book, 'sheetDataSet'), 'sheetData')) {
      const name = names[Number(data.attributes['sheetId'])]
      // Sheets whose last refresh failed are left out, as are those whose number leads to no name.
      if (name !== undefined && !flagOf(data.attributes['refreshError']))
        sheets.push({ name: number + name, names: [], cells: readCells(data) })
    }
  }
  return sheets
}

function readNames(book: Element | undefined, number: string): OtherSheet['names'] {
  return children(child(book, 'definedNames'), 'definedName').flatMap(({ attributes: { name, refersTo } }) =>
    name && refersTo ? { name, formula: inWorkbook(refersTo.replace(/^=/, ''), number) } : [],
  )
}

/** Names of sheets get the number of their workbook. */
function inWorkbook(formula: string, number: string): string {
  let out = ''
  let copiedTo = 0
  for (const { from, to, kind } of formulaWords(formula)) {
    if (kind !== 'sheet') continue
    // The word ends with the exclamation mark, which is cut off here and written again below. Only
    // the outer quotes go, so doubled ones inside stay doubled. With "[1]", Rates!$A$1 becomes
    // '[1]Rates'!$A$1.
    const name = formula.slice(from, to - 1).replace(/^'|'$/g, '')
    out += `${formula.slice(copiedTo, from)}'${number}${name}'!`
    copiedTo = to
  }
  return out + formula.slice(copiedTo)
}

function readCells(data: Element): OtherSheet['cells'] {
  return children(data, 'row').flatMap(row =>
    children(row, 'cell').flatMap(cell => {
      const place = parseA1(cell.attributes['r'] ?? '')
      const text = child(cell, 'v')?.text
      // A cell without a v element is dropped, while one with an empty v is kept.
      return place && text !== undefined ? { ...place, value: valueOf(text, cell.attributes['t']) } : []
    }),
  )
}

function valueOf(text: string, type = 'n'): CellScalar {
  if (type === 'b') return flagOf(text)
  // The check for an empty text is needed because Number('') is 0. Numbers too large to be finite
  // stay texts, and so do errors, which `toScalar` recognises later.
  return type === 'n' && text !== '' && Number.isFinite(Number(text)) ? Number(text) : decodeCellText(text)
}
