// What belongs to a worksheet as a whole: its rows that are not like all others, and everything beside its cells.

import { MAX_RANGE_CELLS, type CellStyle, type WorkbookRowSpan, type WorkbookSheetResult } from '../../../main/xlsx/contract'
import { child, flagAttribute, numberAttribute } from '../package'
import type { SheetFeatures } from './features'
import { readRowLook } from './read-range'
import type { Worksheet } from './worksheet'

type RowLook = ReturnType<typeof readRowLook>

/** In points. */
const USUAL_HEIGHT = 15
/** The height of a line, in sizes of its letters. */
const LINE_HEIGHT = 1.28
const CELL_WITH_CONTENT = /<c [^>]*?\bs="(\d+)"[^>]*(?<!\/)>/g

export function readWholeSheet(sheet: Worksheet, features: SheetFeatures, styles: readonly CellStyle[]): WorkbookSheetResult {
  const { wholeSheet, merges, links, rules, validations } = features
  return {
    rows: readRowSpans(sheet, styles),
    ...(hasFormulas(sheet) && { hasFormulas: true }),
    ...(sheet.arrays.length > 0 && { arrays: sheet.arrays.slice(0, MAX_RANGE_CELLS) }),
    merges: merges.slice(0, MAX_RANGE_CELLS),
    hyperlinks: links.slice(0, MAX_RANGE_CELLS).map(({ area, target }) => ({ range: area, target })),
    conditionalRules: rules.slice(0, MAX_RANGE_CELLS),
    dataValidations: validations.slice(0, MAX_RANGE_CELLS),
    ...wholeSheet,
  }
}

function hasFormulas({ finder, rows }: Worksheet): boolean {
  return rows.length > 0 && finder.next('f', rows[0]!.element.from, rows.at(-1)!.element.to) !== undefined
}

/** By formats whose letters need higher rows than the sheet's others. Where a row says no height, programs make room for its letters. */
function heightsOfStyles({ frame }: Worksheet, styles: readonly CellStyle[]): ReadonlyMap<string, number> {
  const format = child(frame, 'sheetFormatPr')
  const usual = numberAttribute(format, 'defaultRowHeight') ?? USUAL_HEIGHT
  if (flagAttribute(format, 'customHeight')) return new Map()
  const heights = styles.map(({ fontSize = 0 }, at): [string, number] => [String(at), Math.ceil(fontSize * LINE_HEIGHT)])
  return new Map(heights.filter(([, height]) => height > usual))
}

/** Undefined for a row of usual letters. */
function heightOfLetters(row: string, heights: ReadonlyMap<string, number>): number | undefined {
  let height: number | undefined
  for (const [, style] of row.matchAll(CELL_WITH_CONTENT)) height = Math.max(height ?? 0, heights.get(style!) ?? 0) || undefined
  return height
}

function readRowSpans(sheet: Worksheet, styles: readonly CellStyle[]): WorkbookRowSpan[] {
  const { xml, rows } = sheet
  const heights = heightsOfStyles(sheet, styles)
  const spans: WorkbookRowSpan[] = []
  // Most rows of a sheet say the same but for their number and the columns they reach.
  const looks = new Map<string, RowLook>()
  let last: RowLook
  for (const { row, element } of rows) {
    const tag = xml.slice(element.from, element.contentFrom).replace(/ (?:r|spans)="[^"]*"/g, '')
    const hasHeight = heights.size === 0 || tag.includes(' ht=')
    const height = hasHeight ? undefined : heightOfLetters(xml.slice(element.contentFrom, element.contentTo), heights)
    const key = `${tag}${height ?? ''}`
    if (!looks.has(key)) {
      const own = readRowLook(tag, styles.length)
      looks.set(key, height === undefined ? own : { hidden: false, ...own, height })
    }
    const look = looks.get(key)
    const before = spans.at(-1)
    if (look && look === last && before?.endRow === row - 1) before.endRow = row
    else if (look) spans.push({ startRow: row, endRow: row, ...look })
    last = look
  }
  return spans
}
