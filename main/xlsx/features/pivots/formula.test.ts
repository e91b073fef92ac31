/*
 * Runs the formula parser, its formatter and the group labels over tables of cases that pair an
 * input with the text expected of it. Formulas go from text to tree and back to text, and faults
 * are compared by their whole message. Group labels are asked for directly, with numbers taken as
 * serial days where the grouping is by date.
 */
import { expect, test } from 'vitest'
import { formatPivotFormula, groupLabel, parsePivotFormula } from '.'
import type { PivotGrouping } from '../../contract'

const FIELDS = ['Sales', 'Cost', "It's", 'Unit Price']

test('a formula is told in one form, and reads back from it', () => {
  for (const [formula, written] of [
    ['=Sales - Cost*2', "('Sales'-('Cost'*2))"],
    ['  = sales-cost-1', "(('Sales'-'Cost')-1)"],
    ["-'SALES ' / +cost", "((-'Sales')/'Cost')"],
    ["'It''s'*(.5+1e3)", "('It''s'*(0.5+1000))"],
    ['--cost', "(-(-'Cost'))"],
  ] as const) {
    const parsed = parsePivotFormula(formula, FIELDS)
    expect(formatPivotFormula(parsed)).toBe(written)
    // The written form is parsed in its turn and must give an equal tree, so no parenthesis or
    // doubled quote may change the meaning.
    expect(parsePivotFormula(written, FIELDS)).toEqual(parsed)
  }
})

test('a formula that cannot be read says where', () => {
  // In the last case "1" is a number by itself because no digit follows the point. The fault thus
  // starts at the point and quotes eight characters from there.
  for (const [formula, message] of [
    ['', 'The formula ended unexpectedly.'],
    ['=', 'The formula ended unexpectedly.'],
    ['(Sales+Cost', 'The formula ended unexpectedly.'],
    ['(Sales nothing)', 'Unclosed parenthesis in the formula.'],
    ['Sales)', 'The formula cannot be parsed further at ")".'],
    ['2Sales', 'The formula cannot be parsed further at "Sales".'],
    ['*Sales', 'Unexpected "*" in the formula.'],
    ['Unit Price*2', 'The formula references a nonexistent field "Unit".'],
    ["''*2", 'The formula references an empty field name.'],
    ["'Sales", 'Unclosed quote in the formula.'],
    ['1e999', 'Cannot parse a number in the formula: "1e999"'],
    ['2*1.+Sales*4', 'Cannot parse a number in the formula: ".+Sales*"'],
  ] as const) {
    expect(() => parsePivotFormula(formula, FIELDS), formula).toThrow(expect.objectContaining({ message }))
  }
})

test('values are grouped by date or by range, and keep their text where they cannot be', () => {
  const by = (dateUnit: 'year' | 'quarter' | 'month' | 'yearMonth'): PivotGrouping => ({ kind: 'date', dateUnit })
  const steps = (rangeStep: number, rangeStart?: number): PivotGrouping => ({ kind: 'range', rangeStep, rangeStart })
  // 44,197 is 1 January 2021. With step 10 from 5, the value -5 gives 5 + 10 * floor(-10 / 10) =
  // -5, hence "-5-5".
  for (const [grouping, value, label] of [
    [by('year'), 44_197.5, '2021'],
    [by('quarter'), 44_197, 'Q1'],
    [by('month'), 44_197, 'Jan'],
    [by('yearMonth'), 44_197, '2021-01'],
    [by('year'), 1, '1899'],
    [by('year'), -1, '-1'],
    [by('year'), 2_958_466, '2958466'],
    [by('month'), ' 2021/3', 'Mar'],
    [by('month'), '2021-13-05', '2021-13-05'],
    [by('quarter'), '9 December 2016', 'Q4'],
    [by('year'), 'Mar 9, 2016', '2016'],
    // Texts with a number are no dates, nor is a day that may be a month.
    [by('year'), 'Case 2005', 'Case 2005'],
    [by('month'), '03/04/2021', '03/04/2021'],
    [steps(10), 25, '20-30'],
    [steps(10), ' 20 ', '20-30'],
    [steps(10, 5), -5, '-5-5'],
    [steps(0.1), 0.35, '0.3-0.4'],
    [steps(10), 'a', 'a'],
    [steps(10), null, ''],
    [by('year'), '', ''],
  ] as const) {
    expect(groupLabel(grouping, value)).toBe(label)
  }
})
