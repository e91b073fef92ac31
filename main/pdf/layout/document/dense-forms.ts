// Forms such as those for taxes have labels, numbers and boxes in every corner of their rules. No table holds that, so they keep everything
// at its place: words that can be edited over a picture of the form. In a workbook each text gets a column by where it begins.

import { median, rectUnionAll } from '../measures'
import type { ExtractedPage, IrPage, IrTable, IrTableCell, IrTextBlock, PageRender, TextUnit } from '../records'
import { analyzeChars, groupIntoBlocks, groupIntoLines } from '../text'
import { clusterUnitRows, splitIntoUnits } from '../units'

const SAME_COLUMN_PT = 4
const LEAST_FIELDS = 4
const LETTERS_PER_FIELD = 50
const CONFIDENCE = 0.9
const LINE_EMS = 1.25
const EMPTY_BOXES = /[☐○]/u
/** And ticks. Leaders and the like belong to the picture. */
const WORDS = /[\p{L}\p{N}☒◉]/u

/** Hardly more than names of what is to be filled in. */
export function isMostlyFields({ fieldCount = 0, chars }: ExtractedPage): boolean {
  return fieldCount >= LEAST_FIELDS && chars.filter(char => WORDS.test(char.text)).length <= LETTERS_PER_FIELD * fieldCount
}

/** `ground` is the page without its words. */
export function placedForm(
  { index, widthPt, heightPt, chars, cellData }: ExtractedPage,
  ground: PageRender | undefined,
): IrPage | undefined {
  // The picture shows the boxes to tick, but not what was ticked.
  const written = cellData ? chars : chars.filter(char => !EMPTY_BOXES.test(char.text))
  const units = splitIntoUnits(groupIntoLines(written)).filter(unit => WORDS.test(unit.chars.map(char => char.text).join('')))
  const page = { index, widthPt, heightPt, scanned: false, degraded: false, confidence: CONFIDENCE }
  if (cellData) return { ...page, blocks: [tableOf(units)] }
  return ground && { ...page, blocks: units.flatMap(blocksOf), canvas: true, isDenseForm: true, bgRender: ground }
}

function blocksOf({ chars }: TextUnit): IrTextBlock[] {
  return groupIntoBlocks(analyzeChars(chars))
}

function tableOf(units: readonly TextUnit[]): IrTable {
  const box = rectUnionAll(units.map(unit => unit.box))
  const edges = [...columnEdges(units), box.x1]
  const rows = clusterUnitRows(units)
  const tops = [box.y1]
  // Texts beside each other may begin at different heights, and each still needs the height of its letters.
  for (const row of rows) tops.push(Math.min(row.box.y0, tops.at(-1)! - LINE_EMS * Math.max(...row.units.map(unit => unit.fontSize))))
  return {
    kind: 'table',
    box,
    colWidthsPt: edges.slice(1).map((x, index) => x - edges[index]!),
    rows: rows.map(({ units: inRow }, row) =>
      edges.slice(1).map((x1, column): IrTableCell => {
        const x0 = edges[column]!
        const own = inRow.filter(unit => edges.findLastIndex(edge => edge <= unit.box.x0 + SAME_COLUMN_PT) === column)
        return { box: { x0, x1, y1: tops[row]!, y0: tops[row + 1]! }, gridSpan: 1, blocks: own.flatMap(blocksOf) }
      }),
    ),
    confidence: CONFIDENCE,
  }
}

/** Where texts begin, those at nearly one place together. */
function columnEdges(units: readonly TextUnit[]): number[] {
  const groups: number[][] = []
  for (const x of units.map(unit => unit.box.x0).toSorted((a, b) => a - b)) {
    const group = groups.at(-1)
    if (group && x - group[0]! <= SAME_COLUMN_PT) group.push(x)
    else groups.push([x])
  }
  return groups.map(median)
}
