// Conditional formats and allowed values go where their cells go: else the next overdue entry of a list would not turn red.

import type { CellArea, DataValidationRecord } from '../../../main/xlsx/contract'
import { commonPart, overlaps, partsOutside } from '../../../main/xlsx/package'
import type { Book } from '../book/book'
import { marksOf, movedFormula, referenceText, withReferences } from '../formula/references'
import { withFeature } from '../model/edits/features'
import type { FormatRule } from '../model/features/rules/format-rule'
import type { Place } from '../model/steps'
import { sheetOf, type Sheet, type Workbook } from '../model/workbook'
import { firstCell, withRanges, type Rule } from './rule-ranges'

export interface CarriedCells {
  source: Sheet
  target: Sheet
  /** Where those cells of an area come to lie that are carried. */
  land: (area: CellArea) => CellArea[]
  /** Formats come without allowed values. */
  isOfFormats?: boolean
  /** For cells that leave their place. */
  moved?: { from: CellArea; follow: (formula: string) => string }
}

/** `workbook` is that of the book after a change of cells. What is written over keeps its own rules where the carried cells have none. */
export function withCarriedRules(book: Book, workbook: Workbook, cells: CarriedCells): Workbook {
  const { source, target, isOfFormats = false } = cells
  const formats = arriving(book.feature(source, 'conditionalFormats'), cells)
  const isFixed = [source, target].some(sheet => book.feature(sheet, 'validation').some(isUnsaved))
  const allowed = isOfFormats || isFixed ? [] : arriving(book.feature(source, 'validation'), cells)
  const lists = source === target || cells.moved ? allowed : allowed.map(rule => listOf(source, rule))
  let next = workbook
  for (const sheet of new Set([source, target])) {
    const how = { isTarget: sheet === target, left: sheet === source ? cells.moved?.from : undefined }
    const { features } = sheetOf(next, sheet.id)
    const [oldFormats, oldAllowed] = [
      features.conditionalFormats ?? book.feature(sheet, 'conditionalFormats'),
      features.validation ?? book.feature(sheet, 'validation'),
    ]
    const [newFormats, newAllowed] = [settled<FormatRule>(oldFormats, formats, how), settled<DataValidationRecord>(oldAllowed, lists, how)]
    if (newFormats !== oldFormats) next = withFeature(next, sheet.id, 'conditionalFormats', newFormats)
    if (newAllowed !== oldAllowed) next = withFeature(next, sheet.id, 'validation', newAllowed)
  }
  return next
}

/** More come from a pattern over a long list: nobody could change their rule by hand, and each step would look at them all. */
const MOST_RANGES = 500

/** No save takes changed rules of a sheet that has such a one. */
function isUnsaved({ isExtended, formulas: [list = ''] }: DataValidationRecord): boolean {
  return isExtended === true || (list.startsWith('"') && list.length > LONGEST_LIST + 2)
}

const LONGEST_LIST = 255

interface TypedRule extends Rule {
  ruleType: string
}

/** Rules of newer programs stay as the file has them, and so do bars: most of them are such ones. */
function isBar({ ruleType }: TypedRule): boolean {
  return ruleType === 'dataBar'
}

/** The rules of the carried cells, as they read in the new place. */
function arriving<Kind extends TypedRule>(rules: readonly Kind[], { land, moved }: CarriedCells): Kind[] {
  return rules.flatMap(rule => {
    const ranges = isBar(rule) ? [] : rule.ranges.flatMap(land)
    if (ranges.length === 0 || ranges.length > MOST_RANGES) return []
    if (!moved) return withRanges(rule, ranges)
    const inside = rule.ranges.flatMap(range => commonPart(range, moved.from) ?? [])
    return { ...rule, ranges, formulas: withRanges(rule, inside).formulas.map(moved.follow) }
  })
}

