// The line below the cells: tabs, figures of the selection, whether the work is saved, and the zoom.

import { useEffect, useState } from 'react'
import { formatValue } from '../../../main/xlsx/number-format'
import { useStrings } from '../../../page/strings'
import { Button } from '../../../page/ui'
import { SaveState, StatusRoom, ZoomControl, useStore } from '../../shared'
import { areCountedHere, figuresOf, type Figures } from '../editing/figures'
import { filtersOf } from '../features/filters/filters-now'
import { SHEETS_STRINGS } from '../strings'
import type { SheetsCommands } from './commands'
import type { Desk } from './desk'
import { SheetTabs } from './SheetTabs'

const LONG_MS = 500

export function SheetsStatus({ desk, commands }: { desk: Desk; commands: SheetsCommands }) {
  const t = useStrings(SHEETS_STRINGS)
  const { editor, session } = desk
  const { zoom, isCalculating } = useStore(editor, snapshot => ({ zoom: snapshot.zoom, isCalculating: snapshot.isCalculating }))
  const isSlow = useLasting(isCalculating, LONG_MS)
  return (
    <>
      <SheetTabs desk={desk} commands={commands} />
      <StatusRoom />
      <FilteredRows desk={desk} />
      <SelectionFigures desk={desk} />
      {isSlow ? (
        <span role="status">
          {t('calculating')}{' '}
          <Button size="small" look="quiet" onClick={() => editor.calculation.stop()}>
            {t('stop')}
          </Button>
        </span>
      ) : (
        <SaveState work={session.work} />
      )}
      <ZoomControl zoom={zoom} smaller={commands['zoom-out']} larger={commands['zoom-in']} fits={[commands['zoom-100']]} />
    </>
  )
}

function FilteredRows({ desk: { editor } }: { desk: Desk }) {
  const t = useStrings(SHEETS_STRINGS)
  const { sheetId } = useStore(editor, ({ workbook, sheetId: id }) => ({ workbook, sheetId: id }))
  const filter = filtersOf(editor.book, editor.book.sheet(sheetId)).find(({ conditions }) => conditions?.columns.length)
  if (!filter?.conditions) return null
  const count = filter.range.endRow - filter.range.startRow
  const shown = (value: number): string => formatValue(value, '#,##0', editor.format)
  return <span role="status">{t('rowsShown', { shown: shown(count - filter.conditions.hiddenRows.size), count: shown(count) })}</span>
}

function SelectionFigures({ desk: { editor } }: { desk: Desk }) {
  const t = useStrings(SHEETS_STRINGS)
  const [figures, setFigures] = useState<Figures>()
  const { selection, workbook, arrivals, sheetId } = useStore(editor, snapshot => ({
    selection: snapshot.selection,
    workbook: snapshot.workbook,
    arrivals: areCountedHere(editor) ? snapshot.arrivals : 0,
    sheetId: snapshot.sheetId,
  }))
  useEffect(() => {
    let isOutdated = false
    void figuresOf(editor, () => !isOutdated).then(found => isOutdated || setFigures(found))
    return () => {
      isOutdated = true
    }
  }, [editor, selection, workbook, arrivals, sheetId])
  if (!figures) return null
  const { average, count, sum, numberFormat } = figures
  const shown = (value: number): string => formatValue(value, numberFormat, editor.format).trim()
  return (
    <span className="sheet-figures">
      {average !== undefined && (
        <span>
          {t('average')} <b>{shown(average)}</b>
        </span>
      )}
      <span>
        {t('count')} <b>{formatValue(count, '#,##0', editor.format)}</b>
      </span>
      {sum !== undefined && (
        <span>
          {t('total')} <b>{shown(sum)}</b>
        </span>
      )}
    </span>
  )
}

function useLasting(isOn: boolean, afterMs: number): boolean {
  const [isLasting, setLasting] = useState(false)
  useEffect(() => {
    if (!isOn) return undefined
    const timer = setTimeout(() => setLasting(true), afterMs)
    return () => {
      clearTimeout(timer)
      setLasting(false)
    }
  }, [isOn, afterMs])
  return isLasting
}
