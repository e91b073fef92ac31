// The pivot table in which the selected cell lies: its source, its fields, and where they are.

import { useEffect, useState } from 'react'
import { errorText } from '../../../../common'
import { useStrings } from '../../../../page/strings'
import { PanelGroup, Spinner, showMessage } from '../../../../page/ui'
import { useStore } from '../../../shared'
import { SHEETS_STRINGS } from '../../strings'
import type { Desk } from '../../view/desk'
import { designFault, type PivotDesign } from './design'
import { openPivot, showPivot, type OpenPivot } from './open-pivot'
import { pivotAt } from './place-pivot'
import { PivotFieldList } from './PivotFieldList'
import { PivotLayout } from './PivotLayout'
import { PivotSourceField } from './PivotSourceField'
import type { SheetPivot } from './state'
import './pivot-panel.css'

export function PivotPanel({ desk, pivot }: { desk: Desk; pivot: SheetPivot }) {
  const t = useStrings(SHEETS_STRINGS)
  const [open, setOpen] = useState<OpenPivot | 'fixed'>()

  useEffect(() => {
    let isGone = false
    openPivot(desk, pivot).then(
      found => isGone || setOpen(found ?? 'fixed'),
      error => {
        if (isGone) return
        setOpen('fixed')
        showMessage(errorText(error))
      },
    )
    return () => {
      isGone = true
    }
    // Its own changes are known already.
    // oxlint-disable-next-line exhaustive-deps
  }, [desk, pivot.made])

  if (open === undefined) return <Spinner />
  if (open === 'fixed') {
    return (
      <PanelGroup title={t('pivotTable')}>
        <p className="panel-note">{t('pivotFixed')}</p>
      </PanelGroup>
    )
  }
  const { design, source, table } = open
  const apply = async (next: PivotDesign, more: Partial<OpenPivot> = {}): Promise<void> => {
    const fault = designFault(next)
    if (fault) return showMessage(t(fault))
    const changed = { ...open, ...more, design: next }
    const isOnlyFilled = open.isOurs && next === design && changed.source === source
    await showPivot(desk, pivot, { was: design, ...changed, isOnlyFilled })
  }
  const change = (next: PivotDesign): void => void apply(next)
  return (
    <>
      <PivotSourceField desk={desk} open={open} onChange={apply} />
      <PivotFieldList design={design} table={table} onChange={change} />
      <PivotLayout design={design} table={table} onChange={change} />
    </>
  )
}

export function usePivotHere(desk: Desk): SheetPivot | undefined {
  return useStore(desk.editor, ({ drawing, selection }) => (drawing === undefined ? pivotAt(desk.editor, selection.active) : undefined))
}
