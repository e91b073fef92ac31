/*
 * Checks how areas are cut out of validation rules and how the formulas follow, with each result
 * told as one line of areas and formula.
 */
import { expect, test } from 'vitest'
import type { DataValidationRecord } from '../../../../main/xlsx/contract'
import { areasText } from '../../formula/cell-ranges'
import { withRule, withoutRule } from './change-rules'

const cells = (startRow: number, startColumn: number, endRow: number, endColumn: number) => ({ startRow, startColumn, endRow, endColumn })
const rule = (formula: string, ...ranges: ReturnType<typeof cells>[]): DataValidationRecord => ({
  ranges,
  ruleType: 'custom',
  formulas: [formula],
  allowBlank: true,
  suppressDropdown: false,
  showInputMessage: true,
  showErrorMessage: true,
})
const told = (rules: readonly DataValidationRecord[]): string[] =>
  rules.map(({ ranges, formulas }) => `${areasText(ranges)}: ${formulas[0]}`)

test('a rule takes its cells from all others, whose formulas still mean the same cells', () => {
  const block = rule('B2>0', cells(1, 1, 4, 4))
  // Rows and columns count from 0, so the block is B2:E5. Taking B2:E2 makes B3 the first cell
  // left, and B2>0 becomes B3>0; a hole at C3:D4 leaves B2 first, and the formula stays.
  for (const [taken, left] of [
    [cells(2, 2, 3, 3), ['B2:E2, B3:B4, E3:E4, B5:E5: B2>0']],
    [cells(1, 1, 1, 4), ['B3:E5: B3>0']],
    [cells(0, 0, 9, 1), ['C2:E5: C2>0']],
    [cells(0, 0, 9, 9), []],
    [cells(7, 7, 7, 7), ['B2:E5: B2>0']],
  ] as const) {
    expect(told(withoutRule([block], [taken]))).toEqual(left)
  }
  const next = rule('C3=1', cells(2, 2, 4, 4))
  expect(told(withRule([block], undefined, next))).toEqual(['B2:E2, B3:B5: B2>0', 'C3:E5: C3=1'])
  // With the block given as the old rule it goes entirely, even from cells the new one does not
  // cover.
  expect(told(withRule([block], block, next))).toEqual(['C3:E5: C3=1'])
})
