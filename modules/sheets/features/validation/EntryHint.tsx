// What a rule says about the selected cell before anything is typed.

import { useStore } from '../../../editor'
import { cellArea } from '../../model/selection'
import type { Desk } from '../../desk/desk'
import { validationAt } from './allowed'

export function EntryHint({ desk }: { desk: Desk }) {
  const { editor, place } = desk
  // The workbook and arrivals are picked though not used by name: the rule and the merges are read
  // from the editor below, and a change of either has to render the hint again.
  const { active, isDrawing } = useStore(editor, ({ selection, drawing, workbook, arrivals }) => ({
    active: selection.active,
    isDrawing: drawing !== undefined,
    workbook,
    arrivals,
  }))
  const rule = isDrawing ? undefined : validationAt(editor, active)
  // A rule may hold texts and still have its hint switched off.
  if (!place || !rule?.showInputMessage || !(rule.prompt || rule.promptTitle)) return null
  const { x, y, height } = place.grid.layout.boxOf(cellArea(active, editor.book.feature(editor.sheet, 'merges')))
  return (
    <div className="cell-tip" role="status" style={{ left: x, insetBlockStart: y + height + 4 }}>
      <p>
        {rule.promptTitle && <b>{rule.promptTitle}</b>}
        {rule.prompt}
      </p>
    </div>
  )
}
