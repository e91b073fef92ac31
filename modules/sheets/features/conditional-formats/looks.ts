// What conditional formats give to the cells that are shown. Rules are looked at in their order; for each property the first one counts.

import { LAST_COLUMN, type CellScalar, type CellStyle } from '../../../../main/xlsx/contract'
import { translateSharedFormula } from '../../../../main/xlsx/package'
import { hexRgb, rgbHex } from '../../../../main/office-graphics/colors'
import { readRows } from '../../book/read-cells'
import type { SheetsEditor } from '../../editor/sheets-editor'
import type { CellLook, CellLooks } from '../../grid/scene'
import type { Sheet } from '../../model/workbook'
import { cellCount, contains } from '../../model/selection'
import { constantOf, holds, keyOf, thresholdsOf, type Facts } from '../../model/features/rules/conditions'
import type { FormatRule } from '../../model/features/rules/format-rule'
import type { Asked } from '../asked'
import { ICON_ROOM, paintBar, paintIcon } from './paint-marks'

/** Rules over more cells are shown without what they need to know of all of them. */
const MOST_CELLS = 300_000
/** For one cell. People have seven at most, but thousands of them over a whole sheet would never let it be shown. */
const MOST_RULES = 100
/**
 * Counts the formulas of all rules together. Five rules over 100,000 cells each reach it.
 */
const MOST_KEPT_FORMULAS = 500_000
/**
 * For these types the look of one cell depends on the other cells of the range or on thresholds,
 * so facts are gathered first. Other types skip that reading.
 */
const NEEDS_FACTS = new Set(['duplicateValues', 'uniqueValues', 'top10', 'aboveAverage', 'colorScale', 'dataBar', 'iconSet'])

/**
 * Answers at once, as painting can't wait. `looks` finds the rules of a row, `#lookAt` merges what
 * they give, and `#lookOf` decides on one rule. Whatever has to be calculated or read goes through
 * `#asked`; as long as it has no answer, the rule gives nothing.
 */
export class ConditionalLooks {
  readonly #editor: SheetsEditor
  readonly #asked: Asked
  /** What rules ask for cells. To write that down takes far longer than to look it up, and each painting wants it. */
  #formulas = new WeakMap<FormatRule, Map<number, string | undefined>>()
  /**
   * A `WeakMap` can't tell its size, so the entries are counted here.
   */
  #keptFormulas = 0
  /**
   * Keyed by the array of rules itself: another array gets a new index, while a change within the
   * same array would go unnoticed.
   */
  readonly #byRow = new WeakMap<readonly FormatRule[], (row: number) => readonly FormatRule[]>()

  constructor(editor: SheetsEditor, asked: Asked) {
    this.#editor = editor
    this.#asked = asked
  }

  /**
   * The result keeps the rules it was made with, so it has to be fetched again after the rules
   * change.
   */
  looks(sheet: Sheet): CellLooks {
    const rules = this.#editor.book.feature(sheet, 'conditionalFormats')
    const rulesAt = this.#byRow.get(rules) ?? rulesByRow(rules)
    this.#byRow.set(rules, rulesAt)
    return { at: (row, column) => (rules.length === 0 ? undefined : this.#lookAt(sheet, rulesAt(row), row, column)) }
  }

  #lookAt(sheet: Sheet, rules: readonly FormatRule[], row: number, column: number): CellLook | undefined {
    let look: CellLook | undefined
    let count = 0
    for (const rule of rules) {
      // `rulesAt` has looked at rows only; the column is checked here.
      if (!rule.ranges.some(range => contains(range, { row, column }))) continue
      // Counts the rules that cover the cell, whether they hold or not.
      if (++count > MOST_RULES) break
      const { value } = this.#editor.book.cell(sheet, { row, column })
      const facts = NEEDS_FACTS.has(rule.ruleType) ? this.#factsOf(sheet, rule) : undefined
      const found = this.#lookOf(sheet, rule, value, facts, row, column)
      if (!found) continue
      // What was found earlier is spread last and so wins. If the first rule fills red and the
      // second fills blue and sets bold, the cell becomes red and bold. Styles are merged on their
      // own, otherwise the earlier style would replace the later one as a whole.
      look = { ...found, ...look, style: { ...found.style, ...look?.style } }
      // Reached only by a rule that gave a look; one that doesn't hold has gone on to the next
      // rule above.
      if (rule.stopIfTrue) break
    }
    return look
  }

  #lookOf(sheet: Sheet, rule: FormatRule, value: CellScalar, facts: Facts | undefined, row: number, column: number): CellLook | undefined {
    if (rule.ruleType === 'colorScale' || rule.ruleType === 'dataBar' || rule.ruleType === 'iconSet') {
      return facts && typeof value === 'number' ? scaleLook(rule, value, facts) : undefined
    }
    // A plain `false` from `holds` is final. Only when it gives no answer is the formula
    // calculated.
    const isTrue = holds(rule, value, facts) ?? this.#answerOf(sheet, rule, row, column)
    return isTrue ? { style: styleOf(rule) } : undefined
  }

