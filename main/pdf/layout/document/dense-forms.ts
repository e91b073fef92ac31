// Forms such as those for taxes have labels, numbers and boxes in every corner of their rules. No table holds that, so they keep everything
// at its place: words that can be edited over a picture of the form. In a workbook each text gets a column by where it begins.

import { median, rectUnionAll, rectWidth } from '../measures'
import type { ExtractedChar, ExtractedPage, IrPage, IrTable, IrTableCell, IrTextBlock, PageRender, TextUnit } from '../records'
import { analyzeChars, groupIntoBlocks, groupIntoLines, isWritten, partTurnedText, turnedBlocks } from '../text'
import { clusterUnitRows, makeUnit, splitIntoUnits } from '../units'

const SAME_COLUMN_PT = 4
const LEAST_FIELDS = 4
const LETTERS_PER_FIELD = 50
const CONFIDENCE = 0.9
const LINE_EMS = 1.25
/** How far the pen goes for a dot, in most fonts. */
const DOT_EMS = 0.28
const FIELD_MARKS = /[☐○☒◉]/u
const LETTERS = /[\p{L}\p{N}]/u
/** And ticks. */
const WORDS = /[\p{L}\p{N}☒◉]/u

/** Hardly more than names of what is to be filled in. */
export function isMostlyFields({ fieldCount = 0, chars }: ExtractedPage): boolean {
  const letters = chars.filter(({ text }) => LETTERS.test(text))
  // What was written into fields has no text object.
  const isText = letters.some(({ textObjId }) => textObjId !== undefined)
  return fieldCount >= (isText ? LEAST_FIELDS : 1) && letters.length <= LETTERS_PER_FIELD * fieldCount
}

/** `ground` is the page without its words. */
export function placedForm(
  { index, widthPt, heightPt, chars, cellData }: ExtractedPage,
  ground: PageRender | undefined,
): IrPage | undefined {
  const written = cellData ? chars : chars.filter(isOutsideGround(chars))
  const { upright, turned } = partTurnedText(written)
  const pieces = splitIntoUnits(groupIntoLines(upright))
  const hasWords = (unit: TextUnit) => WORDS.test(unit.chars.map(char => char.text).join(''))
  const units = cellData ? pieces.filter(hasWords) : joinLeaders(pieces, hasWords)
  const page = { index, widthPt, heightPt, scanned: false, degraded: false, confidence: CONFIDENCE }
  if (cellData) return { ...page, blocks: [tableOf(units), ...turnedBlocks(turned)] }
  return (
    ground && {
      ...page,
      blocks: [...units.flatMap(blocksOf).map(spreadLeader), ...turnedBlocks(turned)],
      canvas: true,
      isDenseForm: true,
      bgRender: ground,
    }
  )
}

/** The picture shows all that is drawn without words: arrows, and boxes to tick with their ticks, which have no text object. */
function isOutsideGround(chars: readonly ExtractedChar[]): (char: ExtractedChar) => boolean {
  const spelled = new Set(chars.flatMap(({ text, textObjId }) => (isWritten(text) ? textObjId : [])))
  return ({ text, textObjId }) => (textObjId === undefined ? !FIELD_MARKS.test(text) : spelled.has(textObjId))
}

/** The dots that lead from a label to its field are one text. */
function joinLeaders(units: readonly TextUnit[], hasWords: (unit: TextUnit) => boolean): TextUnit[] {
  const joined: TextUnit[] = []
  for (const unit of units) {
    const last = joined.at(-1)
    const isRest = last?.lineIndex === unit.lineIndex && !hasWords(last) && !hasWords(unit)
    if (isRest) joined.splice(-1, 1, makeUnit([...last.chars, ...unit.chars], unit.lineIndex))
    else joined.push(unit)
  }
  return joined
}

/** Each dot stays where it is, however wide the blanks between them are. */
function spreadLeader(block: IrTextBlock): IrTextBlock {
  const [line, ...others] = block.lines
  const dots = line!.spans
    .map(span => span.text)
    .join('')
    .replaceAll(/\s/g, '')
  if (others.length > 0 || dots.length < 2 || dots !== '.'.repeat(dots.length)) return block
  const [span] = line!.spans
  // A blank is as wide as a dot.
  const charSpacingPt = rectWidth(block.box) / (dots.length - 1) / 2 - DOT_EMS * span!.fontSize
  return { ...block, lines: [{ ...line!, spans: [{ ...span!, text: Array.from(dots).join(' '), box: block.box, charSpacingPt }] }] }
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
