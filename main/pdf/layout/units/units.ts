// Pieces of lines that column-sized gaps part: what detectors of columns and tables work with. Texts that stand nearer share a cell.

import { isAmountOrDate } from '../../../../common'
import { approxEq, growRect, median, rectCenterX, rectUnion, rectUnionAll, type Rect } from '../measures'
import type { ExtractedChar, RawLine, TextUnit, UnitRow } from '../records'
import {
  charGap,
  groupIntoWords,
  hasFiguresAlone,
  isBullet,
  isLetterSpacedLine,
  isVisibleCode,
  medianCharGap,
  spaceGapThreshold,
} from '../text'

/** A gap between columns or cells is as wide as two spaces, and never narrower than the second of these. */
const COLUMN_GAP_SPACE_MULT = 2
const COLUMN_GAP_MIN_EMS = 0.9
/** Enough between texts that a worksheet's page draws apart. */
const CELL_GAP_EMS = 0.12
/** Enough where the rows around have a column. More than a space, less than a gap between columns. */
const TIGHT_CELL_GAP_EMS = 0.4
const TIGHT_MIN_UNITS = 3
const HEADS_MIN = 3
const NEAR_ROWS = 3
const SAME_START_PT = 1
const MIN_SHARED_STARTS = 2
/** "R$ 1 250 000,00" */
const AMOUNT_MAX_WORDS = 4
const STRETCHED_MIN_GAPS = 3
const STRETCHED_MAX_EMS = 3
const STRETCHED_EVENNESS = 0.6
const SAME_GAP_EMS = 0.15
const LENGTHS_MIN_RATIO = 1.5
const ROW_BASELINE_TOL_RATIO = 0.45
const BULLET_GAP_MAX_EMS = 4
const MAX_PITCH_EMS = 1.4
/** A share of a line's height. */
const BELOW_BASELINE = 0.2
/** A space belongs to the text before it, unless it lies over that text. */
const SPACE_OVERLAP_TOL_PT = 0.1

/** Line after line, from left to right. `cellData`: texts that the page draws apart are as good as cells. */
export function splitIntoUnits(lines: readonly RawLine[], { cellData = false } = {}): TextUnit[] {
  return lines.flatMap(({ chars, isStretched: isWhole }, lineIndex) => {
    const units = isWhole ? [[...fromLeft(chars)]] : splitLine(chars, cellData)
    return (cellData ? units : withBullets(units)).map(unit => makeUnit(unit, lineIndex))
  })
}

/** A bullet belongs to the text behind it, however far the tab between them reaches. */
function withBullets(units: ExtractedChar[][]): ExtractedChar[][] {
  if (units.length < 2) return units
  return units.reduce<ExtractedChar[][]>((joined, unit) => {
    const before = joined.at(-1)
    if (before && isBulletOf(before, unit)) before.push(...unit)
    else joined.push(unit)
    return joined
  }, [])
}

function isBulletOf(before: readonly ExtractedChar[], text: readonly ExtractedChar[]): boolean {
  const [mark, ...others] = before.filter(isPrintable)
  const first = text.find(isPrintable)
  if (!mark || !first || others.length > 0 || charGap(mark, first) > BULLET_GAP_MAX_EMS * first.fontSize) return false
  return isBullet(mark.text, mark.fontFamily, first.fontFamily) && text.filter(isPrintable).length > 1
}

/** Heads of narrow columns stand as evenly as the words of a stretched line, but each above a cell of its own. */
export function splitHeads(units: TextUnit[]): TextUnit[] {
  const rows = clusterUnitRows(units)
  const pieces = new Map<TextUnit, TextUnit[]>()
  for (const [at, { units: own }] of rows.entries()) {
    const below = rows[at + 1]?.units ?? []
    const [line] = own
    if (own.length > 1 || below.length < HEADS_MIN) continue
    const heads = splitAtGaps(line!.chars, COLUMN_GAP_MIN_EMS * line!.fontSize).map(chars => makeUnit(chars, line!.lineIndex))
    const cells = heads.map(({ box }) => below.filter(cell => cell.box.x0 <= box.x1 && cell.box.x1 >= box.x0))
    const areHeads = cells.every(([cell, ...others], index) => cell && others.length === 0 && cell !== cells[index - 1]?.[0])
    if (heads.length >= HEADS_MIN && areHeads) pieces.set(line!, heads)
  }
  return pieces.size === 0 ? units : units.flatMap(unit => pieces.get(unit) ?? unit)
}