  /** Told by the calculation: the formula as it reads for this cell. */
  #answerOf(sheet: Sheet, rule: FormatRule, row: number, column: number): boolean {
    const formula = this.#formulaOf(rule, row, column)
    if (formula === undefined) return false
    // The key has no column, because the formula is already written for the cell. Rules that read
    // the same in the same row share one answer. Until it is there, the rule counts as not
    // holding.
    return (
      this.#asked.answer(`rule ${sheet.id} ${row} ${formula}`, async () => {
        const answer = await this.#editor.calculation.ask({ sheetId: sheet.id, row, formula })
        // Numbers count as true unless they are 0; texts and other answers don't.
        return answer === true || (typeof answer === 'number' && answer !== 0)
      }) ?? false
    )
  }

  #formulaOf(rule: FormatRule, row: number, column: number): string | undefined {
    // Everything is dropped at once and written again as cells are asked for, which keeps the
    // memory bounded.
    if (this.#keptFormulas > MOST_KEPT_FORMULAS) {
      this.#formulas = new WeakMap()
      this.#keptFormulas = 0
    }
    const kept = this.#formulas.get(rule) ?? new Map<number, string | undefined>()
    this.#formulas.set(rule, kept)
    // One number for each cell: all columns of the rows above, plus the column.
    const cell = row * (LAST_COLUMN + 1) + column
    // `has` is needed because `undefined`, for a rule without a usable formula, is a kept result
    // too.
    if (!kept.has(cell)) {
      kept.set(cell, formulaFor(rule, row, column))
      this.#keptFormulas++
    }
    return kept.get(cell)
  }

  #factsOf(sheet: Sheet, rule: FormatRule): Facts | undefined {
    // Built from all that `gatherFacts` reads of a rule. Two rules of different types over the
    // same ranges with equal `cfvos` therefore share one reading. If `gatherFacts` comes to use
    // more of the rule, that has to go into the key.
    const key = `facts ${sheet.id} ${JSON.stringify(rule.ranges)} ${JSON.stringify(rule.cfvos)}`
    return this.#asked.answer(key, () => gatherFacts(this.#editor, sheet, rule))
  }
}

const BLOCK_ROWS = 64
const MOST_ROWS = 10_000

/** Those that touch a row, in their order. Some workbooks have one for each cell, of which a row needs few. */
function rulesByRow(rules: readonly FormatRule[]): (row: number) => readonly FormatRule[] {
  // Sorted once here; the filters below keep that order, and `#lookAt` relies on it.
  const inOrder = withoutRepeated(rules.toSorted((a, b) => a.priority - b.priority))
  // Two spans of rows overlap when each starts before the other ends: rows 5 to 9 touch the block
  // 0 to 63, as 5 <= 63 and 9 >= 0.
  const touching = (some: readonly FormatRule[], first: number, last: number): readonly FormatRule[] =>
    some.filter(({ ranges }) => ranges.some(({ startRow, endRow }) => startRow <= last && endRow >= first))
  const blocks = new Map<number, readonly FormatRule[]>()
  const rows = new Map<number, readonly FormatRule[]>()
  return row => {
    const known = rows.get(row)
    if (known) return known
    // Row 130 lies 2 rows into its block, which runs from 128 to 191. With one rule for each of
    // 10,000 rows, the whole list is filtered once for the block, and each of its rows then looks
    // through only 64 rules.
    const start = row - (row % BLOCK_ROWS)
    const ofBlock = blocks.get(start) ?? touching(inOrder, start, start + BLOCK_ROWS - 1)
    const ofRow = touching(ofBlock, row, row)
    // Cleared before the new entries are set, so those of the current row stay.
    for (const map of [blocks, rows]) if (map.size > MOST_ROWS) map.clear()
    blocks.set(start, ofBlock)
    rows.set(row, ofRow)
    return ofRow
  }
}

