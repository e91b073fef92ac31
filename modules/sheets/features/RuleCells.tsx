// The cells of a conditional format or of an entry's rule.

import { useStrings } from '../../../page/strings'
import { areasText, readAreas } from '../formula/cell-ranges'
import { SHEETS_STRINGS } from '../strings'
import type { Desk } from '../desk/desk'
import { RangeField } from './RangeField'
import { withRanges, type Rule } from '../editing/rule-ranges'

export function RuleCells<Kind extends Rule>({ desk, rule, onChange }: { desk: Desk; rule: Kind; onChange: (rule: Kind) => void }) {
  const t = useStrings(SHEETS_STRINGS)
  const { book, snapshot } = desk.editor
  const apply = (text: string): boolean => {
    // The text is read against the shown sheet, so ranges written without a sheet's name belong to
    // that one.
    const ranges = readAreas(book, snapshot.sheetId, text)
    if (ranges) onChange(withRanges(rule, ranges))
    // False makes the field tell its user that these are no cells. The rule then stays as it was,
    // since `onChange` ran only for ranges that could be read.
    return ranges !== undefined
  }
  return <RangeField desk={desk} label={t('cells')} value={areasText(rule.ranges)} onApply={apply} />
}
