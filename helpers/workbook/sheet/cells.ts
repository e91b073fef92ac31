// The cells of a worksheet as records.

import { DAYS_TO_1904, serialOfTime } from '../../../common'
import { decodeXmlEntities } from '../../../main/office-graphics/xml'
import { LAST_COLUMN, type CellArea, type CellScalar, type WorkbookCellRecord } from '../../../main/xlsx/contract'
import { rawAttr, type MarkupElement } from '../../../main/office-graphics/markup'
import { decodeCellText, lettersToColumn, translateFormula, withoutFutureFunctionMarkers, writeFormula } from '../../../main/xlsx/package'
import { flagOf, numberOf } from '../package'
import type { Palette } from '../styles'
import { readTextItem, type SharedTexts } from './texts'
import type { SheetRow, Worksheet } from './worksheet'

/** What cells need from the rest of the workbook. */
export interface CellContext {
  texts: SharedTexts
  palette: Palette
  styleCount: number
  date1904: boolean
  /** The numbers of the metadata that mark a formula whose results spill. */
  dynamicMetadata: ReadonlySet<string>
}

const ADDRESS = /^([A-Z]{1,3})\d+$/i
/** How nearly all programs write nearly all cells. The others are taken apart element by element, which takes four times as long. */
const USUAL_CELL = /<c r="([A-Z]{1,3})\d+"(?: s="(\d+)")?(?: t="(n|s|b|e|str)")?(?:\/>|>(?:<f>([^<]+)<\/f>)?(?:<v>([^<]+)<\/v>)?<\/c>)/y
const ALL_COLUMNS = { startColumn: 0, endColumn: LAST_COLUMN }

/** In the order of the text. Cells without value and format are left out, unless `keepsPlain` wants them in their column. */
export function* readCells(
  sheet: Worksheet,
  { row, element }: SheetRow,
  context: CellContext,
  { startColumn, endColumn }: Pick<CellArea, 'startColumn' | 'endColumn'> = ALL_COLUMNS,
  keepsPlain: (column: number) => boolean = () => false,
): Generator<WorkbookCellRecord> {
  for (let at = element.contentFrom; at < element.contentTo;) {
    USUAL_CELL.lastIndex = at
    const usual = USUAL_CELL.exec(sheet.xml)
    if (usual) {
      at = USUAL_CELL.lastIndex
      const column = lettersToColumn(usual[1]!)
      if (column < startColumn || column > endColumn) continue
      const [, , style, type, formula, stored] = usual
      const styleIndex = style === undefined ? undefined : usedStyle(style, context)
      if (formula === undefined && stored === undefined && styleIndex === undefined && !keepsPlain(column)) continue
      const record: WorkbookCellRecord = { row, column, ...valueOf(stored, type, context) }
      if (formula !== undefined) record.formula = formulaOf(formula)
      if (styleIndex !== undefined) record.styleIndex = styleIndex
      yield record
      continue
    }
    const cell = sheet.finder.next('c', at, element.contentTo)
    if (!cell) return
    at = cell.to
    const tag = sheet.xml.slice(cell.from, cell.contentFrom)
    const letters = ADDRESS.exec(rawAttr(tag, 'r') ?? '')?.[1]
    if (letters === undefined) continue
    const column = lettersToColumn(letters.toUpperCase())
    if (column < startColumn || column > endColumn) continue
    const styleIndex = usedStyle(rawAttr(tag, 's') ?? '0', context)
    const style = styleIndex !== undefined && { styleIndex }
    if (cell.contentFrom === cell.contentTo) {
      if (style || keepsPlain(column)) yield { row, column, value: null, ...style }
      continue
    }
    const formula = readFormula(sheet, cell, tag, row, column, context)
    yield { row, column, ...readValue(sheet, cell, tag, context), ...formula, ...style }
  }
}

/** Undefined for the format that cells have without one. */
function usedStyle(text: string, { styleCount }: CellContext): number | undefined {
  const style = Number(text)
  return Number.isInteger(style) && style > 0 && style < styleCount ? style : undefined
}