/** Copied cells bring their rules along, often for the same cells again: there only the first of them changes anything. */
function withoutRepeated(inOrder: readonly FormatRule[]): FormatRule[] {
  const different = new Map<string, FormatRule>()
  for (const rule of inOrder) {
    // Priority is levelled, so that rules differing in nothing else read the same. The map keeps
    // the order in which they were first met.
    const meaning = JSON.stringify({ ...rule, priority: 0 })
    if (!different.has(meaning)) different.set(meaning, rule)
  }
  return [...different.values()]
}

async function gatherFacts(editor: SheetsEditor, sheet: Sheet, { ranges, cfvos }: FormatRule): Promise<Facts> {
  const { book, calculation } = editor
  const used = book.usedArea(sheet)
  const numbers: number[] = []
  const counts = new Map<CellScalar, number>()
  // Cut to the used area, so that a rule over whole columns isn't counted and read down to the
  // last row of the sheet.
  const areas = ranges.map(range => ({
    ...range,
    endRow: Math.min(range.endRow, used.endRow),
    endColumn: Math.min(range.endColumn, used.endColumn),
  }))
  // Stays in step with `cfvos`: each place holds the calculated number, or `undefined` where
  // nothing had to be calculated or the answer was no number.
  const thresholds = await Promise.all(
    cfvos.map(async ({ kind, value }) => {
      const needsAnswer = (kind === 'formula' || kind === 'num') && value !== undefined && constantOf(value) === undefined
      const answer = needsAnswer ? await calculation.ask({ sheetId: sheet.id, formula: value.replace(/^=/, '') }) : undefined
      return typeof answer === 'number' ? answer : undefined
    }),
  )
  // Above the limit no cell is read: `numbers` and `counts` stay empty, but the thresholds are
  // still told.
  if (areas.reduce((sum, area) => sum + cellCount(area), 0) > MOST_CELLS) return { numbers, counts, thresholds }
  for (const area of areas) {
    for await (const { cells } of readRows(editor, sheet, area)) {
      for (const { cell } of cells) {
        if (typeof cell.value === 'number') numbers.push(cell.value)
        // Texts and other values count for duplicates, while only numbers enter `numbers`. Empty
        // cells count for neither.
        if (cell.value !== null) counts.set(keyOf(cell.value), (counts.get(keyOf(cell.value)) ?? 0) + 1)
      }
    }
  }
  // Compared as numbers, since sorting without a comparison would put 10 before 9.
  return { numbers: numbers.toSorted((a, b) => a - b), counts, thresholds }
}

/** The condition as one formula, told for the given cell. */
function formulaFor({ ruleType, operator, formulas, ranges }: FormatRule, row: number, column: number): string | undefined {
  // Formulas are written for the first cell of the first range. For a rule over B2:B9 with `C2>5`,
  // cell B4 lies two rows further down and gets `C4>5`.
  const [first] = ranges
  const told = formulas.map(formula => translateSharedFormula(formula, row - first!.startRow, column - first!.startColumn))
  // A formula that can't be shifted, or a missing first one, leaves the rule without a formula,
  // and it doesn't hold.
  if (told.includes(null) || !told[0]) return undefined
  if (ruleType !== 'cellIs') return told[0]
  const signs: Record<string, string> = {
    equal: '=',
    notEqual: '<>',
    greaterThan: '>',
    greaterThanOrEqual: '>=',
    lessThan: '<',
    lessThanOrEqual: '<=',
  }
  // The address of the cell itself, as A1 shifted by its row and column: row 3 and column 1 give
  // B4. With `greaterThan` and the operand 5 the condition becomes `B4>(5)`.
  const own = translateSharedFormula('A1', row, column)!
  if (operator === 'between') return `AND(${own}>=${told[0]},${own}<=${told[1]})`
  if (operator === 'notBetween') return `OR(${own}<${told[0]},${own}>${told[1]})`
  return operator && signs[operator] ? `${own}${signs[operator]}(${told[0]})` : undefined
}

