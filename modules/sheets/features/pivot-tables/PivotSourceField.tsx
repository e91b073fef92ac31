// Which cells a pivot table counts, and the button that counts them again.

import { RefreshCw } from 'lucide-react'
import { useState } from 'react'
import { useStrings } from '../../../../page/strings'
import { Button, PanelGroup, showMessage } from '../../../../page/ui'
import { readRanges } from '../../formula/cell-ranges'
import { SHEETS_STRINGS } from '../../strings'
import type { Desk } from '../../desk/desk'
import { cellsOfName } from '../../formula/defined-names'
import { RangeField } from '../RangeField'
import { withFieldsOf, type PivotDesign } from '../../model/features/pivots/design'
import { pivotFailed, type OpenPivot } from './open-pivot'
import { readSource, sourceNow, sourceOf } from './source'
import { sourceArea } from '../../model/features/pivot-tables'

interface PivotSourceFieldProps {
  desk: Desk
  open: OpenPivot
  /**
   * `more` brings the other parts of the open pivot that change together with the design, such as
   * its table or source. `refresh` waits for the promise, so the button stays disabled until the
   * change is through.
   */
  onChange: (design: PivotDesign, more: Partial<OpenPivot>) => Promise<void>
}

export function PivotSourceField({ desk, open, onChange }: PivotSourceFieldProps) {
  const t = useStrings(SHEETS_STRINGS)
  const { editor } = desk
  const { design, source, table } = open
  const [isCalculating, setCalculating] = useState(false)
  const refresh = async (): Promise<void> => {
    setCalculating(true)
    try {
      // The source is resolved again first, because its cells may have moved or grown since the
      // panel read them.
      const now = sourceNow(editor.book, source)
      const fresh = await readSource(editor, now.sheetId, sourceArea(now), t('column'))
      const placed = withFieldsOf(design, fresh.fieldNames)
      // When the names agree, `placed` goes on as the same object, and `source` is sent only if
      // its reference differs. `PivotChanges` compares both by identity to decide whether only
      // values are new, so needless copies would make it lay the table out afresh.
      const isSame = fresh.fieldNames.every((name, at) => name === placed.fieldNames[at])
      await onChange(isSame ? placed : { ...placed, fieldNames: fresh.fieldNames }, {
        table: fresh,
        ...(now.reference !== source.reference && { source: now }),
      })
    } catch (error) {
      pivotFailed(desk, error)
    } finally {
      setCalculating(false)
    }
  }
  // The answer only says whether the text was accepted. Reading goes on after it, and what fails
  // then is told in a message.
  const setSource = (text: string): boolean => {
    const { book, snapshot } = editor
    const cells = cellsOfName(book, text, snapshot.sheetId)
    // The first row holds the field names, so at least one row must follow: A1:D4 passes, A1:D1 is
    // refused.
    if (!cells || cells.area.endRow <= cells.area.startRow) return false
    // Text that reads as plain ranges gets no name. Otherwise the trimmed text is kept as the name
    // of the source.
    const next = sourceOf(book, cells, readRanges(book, snapshot.sheetId, text) ? undefined : text.trim())
    readSource(editor, cells.sheetId, cells.area, t('column')).then(
      fresh => {
        const placed = withFieldsOf(design, fresh.fieldNames)
        // A shorter list means that the new cells lack a field that is in use. With two values of
        // which one finds no column, 1 is not 2, and the old source stays. `refresh` makes no such
        // check.
        const isWhole = (['rows', 'columns', 'pages', 'values'] as const).every(place => placed[place].length === design[place].length)
        if (isWhole) void onChange({ ...placed, fieldNames: fresh.fieldNames }, { source: next, table: fresh })
        else showMessage(t('pivotFieldGone'))
      },
      (error: unknown) => pivotFailed(desk, error),
    )
    return true
  }
  return (
    <PanelGroup title={t('pivotSource')}>
      <RangeField desk={desk} label={t('cells')} namesSheet value={source.name ?? source.reference} onApply={setSource} />
      <div className="pivot-refresh">
        <span className="panel-note">{t('rowCount', { rows: table.rows.length.toLocaleString(document.documentElement.lang) })}</span>
        <Button size="small" disabled={isCalculating} onClick={() => void refresh()}>
          <RefreshCw aria-hidden />
          {t('refresh')}
        </Button>
      </div>
    </PanelGroup>
  )
}
