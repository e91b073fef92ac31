// The line below the cells: tabs, figures of the selection, whether the work is saved, and the zoom.

import { useEffect, useState } from 'react'
import { formatValue } from '../../../main/xlsx/number-format'
import { useStrings } from '../../../page/strings'
import { Button } from '../../../page/ui'
import { SaveState, StatusRoom, ZoomControl, useStore } from '../../editor'
import { formatOfSum, isDateFormat } from '../book/styles'
import { formatWithCents } from '../editing/formats'
import { figuresOf, type Figures } from '../editing/figures'
import { countHidden, filtersOf } from '../book/filters-now'
import { SHEETS_STRINGS } from '../strings'
import type { SheetsCommands } from './commands'
import type { Desk } from '../desk/desk'
import { SheetTabs } from './SheetTabs'

/**
 * Short work leaves no trace in this line: calculating and copying are told only after they have
 * lasted half a second, and then stand where the saved state is otherwise shown. Calculating comes
 * first and brings the button that stops it. The rows left by a filter are counted while drawing,
 * whereas the figures of the selection come from an effect that drops a result once the selection
 * or the workbook has moved on.
 */
const LONG_MS = 500

export function SheetsStatus({ desk, commands }: { desk: Desk; commands: SheetsCommands }) {
  const t = useStrings(SHEETS_STRINGS)
  const { editor, session, clipboard } = desk
  const { zoom, isCalculating } = useStore(editor, snapshot => ({ zoom: snapshot.zoom, isCalculating: snapshot.isCalculating }))
  const isSlow = useLasting(isCalculating, LONG_MS)
  // Copying is a flag made from a value that may be undefined, so a change from one copy to the
  // next does not start the wait again.
  const isCopying = useLasting(
    useStore(clipboard, ({ copying }) => copying !== undefined),
    LONG_MS,
  )
  return (
    <>
      <SheetTabs desk={desk} commands={commands} />
      <StatusRoom />
      <FilteredRows desk={desk} />
      <SelectionFigures desk={desk} />
      {isSlow ? (
        <span role="status">
          {t(isCopying ? 'copying' : 'calculating')}{' '}
          <Button size="small" look="quiet" onClick={() => editor.calculation.stop()}>
            {t('stop')}
          </Button>
        </span>
      ) : isCopying ? (
        <span role="status">{t('copying')}</span>
      ) : (
        <SaveState work={session.work} />
      )}
      <ZoomControl zoom={zoom} smaller={commands['zoom-out']} larger={commands['zoom-in']} fits={[commands['zoom-100']]} />
    </>
  )
}

function FilteredRows({ desk: { editor } }: { desk: Desk }) {
  const t = useStrings(SHEETS_STRINGS)
  // Rows that the file hides are known once it has been read.
  const { sheetId } = useStore(editor, ({ workbook, sheetId: id, arrivals }) => ({ workbook, sheetId: id, arrivals }))
  // editor.book is read directly, outside the store. The subscription above includes workbook and
  // arrivals only so that a change in either draws this again with new counts.
  const here = { book: editor.book, sheet: editor.book.sheet(sheetId) }
  const filters = filtersOf(here.book, here.sheet).map(filter => ({ ...filter, hidden: countHidden(here, filter) }))
  // The first filter that hides rows or has conditions is the one told of. A filter that is merely
  // switched on gives no text.
  const found = filters.find(({ conditions, hidden }) => hidden > 0 || conditions?.columns.length)
  if (!found) return null
  // No one is added, which leaves out the heading row: rows 0 to 10 are eleven, ten of them data.
  // With 4 hidden the line tells of 6 out of 10.
  const count = found.range.endRow - found.range.startRow
  const shown = (value: number): string => formatValue(value, '#,##0', editor.format)
  return <span role="status">{t('rowsShown', { shown: shown(count - found.hidden), count: shown(count) })}</span>
}

function SelectionFigures({ desk: { editor } }: { desk: Desk }) {
  const t = useStrings(SHEETS_STRINGS)
  const [figures, setFigures] = useState<Figures>()
  const { selection, workbook, sheetId } = useStore(editor, snapshot => ({
    selection: snapshot.selection,
    workbook: snapshot.workbook,
    sheetId: snapshot.sheetId,
  }))
  useEffect(() => {
    let isOutdated = false
    // figuresOf can ask through the function whether its result is still wanted. The second test
    // is for a change that comes after it last asked. The former figures stay in view until new
    // ones arrive.
    void figuresOf(editor, () => !isOutdated).then(found => isOutdated || setFigures(found))
    return () => {
      // Runs before the effect starts for another selection, and when the line goes away.
      isOutdated = true
    }
  }, [editor, selection, workbook, sheetId])
  if (!figures) return null
  const { average, count, sum, numberFormat } = figures
  // An undefined code falls back to numberFormat, and if that is undefined too, formatValue gets
  // no code. trim takes off the spaces with which some formats pad a number.
  const shown = (value: number, code = numberFormat): string =>
    formatValue(value, code && formatWithCents(value, code), editor.format).trim()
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
      {/* Days make no sum. */}
      {sum !== undefined && !isDateFormat(numberFormat) && (
        <span>
          {t('total')} <b>{shown(sum, numberFormat && formatOfSum(numberFormat))}</b>
        </span>
      )}
    </span>
  )
}

/**
 * True once isOn has held for afterMs without a break. With 500, work of 300 ms never shows, and
 * work of 2000 ms shows for its last 1500.
 */
function useLasting(isOn: boolean, afterMs: number): boolean {
  const [isLasting, setLasting] = useState(false)
  useEffect(() => {
    if (!isOn) return undefined
    const timer = setTimeout(() => setLasting(true), afterMs)
    return () => {
      clearTimeout(timer)
      // The cleanup runs as soon as isOn turns false, so the result falls at once and only its
      // rise is delayed.
      setLasting(false)
    }
  }, [isOn, afterMs])
  return isLasting
}
