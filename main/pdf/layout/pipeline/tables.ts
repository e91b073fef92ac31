// Passes that take text out of the flow and into tables.

import { holdsCenterOf, intersectArea, rectCenterY, rectHeight, rectUnionAll, rectWidth, type Rect } from '../measures'
import type { ExtractedChar, IrImageBlock, IrTable, ShapeFill, ShapeStroke, TextUnit } from '../records'
import { detectStreamTables, detectTaggedTables } from '../aligned-tables'
import { codeInFrame } from '../code'
import { detectTocRows } from '../contents'
import { detectFormTables } from '../forms'
import { detectParallelTexts, rowOfTexts } from '../parallel-texts'
import { mergeSideBySidePanels } from '../panels'
import { areCrowded, detectTables } from '../ruled-tables'
import { splitByProseColumns } from '../sections'
import { clusterUnitRows } from '../units'
import { detectSignatures } from '../signatures'
import { detectRuleSeparatedZones } from '../zones'
import { allTables, type CardCandidate, type PageWork } from './page-work'

/** A share of the width of the page's text. */
const WIDE_RULE_RATIO = 0.9
/** A share of the page's height, at its top. */
const HEAD_RATIO = 0.25
/** More than a rule of the table itself may stand out. */
const RULE_ROOM_PT = 3
/** A share of a cell's width. */
const ROW_RULE_COVER = 0.8

/** Panels reach a little over the text that tells the table's width. */
const PANEL_OUTSIDE_PT = 16
const PANEL_ROW_RATIO = 2

export function takeRuledTables(work: PageWork): void {
  const { heightPt, widthPt } = work.extracted
  const { tables, remainingChars } = detectTables(work.shapes, work.chars, heightPt, widthPt)
  work.tables.ruled = tables
  if (tables.length > 0) {
    const left = new Set(remainingChars)
    const inTables = work.chars.filter(char => !left.has(char))
    if (areCrowded(tables, inTables)) work.page.isDenseForm = true
    keepCode(tables, inTables, work)
  }
  work.chars = remainingChars
}

/** Many papers have their listings in frames. Where all text of a page is typed, a cell holds what it does elsewhere. */
function keepCode(tables: readonly IrTable[], chars: readonly ExtractedChar[], { extracted }: PageWork): void {
  const { cellData, monoFamilies = new Set() } = extracted
  if (cellData || monoFamilies.size === 0 || extracted.chars.every(char => char.isGenerated || monoFamilies.has(char.fontFamily))) return
  for (const cell of tables.flatMap(({ rows }) => rows.flat()).filter(({ blocks }) => blocks.length > 0)) {
    const code = codeInFrame(
      chars.filter(char => holdsCenterOf(cell.box, char.box)),
      monoFamilies,
    )
    if (code) cell.blocks = [code]
  }
}

export function takeForms(work: PageWork): void {
  const { tables, remainingUnits } = detectFormTables(work.units, work.shapes, boxesOfTables(work))
  work.tables.forms = tables
  work.units = remainingUnits
}

/** In a workbook titles and their pages are cells like others. */
export function takeContentsRows(work: PageWork): void {
  if (work.extracted.cellData) return
  const { blocks, remainingUnits } = detectTocRows(work.units)
  work.contentsRows = blocks
  work.units = remainingUnits
}

export function takeSignatures(work: PageWork): void {
  const found = detectSignatures(work.units, work.shapes, boxesOfTables(work))
  work.tables.zones = found.tables
  work.units = found.remainingUnits
  for (const stroke of found.consumedStrokes) work.consumedStrokes.add(stroke)
}

/** Texts on both sides of a rule. */
export function takeZones(work: PageWork): void {
  const { widthPt: pageWidthPt, heightPt: pageHeightPt } = work.extracted
  const found = detectRuleSeparatedZones(work.units, work.shapes, boxesOfTables(work), { pageWidthPt, pageHeightPt })
  work.tables.zones.push(...found.tables)
  work.units = found.remainingUnits
  for (const stroke of found.consumedStrokes) work.consumedStrokes.add(stroke)
}

/** The cells of a workbook are told by their places alone. */
export function takeTaggedTables(work: PageWork): void {
  if (work.extracted.cellData) return
  const { tables, remainingUnits } = detectTaggedTables(work.units, work.shapes.fills, boxesOfTables(work))
  work.units = remainingUnits
  addAlignedTables(tables, work)
}

