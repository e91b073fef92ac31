// What belongs to a worksheet as a whole: its rows that are not like all others, and everything beside its cells.

import { MAX_RANGE_CELLS, type CellStyle, type WorkbookRowSpan, type WorkbookSheetResult } from '../../../main/xlsx/contract'
import type { SheetFeatures } from './features'
import type { FittedRows } from './fitted-rows'
import { readRowLook } from './read-range'
import type { Worksheet } from './worksheet'

type RowLook = ReturnType<typeof readRowLook>

export function readWholeSheet(
  sheet: Worksheet,
  features: SheetFeatures,
  styles: readonly CellStyle[],
  fitted: FittedRows,
): WorkbookSheetResult {
  const { wholeSheet, merges, links, rules, validations } = features
  return {
    rows: readRowSpans(sheet, styles, fitted),
    ...(hasFormulas(sheet) && { hasFormulas: true }),
    ...(sheet.arrays.length > 0 && { arrays: sheet.arrays.slice(0, MAX_RANGE_CELLS) }),
    merges: merges.slice(0, MAX_RANGE_CELLS),
    hyperlinks: links.slice(0, MAX_RANGE_CELLS).map(({ area, target }) => ({ range: area, target })),
    conditionalRules: rules.slice(0, MAX_RANGE_CELLS),
    dataValidations: validations.slice(0, MAX_RANGE_CELLS),
    ...wholeSheet,
  }
}

/**
 * One search through the text from the first row to the last, without reading cells. The check for
 * rows comes first because both ends are taken from them.
 */
function hasFormulas({ finder, rows }: Worksheet): boolean {
  return rows.length > 0 && finder.next('f', rows[0]!.element.from, rows.at(-1)!.element.to) !== undefined
}

/**
 * Joins neighbouring rows of the same look into one span. This relies on rows being in ascending
 * order, as readWorksheet leaves them.
 */
function readRowSpans({ xml, rows }: Worksheet, styles: readonly CellStyle[], fitted: FittedRows): WorkbookRowSpan[] {
  const spans: WorkbookRowSpan[] = []
  // Most rows of a sheet say the same but for their number and the columns they reach.
  const looks = new Map<string, RowLook>()
  let last: RowLook
  for (const place of rows) {
    const { row, element } = place
    // Without its number and its columns, the tag is the same for rows that look alike, so each
    // distinct look is parsed once.
    const tag = xml.slice(element.from, element.contentFrom).replace(/ (?:r|spans)="[^"]*"/g, '')
    // A height in the file wins; only rows without one are fitted to their contents.
    const height = tag.includes(' ht=') ? undefined : fitted.heightOf(place)
    // The fitted height belongs to the key, as rows with equal tags can hold texts of different
    // heights.
    const key = `${tag}${height ?? ''}`
    if (!looks.has(key)) {
      const own = readRowLook(tag, styles.length)
      // A row that is special only by its fitted height has no look of its own and still needs the
      // hidden flag.
      looks.set(key, height === undefined ? own : { hidden: false, ...own, height })
    }
    const look = looks.get(key)
    const before = spans.at(-1)
    // Comparing by identity works because the map returns the same object for the same key. Rows
    // 4, 5, 6 and 8 of one look give the spans 4 to 6 and 8 to 8.
    if (look && look === last && before?.endRow === row - 1) before.endRow = row
    else if (look) spans.push({ startRow: row, endRow: row, ...look })
    last = look
  }
  return spans
}
