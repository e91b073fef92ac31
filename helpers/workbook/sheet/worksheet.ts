// The text of a worksheet and where its rows stand in it. Cells are read from the text when they are asked for: as records, those of
// a large sheet would take ten times the memory.

import { decodeXmlEntities } from '../../../main/office-graphics/xml'
import { ElementFinder, rawAttr, type MarkupElement } from '../../../main/office-graphics/markup'
import { withDefaultNamespace } from '../../../main/office-graphics/package'
import { parseA1, parseFormula, withExplicitPositions, type ParsedFormula } from '../../../main/xlsx/package'
import { LAST_ROW } from '../../../main/xlsx/contract'
import { readElement, type Element } from '../package'

export interface Worksheet {
  xml: string
  finder: ElementFinder
  /** The worksheet without its rows. */
  frame: Element | undefined
  rows: readonly SheetRow[]
  /** By the number of their group, in the order of the text: groups may use a number again. */
  sharedFormulas: ReadonlyMap<string, readonly SharedFormula[]>
}

export interface SheetRow {
  row: number
  element: MarkupElement
}

export interface SharedFormula {
  /** Where the formula stands in the text. */
  at: number
  row: number
  column: number
  formula: ParsedFormula
}

/** One pass over the text, also for hostile ones: a tag ends before the next begins. */
const SHARED = /<f\s[^<>]*\bt=["']shared["'][^<>]*>/g

export function readWorksheet(text: string): Worksheet {
  const xml = withExplicitPositions(withDefaultNamespace(text))
  const finder = new ElementFinder(xml)
  const data = finder.next('sheetData')
  const frame = readElement(data ? xml.slice(0, data.from) + xml.slice(data.to) : xml)
  const rows = data ? readRows(xml, finder, data) : []
  return { xml, finder, frame, rows, sharedFormulas: readSharedFormulas(xml) }
}

/** The rows from one to another, ends included. */
export function rowsBetween({ rows }: Worksheet, first: number, last: number): readonly SheetRow[] {
  const place = ({ row }: SheetRow): number => row
  return rows.slice(countBelow(rows, first, place), countBelow(rows, last + 1, place))
}

/** The formula that a cell at this place of the text shares: that of the last anchor before it. */
export function sharedFormulaAt({ sharedFormulas }: Worksheet, group: string, at: number): SharedFormula | undefined {
  const anchors = sharedFormulas.get(group) ?? []
  return anchors[countBelow(anchors, at, anchor => anchor.at) - 1]
}

function readRows(xml: string, finder: ElementFinder, data: MarkupElement): SheetRow[] {
  const rows: SheetRow[] = []
  let isSorted = true
  for (const element of finder.all('row', data.contentFrom, data.contentTo)) {
    const row = Number(rawAttr(xml.slice(element.from, element.contentFrom), 'r')) - 1
    if (!Number.isInteger(row) || row < 0 || row > LAST_ROW) continue
    isSorted &&= row > (rows.at(-1)?.row ?? -1)
    rows.push({ row, element })
  }
  return isSorted ? rows : rows.toSorted((a, b) => a.row - b.row)
}

/** How many of a sorted list have a smaller place. */
function countBelow<T>(list: readonly T[], place: number, placeOf: (item: T) => number): number {
  let low = 0
  let high = list.length
  while (low < high) {
    const middle = (low + high) >> 1
    if (placeOf(list[middle]!) < place) low = middle + 1
    else high = middle
  }
  return low
}

function readSharedFormulas(xml: string): Map<string, SharedFormula[]> {
  const groups = new Map<string, SharedFormula[]>()
  for (const { 0: tag, index } of xml.matchAll(SHARED)) {
    const group = rawAttr(tag, 'si')
    if (group === undefined || tag.endsWith('/>') || rawAttr(tag, 'ref') === undefined) continue
    // A formula comes first in its cell.
    const cell = xml.lastIndexOf('<c', index)
    const place = parseA1(rawAttr(xml.slice(cell, index), 'r') ?? '')
    const end = xml.indexOf('<', index + tag.length)
    if (!place || end < 0) continue
    const formula = parseFormula(decodeXmlEntities(xml.slice(index + tag.length, end)))
    const anchors = groups.get(group)
    if (anchors) anchors.push({ at: index, ...place, formula })
    else groups.set(group, [{ at: index, ...place, formula }])
  }
  return groups
}