function styleOf({ look = {} }: FormatRule): Partial<CellStyle> {
  // Marks that are false and colours that are missing are left out altogether. A `bold: false`
  // kept here would win over the bold of a later rule when looks are merged.
  const { bold, italic, underline, strikethrough, fontColor, fillColor, ...kept } = look
  return {
    ...kept,
    ...(bold && { bold }),
    ...(italic && { italic }),
    ...(underline && { underline }),
    ...(strikethrough && { strikethrough }),
    ...(fontColor && { fontColor }),
    ...(fillColor && { fillColor }),
  }
}

function scaleLook(rule: FormatRule, value: number, facts: Facts): CellLook | undefined {
  const bounds = thresholdsOf(rule, facts)
  if (rule.ruleType === 'colorScale') return { style: { fillColor: colorBetween(value, bounds, rule.colors) } }
  const hidesText = !rule.showValue
  if (rule.ruleType === 'iconSet') {
    // The last bound that is reached gives the level: with 0, 33 and 67, the value 50 has level 1.
    // The first bound always counts as reached, so values below it get level 0. With `gte` false
    // the value must lie above the bound.
    const level = bounds.reduce(
      (now, bound, at) => (at === 0 || (rule.cfvos[at]!.gte === false ? value > bound : value >= bound) ? at : now),
      0,
    )
    const shown = rule.iconReverse ? bounds.length - 1 - level : level
    return {
      hidesText,
      indentPx: ICON_ROOM,
      paint: (context, box) => paintIcon(context, box, rule.iconSetName ?? '3TrafficLights1', shown, bounds.length),
    }
  }
  const [least, most] = [Math.min(...bounds), Math.max(...bounds)]
  // When all bounds are equal, 1 stands in for the size and prevents a division by zero.
  const size = most - least || 1
  // Where the bar starts, as a share of the width. Bounds of -20 and 80 put zero at 0.2: the value
  // 30 ends at 0.5 and runs right, -10 ends at 0.1 and runs left. If no bound is negative, bars
  // start at the left edge; if none is positive, at the right.
  const zero = least < 0 && most > 0 ? -least / size : least >= 0 ? 0 : 1
  const end = Math.min(1, Math.max(0, (value - least) / size))
  const color = value < 0 && rule.negativeColor && !rule.negativeSameAsPositive ? rule.negativeColor : (rule.colors[0] ?? '#638ec6')
  return { hidesText, paint: (context, box) => paintBar(context, box, { from: zero, to: end, color, hasGradient: rule.gradient ?? true }) }
}

function colorBetween(value: number, bounds: readonly number[], colors: readonly string[]): string {
  // Expects rising bounds. Values up to the first bound take the first colour, and those above all
  // bounds, where the index is -1, take the last.
  const above = bounds.findIndex(bound => value <= bound)
  if (above <= 0) return colors[above === 0 ? 0 : colors.length - 1] ?? '#ffffff'
  const [from, to] = [bounds[above - 1]!, bounds[above]!]
  // With bounds 0, 50 and 100, the value 75 lies halfway from the second to the third, so each
  // channel goes half the way between their colours.
  const share = to === from ? 1 : (value - from) / (to - from)
  const [one, other] = [hexRgb(colors[above - 1]?.slice(1)) ?? [255, 255, 255], hexRgb(colors[above]?.slice(1)) ?? [255, 255, 255]]
  return `#${rgbHex([0, 1, 2].map(channel => one[channel]! + (other[channel]! - one[channel]!) * share) as [number, number, number])}`
}
