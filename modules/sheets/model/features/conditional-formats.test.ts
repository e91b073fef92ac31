/*
 * Checks that a save recognises the rules of the file although their priorities have changed, and
 * tells only the remaining ones in full.
 */
import { expect, test } from 'vitest'
import type { WorkbookSaveRequest } from '../../../../main/xlsx/contract'
import type { FormatRule } from './rules/format-rule'
import { CONDITIONAL_FORMATS } from './conditional-formats'

const ranges = [{ startRow: 1, startColumn: 1, endRow: 1, endColumn: 1 }]
const rule = (priority: number, formula: string): FormatRule => ({
  ranges,
  ruleType: 'cellIs',
  operator: 'greaterThan',
  formulas: [formula],
  priority,
  percent: false,
  bottom: false,
  cfvos: [],
  colors: [],
  iconReverse: false,
  showValue: true,
})

test('rules that are still as in the file are named by their priority there, others are told in full', () => {
  const was = [rule(4, '$G$2'), rule(7, '$G$2'), rule(9, '"m"')]
  // In order of priority, the first two '$G$2' rules take the stored priorities 4 and 7. The
  // third, with 3, finds none left and is told in full, which is where its `stopIfTrue` shows.
  // '"n"' matches nothing in the file.
  const changed = [rule(1, '$G$2'), { ...rule(3, '$G$2'), stopIfTrue: true }, rule(2, '$G$2'), rule(5, '"n"')]
  const cfStates: WorkbookSaveRequest['cfStates'] = []
  CONDITIONAL_FORMATS.save(changed, was, '1', { cfStates } as unknown as WorkbookSaveRequest)
  const full = (value: string) => ({ type: 'highlightCell', style: {}, subType: 'number', operator: 'greaterThan', value: [value] })
  expect(cfStates).toEqual([
    {
      sheetId: '1',
      rules: [
        { ranges, stopIfTrue: false, rule: { type: 'stored', priority: 4 } },
        { ranges, stopIfTrue: false, rule: { type: 'stored', priority: 7 } },
        { ranges, stopIfTrue: true, rule: full('=$G$2') },
        { ranges, stopIfTrue: false, rule: full('="n"') },
      ],
    },
  ])
})
