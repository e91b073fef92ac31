// The pivot table in which the selected cell lies: its source, its fields, and where they are.

import { useEffect, useState } from 'react'
import { useStrings } from '../../../../page/strings'
import { PanelGroup, Spinner } from '../../../../page/ui'
import { useStore } from '../../../editor'
import { SHEETS_STRINGS } from '../../strings'
import type { Desk } from '../../desk/desk'
import type { PivotDesign } from '../../model/features/pivots/design'
import { PivotChanges } from './pivot-changes'
import { pivotAt } from './place-pivot'
import { PivotFieldList } from './PivotFieldList'
import { PivotLayout } from './PivotLayout'
import { PivotSourceField } from './PivotSourceField'
import type { SheetPivot } from '../../model/features/pivot-tables'
import './pivot-panel.css'

/**
 * Shows the table that is being edited and passes every change to one PivotChanges, whose snapshot
 * the parts are drawn from.
 */
export function PivotPanel({ desk, pivot }: { desk: Desk; pivot: SheetPivot }) {
  const t = useStrings(SHEETS_STRINGS)
  // Made once, with the path of the first pivot. What changes in the prop later reaches it only
  // through follow.
  const [changes] = useState(() => new PivotChanges(desk, pivot.record.path))
  const open = useStore(changes, snapshot => snapshot.open)
  // void keeps the result of follow away from React, which would take a returned value for the
  // clean-up of the effect.
  useEffect(() => void changes.follow(pivot), [changes, pivot])

  if (open === undefined) return <Spinner />
  // The snapshot has three states: undefined while the table is being opened, "fixed" for one that
  // cannot be changed, and otherwise the design with its source.
  if (open === 'fixed') {
    return (
      <PanelGroup title={t('pivotTable')}>
        <p className="panel-note">{t('pivotFixed')}</p>
      </PanelGroup>
    )
  }
  const { design, table } = open
  const change = (next: PivotDesign): void => void changes.change(next)
  return (
    <>
      <PivotSourceField desk={desk} open={open} onChange={(next, more) => changes.change(next, more)} />
      <PivotFieldList design={design} table={table} onChange={change} />
      <PivotLayout desk={desk} design={design} table={table} onChange={change} />
    </>
  )
}

/**
 * The pivot table at the active cell. While a drawing is selected there is none, even if the
 * active cell lies in a table.
 */
export function usePivotHere(desk: Desk): SheetPivot | undefined {
  return useStore(desk.editor, ({ drawing, selection }) => (drawing === undefined ? pivotAt(desk.editor, selection.active) : undefined))
}
