// What a validation allows in a cell.

import type { CellScalar, DataValidationRecord } from '../../../../main/xlsx/contract'
import { formatValue } from '../../../../main/xlsx/number-format'
import type { SheetsEditor } from '../../editor/sheets-editor'
import { readRanges } from '../../formula/cell-ranges'
import { movedFormula } from '../../formula/references'
import type { Place } from '../../model/steps'
import { contains } from '../../model/selection'
import { nameNow } from '../../formula/defined-names'
import { compares, constantOf } from '../../model/features/rules/conditions'
import { firstCell } from '../rule-ranges'

const MOST_VALUES = 10_000

export function validationAt({ book, sheet }: SheetsEditor, place: Place): DataValidationRecord | undefined {
  return book.feature(sheet, 'validation').find(({ ranges }) => ranges.some(range => contains(range, place)))
}

/** The texts of a list, in its order. Undefined for any other rule, and when its cells are not known yet. */
export function allowedValues(editor: SheetsEditor, rule: DataValidationRecord, place: Place): string[] | undefined {
  const [formula = ''] = rule.formulas
  if (rule.ruleType !== 'list' || formula === '') return undefined
  const constant = constantOf(formula)
  if (typeof constant === 'string') return constant.split(',').map(text => text.trim())
  const { book, sheet, format } = editor
  const named = nameNow(book, formula, sheet.id)
  const cells = readRanges(book, sheet.id, named?.formula ?? formulaAt(rule, formula, place))
  if (!cells) return undefined
  const texts: string[] = []
  for (const { sheetId, area } of cells) {
    const home = book.sheet(sheetId)
    const used = book.usedArea(home)
    for (let row = area.startRow; row <= Math.min(area.endRow, used.endRow); row++) {
      for (let column = area.startColumn; column <= area.endColumn && texts.length < MOST_VALUES; column++) {
        const { value, style, isMissing } = book.cell(home, { row, column })
        if (isMissing) return undefined
        if (value !== null && value !== '') texts.push(formatValue(value, style.numberFormat, format).trim())
      }
    }
  }
  return texts
}

/** Undefined when only the calculation can tell. */
export function isAllowed(editor: SheetsEditor, rule: DataValidationRecord, place: Place, value: CellScalar): boolean | undefined {
  const { ruleType, operator, formulas, allowBlank } = rule
  if (value === null || value === '') return allowBlank || undefined
  if (ruleType === 'list') {
    const text = formatValue(value, undefined, editor.format).trim().toLowerCase()
    return allowedValues(editor, rule, place)?.some(allowed => allowed.toLowerCase() === text)
  }
  if (ruleType === 'custom') return undefined
  if (ruleType === 'none') return true
  const operands = formulas.map(formula => operandOf(editor, formulaAt(rule, formula, place)))
  if (operands.includes(undefined)) return undefined
  const measured = ruleType === 'textLength' ? String(value).length : value
  if (typeof measured !== 'number' || (ruleType === 'whole' && !Number.isInteger(measured))) return false
  return compares(operator ?? 'between', measured, operands as CellScalar[])
}

/** As the cell itself would have it: a rule counts from the first of its cells. */
export function formulaAt({ ranges }: DataValidationRecord, formula: string, place: Place): string {
  return movedFormula(formula, firstCell(ranges), place)
}

function operandOf({ book, sheet }: SheetsEditor, formula: string): CellScalar | undefined {
  const constant = constantOf(formula)
  if (constant !== undefined) return constant
  const [cell, ...more] = readRanges(book, sheet.id, formula) ?? []
  if (!cell || more.length > 0) return undefined
  const found = book.cell(book.sheet(cell.sheetId), { row: cell.area.startRow, column: cell.area.startColumn })
  return found.isMissing ? undefined : found.value
}