function readValue(
  { xml, finder }: Worksheet,
  cell: MarkupElement,
  tag: string,
  context: CellContext,
): Pick<WorkbookCellRecord, 'value' | 'rich'> {
  const type = rawAttr(tag, 't')
  if (type === 'inlineStr') {
    const inline = finder.next('is', cell.contentFrom, cell.contentTo)
    if (!inline) return { value: null }
    const { text, rich } = readTextItem(xml.slice(inline.from, inline.to), context.palette)
    return { value: text, ...(rich && { rich }) }
  }
  const element = finder.next('v', cell.contentFrom, cell.contentTo)
  return valueOf(element && xml.slice(element.contentFrom, element.contentTo), type, context)
}

/** `text` as it stands in the part. */
function valueOf(text = '', type: string | undefined, context: CellContext): Pick<WorkbookCellRecord, 'value' | 'rich'> {
  if (text === '') return { value: type === 'str' ? '' : null }
  const stored = decodeXmlEntities(text)
  if (type !== 's') return { value: scalarOf(stored, type, context.date1904) }
  const { text: shared = '', rich } = context.texts.get(Number(stored)) ?? {}
  return { value: shared, ...(rich && { rich }) }
}

function scalarOf(stored: string, type: string | undefined, date1904: boolean): CellScalar {
  if (type === 'b') return flagOf(stored)
  if (type === 'str' || type === 'e') return decodeCellText(stored)
  if (type === 'd') return serialOfDate(stored, date1904) ?? stored
  return numberOf(stored) ?? decodeCellText(stored)
}

/** An array formula gives its range, unless its results spill: then they need as many cells as there are results. */
function readFormula(
  sheet: Worksheet,
  cell: MarkupElement,
  cellTag: string,
  row: number,
  column: number,
  context: CellContext,
): Pick<WorkbookCellRecord, 'formula' | 'arrayRef' | 'spillRef'> | undefined {
  const { xml, finder } = sheet
  const element = finder.next('f', cell.contentFrom, cell.contentTo)
  if (!element) return undefined
  const tag = xml.slice(element.from, element.contentFrom)
  const type = rawAttr(tag, 't')
  if (type === 'dataTable') return undefined
  if (element.contentFrom === element.contentTo) {
    const formula = type === 'shared' ? sharedFormula(sheet, rawAttr(tag, 'si'), element.from, row, column) : undefined
    return formula === undefined ? undefined : { formula }
  }
  const formula = formulaOf(xml.slice(element.contentFrom, element.contentTo))
  const arrayRef = type === 'array' ? rawAttr(tag, 'ref') : undefined
  if (arrayRef === undefined || arrayRef.length > 64) return { formula }
  return context.dynamicMetadata.has(rawAttr(cellTag, 'cm') ?? '') ? { formula, spillRef: arrayRef } : { formula, arrayRef }
}

/** A line ends with one character, as everywhere in XML: headings of tables have such ends, and formulas name them. */
function formulaOf(text: string): string {
  return withoutFutureFunctionMarkers(decodeXmlEntities(text.replace(/\r\n?/g, '\n')))
}

function sharedFormula(sheet: Worksheet, group = '', at: number, row: number, column: number): string | undefined {
  const anchor = sheet.sharedFormulas.anchorOf(group, at)
  const formula = anchor && translateFormula(anchor.formula, row - anchor.row, column - anchor.column)
  return formula ? withoutFutureFunctionMarkers(writeFormula(formula)) : undefined
}

/** Days since the workbook's first day, as cells hold dates. */
function serialOfDate(iso: string, date1904: boolean): number | undefined {
  const time = Date.parse(/Z|[+-]\d\d:?\d\d$/.test(iso) || !iso.includes('T') ? iso : `${iso}Z`)
  if (Number.isNaN(time)) return undefined
  return serialOfTime(time) - (date1904 ? DAYS_TO_1904 : 0)
}
