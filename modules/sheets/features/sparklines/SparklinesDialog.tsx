// Asks for the values, the place and the look of new sparklines.

import { useState } from 'react'
import { SPARKLINE_TYPES } from '../../../../main/xlsx/contract'
import { useStrings } from '../../../../page/strings'
import { ColourField, FieldGroup, FormDialog, Segments, TextField } from '../../../../page/ui'
import { areasText, readRanges } from '../../formula/cell-ranges'
import { lastRange } from '../../model/selection'
import { SHEETS_STRINGS } from '../../strings'
import type { Desk } from '../../desk/desk'
import { usePalette } from '../theme/theme-palette'
import { addSparklines, hasSparkline, sparklineCells } from './add-sparklines'

const USUAL_COLOR = '#376092'

export function SparklinesDialog({ desk, onClose }: { desk: Desk; onClose: () => void }) {
  const t = useStrings(SHEETS_STRINGS)
  const { editor } = desk
  // Read from the snapshot without subscribing. The fields below take their first values from it
  // and then belong to the user.
  const { sheetId, selection } = editor.snapshot
  const selected = lastRange(selection)
  const [values, setValues] = useState(() => areasText([selected]))
  // Suggests the column right after the selection, over the same rows: for B2:D5 that is E2:E5.
  const [place, setPlace] = useState(() => {
    const column = selected.endColumn + 1
    return areasText([{ ...selected, startColumn: column, endColumn: column }])
  })
  const [type, setType] = useState<(typeof SPARKLINE_TYPES)[number]>('line')
  const [color, setColor] = useState(USUAL_COLOR)
  const palette = usePalette(editor)
  // Both texts are read again at each drawing, so the fault below fits what is typed. Text that
  // cannot be read leaves `source` or `target` undefined.
  const [source, ...moreSources] = readRanges(editor.book, sheetId, values) ?? []
  const [target, ...moreTargets] = readRanges(editor.book, sheetId, place) ?? []
  // Needs exactly one range in each field. The sparklines must go on the open sheet, while their
  // values may come from another.
  const isReadable = source && target?.sheetId === sheetId && moreSources.length + moreTargets.length === 0
  const cells = isReadable ? sparklineCells(editor, source, target.area) : undefined
  // The first fault that applies is shown. The order matters, as each check needs the one before:
  // ranges that can be read, then cells that fit them, then cells without a sparkline.
  const fault = !isReadable ? 'notCells' : !cells ? 'sparklinesFit' : hasSparkline(editor, cells) ? 'sparklineTaken' : undefined
  const submit = (): void => {
    // Holds whatever way the form was sent, and tells the compiler that `cells` is there.
    if (!cells || fault) return
    // The cells were already matched with their values while drawing, so what is added is just
    // what was checked.
    addSparklines(editor, { type, color, cells })
    onClose()
  }
  return (
    <FormDialog
      title={t('sparklines')}
      cancelLabel={t('cancel')}
      submitLabel={t('insert')}
      isIncomplete={fault !== undefined}
      onCancel={onClose}
      onSubmit={submit}
    >
      <label>
        {t('values')}
        <TextField dir="ltr" value={values} onChange={event => setValues(event.target.value)} />
      </label>
      <label>
        {t('placeOfSparklines')}
        <TextField dir="ltr" value={place} onChange={event => setPlace(event.target.value)} />
      </label>
      {fault && (
        <p className="panel-note" role="status">
          {t(fault)}
        </p>
      )}
      <Segments
        label={t('chartType')}
        value={type}
        options={SPARKLINE_TYPES.map(value => ({ value, label: t(`sparkline-${value}`) }))}
        onPick={setType}
      />
      <FieldGroup label={t('colour')}>
        <ColourField
          label={t('colour')}
          groups={palette}
          current={color}
          onPick={setColor}
          onPickOther={hex => setColor(`#${hex.toLowerCase()}`)}
        />
      </FieldGroup>
    </FormDialog>
  )
}