/** Spaces stay with the text before them. */
export function splitAtGaps(chars: readonly ExtractedChar[], leastPt: number): ExtractedChar[][] {
  const pieces: ExtractedChar[][] = []
  let last: ExtractedChar | undefined
  for (const char of chars) {
    if (isPrintable(char) && (!last || charGap(last, char) >= leastPt)) pieces.push([char])
    else pieces.at(-1)?.push(char)
    if (isPrintable(char)) last = char
  }
  return pieces
}

/**
 * The columns of statements and bills may stand so near to each other that no row has a gap as wide as those of columns. Amounts and dates tell
 * them: rows around begin or end a cell at the same place.
 */
export function splitAmounts(units: TextUnit[]): TextUnit[] {
  const rows = clusterUnitRows(units).map(row => row.units.flatMap(piecesOf))
  const gaps = rows.map(pieces => pieces.slice(1).map((next, index) => ({ last: pieces[index]!, next })))
  const edges = gaps.map(own => (own.length < TIGHT_MIN_UNITS - 1 ? [] : own.filter(({ last, next }) => last.isAmount || next.isAmount)))
  const starts = new Set<ExtractedChar>()
  for (const [at, own] of gaps.entries()) {
    const around = nearRows(edges, at, 4 * NEAR_ROWS).filter(others => others !== edges[at])
    const isShared = (gap: Gap): boolean => {
      const alike = around.flatMap(others => others.find(other => areAlike(gap, other)) ?? [])
      return alike.length >= MIN_SHARED_STARTS && (!gap.next.isNear || alike.some(({ last }) => !isSamePlace(last.box.x0, gap.last.box.x0)))
    }
    const shared = own.filter(isShared)
    for (const { next } of shared) starts.add(next.chars[0]!)
    // Sums below a table have few cells, and follow each other.
    edges[at]!.push(...shared.filter(({ next }) => next.isAmount))
  }
  return starts.size === 0 ? units : units.flatMap(unit => splitBefore(unit, starts))
}

/** Among `reach` lines: those of cells with several lines lie between the rows of their table, and have nothing. */
function nearRows<Found>(rows: readonly Found[][], at: number, reach: number): Found[][] {
  const nearest = (others: readonly Found[][]): Found[][] => others.filter(({ length }) => length > 0).slice(0, NEAR_ROWS)
  const above = rows.slice(Math.max(0, at - reach), at).toReversed()
  return [...nearest(above), rows[at]!, ...nearest(rows.slice(at + 1, at + 1 + reach))]
}

interface Piece extends TextUnit {
  isAmount: boolean
  /** No more than a space behind an amount: only amounts that begin anywhere and end at one place stand in a column of their own. */
  isNear: boolean
}

interface Gap {
  last: Piece
  next: Piece
}

function areAlike({ last, next }: Gap, other: Gap): boolean {
  const [endsAlike, beginsAlike] = [isSamePlace(other.last.box.x1, last.box.x1), isSamePlace(other.next.box.x0, next.box.x0)]
  return next.isNear ? endsAlike && beginsAlike : endsAlike || beginsAlike
}

function isSamePlace(a: number, b: number): boolean {
  return Math.abs(a - b) <= SAME_START_PT
}

function piecesOf({ chars, fontSize, lineIndex }: TextUnit): Piece[] {
  return splitAtGaps(chars, TIGHT_CELL_GAP_EMS * fontSize).flatMap(piece =>
    splitBehindAmount(piece, fontSize).map((own, index) => ({
      ...makeUnit(own, lineIndex),
      isAmount: isAmountOrDate(textOf(own)),
      isNear: index > 0,
    })),
  )
}

function splitBehindAmount(chars: ExtractedChar[], fontSize: number): ExtractedChar[][] {
  const words = splitAtGaps(chars, spaceGapThreshold(fontSize, 0))
  const count =
    words
      .slice(0, Math.min(AMOUNT_MAX_WORDS, words.length - 1))
      .findLastIndex((_, last) => isAmountOrDate(textOf(words.slice(0, last + 1).flat()))) + 1
  return count === 0 ? [chars] : [words.slice(0, count).flat(), words.slice(count).flat()]
}

function textOf(chars: readonly ExtractedChar[]): string {
  return chars.map(({ text }) => text).join('')
}