/** A list goes on to offer the cells that it has offered. */
function listOf(source: Sheet, rule: DataValidationRecord): DataValidationRecord {
  if (rule.ruleType !== 'list') return rule
  const formulas = rule.formulas.map(formula =>
    withReferences(formula, ({ sheetName, area }, written) =>
      sheetName === undefined ? referenceText(area, source.name, marksOf(written)) : written,
    ),
  )
  return { ...rule, formulas }
}

/**
 * The rules of a sheet with those that arrive. Where one of them is there already, it gets more cells. Cells that are moved among those of
 * their rule leave it as it is.
 */
function settled<Kind extends TypedRule>(
  rules: readonly Kind[],
  arrived: readonly Kind[],
  { isTarget, left }: { isTarget: boolean; left: CellArea | undefined },
): readonly Kind[] {
  if (arrived.length === 0) return rules
  const taken = isTarget ? arrived.flatMap(({ ranges }) => ranges) : []
  const own = new Map<string, CellArea[]>()
  const first = new Map<string, Kind>()
  for (const rule of isTarget ? arrived : []) {
    const meaning = meaningOf(rule)
    own.set(meaning, [...(own.get(meaning) ?? []), ...rule.ranges])
    if (!first.has(meaning)) first.set(meaning, rule)
  }
  const kept = rules.flatMap(rule => {
    if (isBar(rule)) return rule
    const meaning = meaningOf(rule)
    const more = own.get(meaning) ?? []
    first.delete(meaning)
    const added = outside(more, rule.ranges)
    const isLeft = left !== undefined && (more.length === 0 || added.length > 0)
    const lost = outside(isLeft ? [...taken, left] : taken, more)
    const stays = outside(rule.ranges, lost)
    const isSame = added.length === 0 && stays.length === rule.ranges.length && stays.every((area, at) => area === rule.ranges[at])
    return isSame ? rule : withCells(rule, added.reduce(joinedTo, stays))
  })
  const others = [...first.values()].flatMap(rule => withCells(rule, rule.ranges))
  return [...kept, ...others]
}

/** The same for rules that differ at most in their cells, and in their place among the others. */
function meaningOf(rule: Rule): string {
  const from = firstCell(rule.ranges)
  const formulas = rule.formulas.map(formula => movedFormula(formula, from, MIDDLE))
  return JSON.stringify({ ...rule, formulas, ranges: [], priority: 0 })
}

/** From here, formulas reach their cells on all sides. */
const MIDDLE: Place = { row: 500_000, column: 8000 }

/** Formulas are told for the first cell, which begins the first range. Without one that does, each range has a rule of its own. */
function withCells<Kind extends Rule>({ formulas, ...others }: Kind, ranges: readonly CellArea[]): Kind[] {
  if (ranges.length === 0) return []
  // Some files have an empty last one, which no save writes again.
  const rule = { ...others, formulas: formulas.at(-1) === '' ? formulas.slice(0, -1) : formulas } as Kind
  const { row, column } = firstCell(ranges)
  const first = ranges.find(({ startRow, startColumn }) => startRow === row && startColumn === column)
  if (first) return [withRanges(rule, [first, ...ranges.filter(range => range !== first)])]
  const isRelative = rule.formulas.some(formula => movedFormula(formula, { row: 0, column: 0 }, { row: 1, column: 1 }) !== formula)
  return isRelative ? ranges.map(range => withRanges(rule, [range])) : [withRanges(rule, [...ranges])]
}

function outside(areas: readonly CellArea[], others: readonly CellArea[]): CellArea[] {
  return others.reduce<CellArea[]>(
    (left, other) => (left.some(area => overlaps(area, other)) ? left.flatMap(area => partsOutside(area, other)) : left),
    [...areas],
  )
}

/** A new entry right below a list makes it longer. */
function joinedTo(areas: CellArea[], area: CellArea): CellArea[] {
  const at = areas.findIndex(
    ({ startColumn, endColumn, endRow }) =>
      startColumn === area.startColumn && endColumn === area.endColumn && endRow === area.startRow - 1,
  )
  return at < 0 ? [...areas, area] : areas.with(at, { ...areas[at]!, endRow: area.endRow })
}
