// Entries of a table of contents whose page numbers stand far from their titles, with or without dots.

import { rectHeight, romanValue } from '../measures'
import type { IrTextBlock, TextUnit, UnitRow } from '../records'
import { analyzeChars, firstStrongDir } from '../text'
import { clusterUnitRows } from '../units'
import { levelOf } from './levels'

/**
 * Units are grouped into rows, and rows that read as a title with a page number are gathered into
 * runs. A run counts only as a whole: it needs enough rows, rising numbers and a common right
 * edge, since a single such row could be anything. The units of accepted rows become blocks, and
 * all others are handed back in their order for further analysis.
 */
const TOC_RUN_MIN_ROWS = 3
const PAGENUM_ALIGN_TOL_EMS = 1.5
/** A number, a title and a page: rows with more are those of a table. */
const MOST_UNITS = 3
const HAS_WORD = /\p{L}{2}/u
/** In heights of the row above. */
const TOC_ROW_GAP_MAX_RATIO = 2.5
/**
 * At most three digits, so a year at the end of a row is no page.
 */
const PAGENUM_UNIT = /^(?:\d{1,3}|[ivxlcdm]{1,6})$/i

interface TocRow {
  row: UnitRow
  numberUnit: TextUnit
  /** As printed. */
  pageNumber: string
  /**
   * For comparing the order only.
   */
  value: number
  isRoman: boolean
}

/** Only several rows in order are a table of contents. */
export function detectTocRows(units: TextUnit[]): { blocks: IrTextBlock[]; remainingUnits: TextUnit[] } {
  const taken = new Set<TextUnit>()
  const blocks: IrTextBlock[] = []
  for (const run of runsOf(clusterUnitRows(units)).filter(isContents)) {
    // Each run has its own left edge, so levels in one don't depend on another.
    const left = Math.min(...run.map(({ row }) => row.box.x0))
    for (const entry of run) {
      const block = blockOf(entry, left)
      // A row without readable lines keeps its units among the remaining ones.
      if (!block) continue
      blocks.push(block)
      for (const unit of entry.row.units) taken.add(unit)
    }
  }
  return { blocks, remainingUnits: units.filter(unit => !taken.has(unit)) }
}

function runsOf(rows: readonly UnitRow[]): TocRow[][] {
  // Starts with an empty run so that there is a last one to add to. Empty runs may stay in the
  // result; they are too short to be accepted.
  const runs: TocRow[][] = [[]]
  for (const row of rows) {
    const entry = readRow(row)
    const above = runs.at(-1)!.at(-1)?.row
    // Below a row 10 pt high, a gap of more than 25 pt begins a new run.
    const isFar = above && above.box.y0 - row.box.y1 > TOC_ROW_GAP_MAX_RATIO * Math.max(1, rectHeight(above.box))
    // A row that is no entry ends the run, even when entries follow right after it.
    if (!entry || isFar) runs.push([])
    if (entry) runs.at(-1)!.push(entry)
  }
  return runs
}

function readRow(row: UnitRow): TocRow | undefined {
  const numberUnit = row.units.at(-1)!
  const pageNumber = numberUnit.chars
    .map(char => char.text)
    .join('')
    .trim()
  const title = row.units.slice(0, -1).flatMap(unit => unit.chars.map(char => char.text))
  // The title needs two letters in a row, so a row of mere figures is not taken for an entry.
  if (row.units.length < 2 || row.units.length > MOST_UNITS || !PAGENUM_UNIT.test(pageNumber) || !HAS_WORD.test(title.join(''))) {
    return undefined
  }
  const isRoman = !/\d/.test(pageNumber)
  return { row, numberUnit, pageNumber, isRoman, value: isRoman ? romanValue(pageNumber) : Number(pageNumber) }
}

function isContents(run: readonly TocRow[]): boolean {
  // Right edges, because 9 and 10 set flush right begin at different places.
  const rights = run.map(({ numberUnit }) => numberUnit.box.x1)
  const em = run[0]?.numberUnit.fontSize ?? 0
  const isInOrder = run.every((entry, index) => {
    const previous = run[index - 1]
    if (!previous) return true
    // A preface is counted by itself, in Roman numerals.
    return entry.isRoman === previous.isRoman ? entry.value >= previous.value : previous.isRoman
  })
  // At a font size of 10, the right edges may differ by 15 pt.
  return run.length >= TOC_RUN_MIN_ROWS && isInOrder && Math.max(...rights) - Math.min(...rights) <= PAGENUM_ALIGN_TOL_EMS * em
}

function blockOf({ row, pageNumber }: TocRow, left: number): IrTextBlock | undefined {
  // The page number is left out of the text and kept in the entry, while the box still covers the
  // whole row.
  const lines = analyzeChars(row.units.slice(0, -1).flatMap(unit => unit.chars))
  if (lines.length === 0) return undefined
  const tocEntry = { level: levelOf(row.box.x0, left), pageNumber }
  return { kind: 'text', lines, box: row.box, align: 'left', firstLineIndentPt: 0, dir: firstStrongDir(lines), tocEntry }
}