function splitBefore(unit: TextUnit, starts: ReadonlySet<ExtractedChar>): TextUnit[] {
  const cuts = unit.chars.flatMap((char, index) => (index > 0 && starts.has(char) ? index : []))
  if (cuts.length === 0) return [unit]
  return [0, ...cuts].map((from, index) => makeUnit(unit.chars.slice(from, cuts[index]), unit.lineIndex))
}

/** A cell may nearly reach the next one. Where a word begins as the columns of the rows around do, it begins a cell. */
export function splitTightCells(units: TextUnit[]): TextUnit[] {
  const rows = clusterUnitRows(units)
  // Labels with one value each read as well in a line.
  const starts = rows.map(row => (row.units.length < TIGHT_MIN_UNITS ? [] : row.units.slice(1).map(unit => unit.box.x0)))
  if (starts.every(({ length }) => length === 0)) return units
  const pieces = new Map<TextUnit, TextUnit[]>()
  for (const [at, row] of rows.entries()) {
    const around = nearRows(starts, at, 2 * NEAR_ROWS).flat()
    const isColumn = (x: number): boolean => around.filter(start => Math.abs(start - x) <= SAME_START_PT).length >= MIN_SHARED_STARTS
    for (const unit of row.units) {
      const cut = cellStartIn(unit, isColumn)
      if (cut === undefined) continue
      const cells = [unit.chars.slice(0, cut), unit.chars.slice(cut)]
      pieces.set(
        unit,
        cells.map(chars => makeUnit(chars, unit.lineIndex)),
      )
    }
  }
  return units.flatMap(unit => pieces.get(unit) ?? unit)
}

function cellStartIn({ chars }: TextUnit, isColumn: (x: number) => boolean): number | undefined {
  let last: ExtractedChar | undefined
  for (const [index, char] of chars.entries()) {
    if (!isPrintable(char)) continue
    if (last && charGap(last, char) >= TIGHT_CELL_GAP_EMS * char.fontSize && isColumn(char.box.x0)) return index
    last = char
  }
  return undefined
}

function splitLine(line: readonly ExtractedChar[], cellData: boolean): ExtractedChar[][] {
  const sorted = fromLeft(line)
  if (!cellData && (isPlainLine(sorted) || isStretched(sorted))) return [[...sorted]]
  const threshold = isLetterSpacedLine(sorted) ? Infinity : columnGapThreshold(sorted.filter(isPrintable))
  const units: ExtractedChar[][] = []
  let last: ExtractedChar | undefined
  let hasSpace = false
  for (const char of sorted) {
    if (!isPrintable(char)) {
      hasSpace ||= !char.isGenerated
      if (last && rectCenterX(char.box) > last.box.x1 - SPACE_OVERLAP_TOL_PT) units.at(-1)!.push(char)
      continue
    }
    const isApart = cellData && !hasSpace && last?.textObjId !== char.textObjId
    if (last && charGap(last, char) <= (isApart ? CELL_GAP_EMS * char.fontSize : threshold)) units.at(-1)!.push(char)
    else units.push([char])
    last = char
    hasSpace = false
  }
  return units
}

/** Without a gap that may part columns, and with its spaces between its words: nearly all lines are told apart by this alone. */
function isPlainLine(line: readonly ExtractedChar[]): boolean {
  let last: ExtractedChar | undefined
  let widest = 0
  let smallest = Infinity
  for (const char of line) {
    if (!isPrintable(char)) {
      if (!last || rectCenterX(char.box) <= last.box.x1 - SPACE_OVERLAP_TOL_PT) return false
      continue
    }
    if (last) widest = Math.max(widest, charGap(last, char))
    smallest = Math.min(smallest, char.fontSize)
    last = char
  }
  return widest <= COLUMN_GAP_MIN_EMS * smallest
}