function addAlignedTables(tables: readonly IrTable[], work: PageWork): void {
  work.tables.aligned.push(...tables)
  for (const table of tables) {
    const drawn = [...takeRowRules(table, work), ...edgesOfFills(table, work), ...takeCellColours(table, work)]
    if (drawn.length > 0) placeRows(table, new Map(drawn), work.shapes.strokes)
  }
}

/** Tables without rules. */
export function takeAlignedTables(work: PageWork): void {
  const options = { relaxKeyValue: work.extracted.cellData === true, slideRegions: work.isLandscape }
  const { heightPt, widthPt } = work.extracted
  if (clusterUnitRows(work.units).every(row => row.units.length === 1)) return
  // The clauses of a contract in two languages, with their numbers, would look like cells of one line each.
  if (!work.isLandscape) takeTextsBeside(work, work.units, { isDrawnByCell: true })
  // A table in a column would be read as one with the text beside it.
  const [rest, ...columns] = splitByProseColumns(work.units, allTables(work), heightPt, widthPt)
  work.proseColumns = columns
  const found = [rest!, ...columns].map(units => detectStreamTables(units, work.shapes, boxesOfTables(work), options))
  const left = new Set(found.flatMap(({ remainingUnits }) => remainingUnits))
  addAlignedTables(
    found.flatMap(one => one.tables),
    work,
  )
  work.units = work.units.filter(unit => left.has(unit))
}

/** On the whole page first: a contract in two languages looks like columns of prose. On slides everything keeps its place anyway. */
export function takeParallelTexts(work: PageWork): void {
  if (work.isLandscape || clusterUnitRows(work.units).every(row => row.units.length === 1)) return
  takeMastheads(work)
  for (const group of [work.units, ...work.proseColumns]) takeTextsBeside(work, group)
}

function takeTextsBeside(work: PageWork, group: readonly TextUnit[], options?: { isDrawnByCell: boolean }): void {
  const left = new Set(work.units)
  const { tables, remainingUnits } = detectParallelTexts(
    group.filter(unit => left.has(unit)),
    boxesOfTables(work),
    options,
  )
  if (tables.length === 0) return
  for (const unit of group) left.delete(unit)
  for (const unit of remainingUnits) left.add(unit)
  work.tables.aligned.push(...tables)
  work.units = work.units.filter(unit => left.has(unit))
}

/**
 * What stands between two rules as wide as the page's text, such as the name of a gazette beside its date, or above the first one, as in the
 * head of a letter.
 */
function takeMastheads(work: PageWork): void {
  const { x0, x1 } = rectUnionAll(work.units.map(unit => unit.box))
  const isWide = ({ box, orientation }: ShapeStroke) => orientation === 'h' && rectWidth(box) >= WIDE_RULE_RATIO * (x1 - x0)
  const rules = work.shapes.strokes.filter(isWide).map(({ box }) => rectCenterY(box))
  const { heightPt } = work.extracted
  const ys = Math.max(...rules) > (1 - HEAD_RATIO) * heightPt ? [heightPt, ...rules] : rules
  const claimed = boxesOfTables(work)
  for (const [index, top] of ys.toSorted((a, b) => b - a).entries()) {
    const bottom = Math.max(...ys.filter(y => y < top))
    const own = work.units.filter(({ baseline }) => baseline > bottom && baseline < top)
    const table = index < ys.length - 1 && own.length > 1 ? rowOfTexts(own) : undefined
    if (!table || claimed.some(box => intersectArea(box, table.box) > 0)) continue
    // The rules stay outside.
    const inside = { y0: Math.max(table.box.y0, bottom + RULE_ROOM_PT), y1: Math.min(table.box.y1, top - RULE_ROOM_PT) }
    for (const box of [table.box, ...table.rows.flat().map(cell => cell.box)]) Object.assign(box, inside)
    work.tables.aligned.push(table)
    work.units = work.units.filter(unit => !own.includes(unit))
  }
}

/** A height on the page, and the row that begins there. */
type RowEdge = [row: number, y: number]

