// What a validation allows in a cell.

import type { CellScalar, DataValidationRecord } from '../../../../main/xlsx/contract'
import { formatValue } from '../../../../main/xlsx/number-format'
import { readRows } from '../../book/read-cells'
import type { SheetsEditor } from '../../editor/sheets-editor'
import { readRanges } from '../../formula/cell-ranges'
import { movedFormula } from '../../formula/references'
import type { Place } from '../../model/steps'
import type { Workbook } from '../../model/workbook'
import { contains } from '../../model/selection'
import { findCells } from '../../formula/found-cells'
import { compares, constantOf } from '../../model/features/rules/conditions'
import { firstCell } from '../../editing/rule-ranges'

const MOST_VALUES = 10_000

/** The editor, or the same for another sheet than the one that is shown. */
type OnSheet = Pick<SheetsEditor, 'book' | 'sheet' | 'format' | 'calculation'>

export function validationAt({ book, sheet }: OnSheet, place: Place): DataValidationRecord | undefined {
  return book.feature(sheet, 'validation').find(({ ranges }) => ranges.some(range => contains(range, place)))
}

/** A value of a list, and how it is shown there. */
export interface Choice {
  text: string
  value: CellScalar
  numberFormat?: string
}

interface List {
  choices: Promise<readonly Choice[]>
  /** Once they have been read. */
  known?: readonly Choice[]
}

/** What lists in cells say, by their formulas. An entry is held against them at once, so they are read when somebody comes to its cell. */
const lists = new WeakMap<Workbook, Map<string, List>>()

/** The texts of a list, in its order; none for any other rule. */
export async function allowedValues(editor: OnSheet, rule: DataValidationRecord, place: Place): Promise<readonly string[]> {
  return (await choicesOf(editor, rule, place)).map(({ text }) => text)
}

export async function choicesOf(editor: OnSheet, rule: DataValidationRecord, place: Place): Promise<readonly Choice[]> {
  if (rule.ruleType !== 'list') return []
  return writtenList(rule) ?? listInCells(editor, formulaAt(rule, rule.formulas[0] ?? '', place), place).choices
}

/** Undefined when only the calculation can tell. */
export function isAllowed(editor: OnSheet, rule: DataValidationRecord, place: Place, value: CellScalar): boolean | undefined {
  const { ruleType, operator, formulas, allowBlank } = rule
  if (value === null || value === '') return allowBlank || undefined
  if (ruleType === 'list') {
    const choices = writtenList(rule) ?? listInCells(editor, formulaAt(rule, formulas[0] ?? '', place), place).known
    return choices && isAmong(editor, choices, value)
  }
  if (ruleType === 'custom') return undefined
  if (ruleType === 'none') return true
  const operands = formulas.map(formula => operandOf(editor, formulaAt(rule, formula, place)))
  if (operands.includes(undefined)) return undefined
  const measured = ruleType === 'textLength' ? String(value).length : value
  if (typeof measured !== 'number' || (ruleType === 'whole' && !Number.isInteger(measured))) return false
  return compares(operator ?? 'between', measured, operands as CellScalar[])
}

/** For whoever was not told at once. */
export async function isAllowedLater(editor: SheetsEditor, rule: DataValidationRecord, place: Place, value: CellScalar): Promise<boolean> {
  if (rule.ruleType === 'list') return isAmong(editor, await choicesOf(editor, rule, place), value)
  const formulas = rule.formulas.map(formula => formulaAt(rule, formula, place))
  const answers = await Promise.all(
    formulas.map(formula => editor.calculation.ask({ sheetId: editor.snapshot.sheetId, row: place.row, formula })),
  )
  if (rule.ruleType === 'custom') return answers[0] !== false && answers[0] !== 0
  return isAllowed(editor, { ...rule, formulas: answers.map(String) }, place, value) ?? true
}

function writtenList({ formulas: [formula = ''] }: DataValidationRecord): Choice[] | undefined {
  const constant = formula === '' ? '' : constantOf(formula)
  if (typeof constant !== 'string') return undefined
  return constant.split(',').map(part => {
    const text = part.trim()
    const [, share] = /^(\d+(?:\.\d+)?)%$/.exec(text) ?? []
    return share === undefined ? { text, value: text } : { text, value: Number(share) / 100, numberFormat: '0%' }
  })
}

/** A list without anything keeps nobody from writing: one that depends on another cell is so until that is filled. */
export function isAmong({ format }: Pick<OnSheet, 'format'>, choices: readonly Choice[], value: CellScalar): boolean {
  if (choices.length === 0) return true
  const text = formatValue(value, undefined, format).trim().toLowerCase()
  // A date and a percentage are shown otherwise than they are kept.
  return choices.some(one => one.value === value || one.text.toLowerCase() === text)
}

function listInCells(editor: OnSheet, formula: string, { row }: Place): List {
  const { workbook } = editor.book
  const ofWorkbook = lists.get(workbook) ?? new Map<string, List>()
  lists.set(workbook, ofWorkbook)
  const key = `${editor.sheet.id} ${editor.format.locale} ${formula}`
  const known = ofWorkbook.get(key)
  if (known) return known
  const list: List = { choices: readChoices(editor, formula, row) }
  ofWorkbook.set(key, list)
  list.choices.then(
    choices => (list.known = choices),
    // Who asks again reads them again.
    () => ofWorkbook.delete(key),
  )
  return list
}

async function readChoices(editor: OnSheet, formula: string, row: number): Promise<Choice[]> {
  const { book, sheet, format } = editor
  const choices: Choice[] = []
  for (const { sheetId, area } of (await findCells(editor, sheet.id, formula, row)) ?? []) {
    for await (const { cells } of readRows(editor, book.sheet(sheetId), area)) {
      for (const { cell } of cells) {
        const { value, style } = cell
        if (value === null || value === '') continue
        choices.push({ text: formatValue(value, style.numberFormat, format).trim(), value, numberFormat: style.numberFormat })
      }
      if (choices.length >= MOST_VALUES) return choices
    }
  }
  return choices
}

/** As the cell itself would have it: a rule counts from the first of its cells. */
export function formulaAt({ ranges }: DataValidationRecord, formula: string, place: Place): string {
  return movedFormula(formula, firstCell(ranges), place)
}

function operandOf({ book, sheet, calculation }: OnSheet, formula: string): CellScalar | undefined {
  const constant = constantOf(formula)
  if (constant !== undefined) return constant
  const [cell, ...more] = readRanges(book, sheet.id, formula) ?? []
  if (!cell || more.length > 0 || !calculation.isRight(cell)) return undefined
  const found = book.cell(book.sheet(cell.sheetId), { row: cell.area.startRow, column: cell.area.startColumn })
  return found.isMissing ? undefined : found.value
}