/** The gaps of a justified line with few words are alike, those between columns and within them are not. */
function isStretched(line: readonly ExtractedChar[]): boolean {
  const gaps: number[] = []
  const ends: number[] = []
  let hasAllSpaces = true
  let last: ExtractedChar | undefined
  let hasSpace = false
  for (const char of line) {
    if (!isPrintable(char)) {
      hasSpace ||= !char.isGenerated
      continue
    }
    const gapEms = last ? charGap(last, char) / char.fontSize : 0
    if (last && (hasSpace || gapEms > COLUMN_GAP_MIN_EMS)) {
      gaps.push(gapEms)
      ends.push(last.box.x1)
      hasAllSpaces &&= hasSpace
    }
    last = char
    hasSpace = false
  }
  if (gaps.length < STRETCHED_MIN_GAPS) return false
  const [least, most] = [Math.min(...gaps), Math.max(...gaps)]
  if (most > STRETCHED_MAX_EMS || least < STRETCHED_EVENNESS * most) return false
  // Cells stand apart without a space, but not equally far where their texts differ in length.
  const lengths = ends.slice(1).map((end, index) => end - ends[index]!)
  return hasAllSpaces || (most - least <= SAME_GAP_EMS && Math.max(...lengths) > LENGTHS_MIN_RATIO * Math.min(...lengths))
}

function fromLeft(line: readonly ExtractedChar[]): readonly ExtractedChar[] {
  const isSorted = line.every((char, index) => index === 0 || line[index - 1]!.originX < char.originX)
  // By the pen: a "j" reaches back over the space before it. One without a width stands where the letter to its right begins.
  return isSorted ? line : line.toSorted((a, b) => a.originX - b.originX || a.looseBox.x1 - b.looseBox.x1)
}

function columnGapThreshold(printable: readonly ExtractedChar[]): number {
  const fontSize = fontSizeOf(printable)
  return Math.max(COLUMN_GAP_SPACE_MULT * spaceGapThreshold(fontSize, medianCharGap(printable)), COLUMN_GAP_MIN_EMS * fontSize)
}

/** `chars` hold something printable. */
export function makeUnit(chars: ExtractedChar[], lineIndex: number): TextUnit {
  const first = chars.find(isPrintable)!
  const box = { ...first.box }
  // Most have one baseline and one size.
  let isEven = first.fontSize > 0
  for (const char of chars) {
    if (!isPrintable(char)) continue
    growRect(box, char.box)
    isEven &&= char.originY === first.originY && char.fontSize === first.fontSize
  }
  if (isEven) return { chars, box, baseline: first.originY, lineIndex, fontSize: first.fontSize }
  const printable = chars.filter(isPrintable)
  return { chars, box, baseline: median(printable.map(char => char.originY)), lineIndex, fontSize: fontSizeOf(printable) }
}

/** Around whole lines: what their letters leave free above and below belongs to them, as in every program that sets text. */
export function lineBoxOf(units: readonly TextUnit[]): Rect {
  const box = rectUnionAll(units.map(unit => unit.box))
  const em = Math.max(...units.map(unit => unit.fontSize))
  const baselines = units.map(unit => unit.baseline).toSorted((a, b) => b - a)
  const pitches = baselines.slice(1).map((baseline, index) => baselines[index]! - baseline)
  const pitch = Math.min(MAX_PITCH_EMS * em, ...pitches.filter(each => each >= em))
  return {
    ...box,
    y0: Math.min(box.y0, baselines.at(-1)! - BELOW_BASELINE * pitch),
    y1: Math.max(box.y1, baselines[0]! + (1 - BELOW_BASELINE) * pitch),
  }
}

/** Several numbers side by side: a row, however near they stand to the one above. */
export function areAmounts(units: readonly TextUnit[]): boolean {
  return units.length > 1 && units.every(isAmount)
}

export function isAmount({ chars }: TextUnit): boolean {
  return hasFiguresAlone(textOf(chars))
}

export function wordCountOf({ chars }: TextUnit): number {
  return groupIntoWords(chars).length
}

function fontSizeOf(chars: readonly ExtractedChar[]): number {
  return median(chars.map(char => char.fontSize)) || 12
}

export function isPrintable(char: ExtractedChar): boolean {
  return isVisibleCode(char.code)
}

/** Units that share a baseline, from the top; in each row from left to right. */
export function clusterUnitRows(units: readonly TextUnit[]): UnitRow[] {
  const rows: UnitRow[] = []
  for (const unit of units.toSorted((a, b) => b.baseline - a.baseline)) {
    const row = rows.at(-1)
    if (row && approxEq(row.baseline, unit.baseline, ROW_BASELINE_TOL_RATIO * Math.max(1, unit.fontSize))) {
      row.units.push(unit)
      row.box = rectUnion(row.box, unit.box)
    } else rows.push({ units: [unit], box: unit.box, baseline: unit.baseline })
  }
  for (const row of rows) row.units.sort((a, b) => a.box.x0 - b.box.x0)
  return rows
}