/** Rows reach to the rules and colours between them, not only halfway to the next text. */
function placeRows({ box, rows }: IrTable, edges: ReadonlyMap<number, number>, strokes: readonly ShapeStroke[]): void {
  const baselines = rows.map(row => row.flatMap(({ blocks }) => blocks.flatMap(({ lines }) => lines[0]?.baseline ?? [])).at(0))
  const [first, second] = baselines
  const below = edges.get(1)
  // Nothing is drawn above the first row of many tables; a rule that stands there is none of it.
  const reach = first !== undefined && second !== undefined && below !== undefined ? first + below - second : 0
  const rules = strokes.filter(rule => rule.orientation === 'h' && rule.box.y0 > box.y1 && rule.box.x0 < box.x1 && rule.box.x1 > box.x0)
  const top = edges.get(0) ?? Math.max(box.y1, Math.min(reach, ...rules.map(rule => rule.box.y0 - RULE_ROOM_PT)))
  for (const [index, row] of rows.entries()) {
    for (const { box: cell } of row) {
      cell.y1 = index === 0 ? top : (edges.get(index) ?? cell.y1)
      cell.y0 = edges.get(index + 1) ?? cell.y0
    }
  }
  box.y1 = top
  box.y0 = edges.get(rows.length) ?? box.y0
}

/** Takes the rules of tables whose rows are parted by them, and whose columns are not. Some programs draw them cell by cell. */
function takeRowRules({ rows }: IrTable, { shapes, consumedStrokes }: PageWork): RowEdge[] {
  const edges: RowEdge[] = []
  for (const [index, cell] of rows.flatMap((row, at) => row.map(one => [at, one] as const))) {
    const { x0, x1, y0, y1 } = cell.box
    const below = shapes.strokes.filter(
      ({ box, orientation }) => orientation === 'h' && Math.abs(rectCenterY(box) - y0) <= (y1 - y0) / 2 && box.x1 > x0 && box.x0 < x1,
    )
    const covered = below.reduce((sum, { box }) => sum + Math.min(box.x1, x1) - Math.max(box.x0, x0), 0)
    if (covered < ROW_RULE_COVER * (x1 - x0)) continue
    cell.ruleBelow = below[0]!.color
    edges.push([index + 1, rectCenterY(below[0]!.box)])
    for (const rule of below) consumedStrokes.add(rule)
  }
  return edges
}

function edgesOfFills({ rows }: IrTable, { shapes }: PageWork): RowEdge[] {
  return rows.flatMap((row, index) => {
    const isOfRow = ({ box, color }: ShapeFill): boolean =>
      rectHeight(box) <= PANEL_ROW_RATIO * rectHeight(row[0]!.box) && row.some(cell => cell.fill === color && holdsCenterOf(box, cell.box))
    const fills = shapes.fills.filter(isOfRow)
    if (fills.length === 0) return []
    const { y0, y1 } = rectUnionAll(fills.map(({ box }) => box))
    return [
      [index, y1],
      [index + 1, y0],
    ] satisfies RowEdge[]
  })
}

/** Panels behind the cells of a row, such as its head, become the cells' own colour, and go with them wherever the table goes. */
function takeCellColours({ box, rows }: IrTable, work: PageWork): RowEdge[] {
  const edges: RowEdge[] = []
  const panels = work.cardCandidates.filter(
    ({ picture: { box: panel }, rounded }) => !rounded && panel.x0 >= box.x0 - PANEL_OUTSIDE_PT && panel.x1 <= box.x1 + PANEL_OUTSIDE_PT,
  )
  const taken = new Set<IrImageBlock>()
  for (const [index, row] of panels.length > 0 ? rows.entries() : []) {
    const texts = row.flatMap(cell => cell.blocks.map(block => block.box))
    const behind = panels.filter(({ picture }) => texts.some(text => holdsCenterOf(picture.box, text)))
    const isOfRow = ({ picture }: CardCandidate) => rectHeight(picture.box) <= PANEL_ROW_RATIO * rectHeight(row[0]!.box)
    const isWhole = texts.every(text => behind.some(({ picture }) => holdsCenterOf(picture.box, text)))
    if (behind.length === 0 || !isWhole || !behind.every(isOfRow) || new Set(behind.map(({ color }) => color)).size > 1) continue
    for (const cell of row) cell.fill = behind[0]!.color
    for (const { picture } of behind) taken.add(picture)
    const panel = rectUnionAll(behind.map(({ picture }) => picture.box))
    edges.push([index, panel.y1], [index + 1, panel.y0])
  }
  if (taken.size === 0) return edges
  work.cardCandidates = work.cardCandidates.filter(({ picture }) => !taken.has(picture))
  work.page.bgPanels = work.page.bgPanels?.filter(picture => !taken.has(picture))
  return edges
}

export function joinPanels(work: PageWork): void {
  const { tables, notes } = mergeSideBySidePanels(work.tables.ruled)
  work.tables.ruled = tables
  work.warnings.push(...notes)
}

function boxesOfTables(work: PageWork): Rect[] {
  return allTables(work).map(table => table.box)
}
