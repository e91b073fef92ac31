// Asks for the cells, the name and the look of a new table. None of them can be changed once the table is saved.

import { useEffect, useState } from 'react'
import { builtInLook } from '../../../../main/xlsx/package'
import { useStrings } from '../../../../page/strings'
import { Checkbox, FieldGroup, FormDialog, KeepingKeys, Segments, TextField } from '../../../../page/ui'
import { selectedList } from '../../editing/selected-cells'
import { areasText, readAreas } from '../../formula/cell-ranges'
import { SHEETS_STRINGS } from '../../strings'
import type { Desk } from '../../desk/desk'
import { orClose } from '../or-close'
import { themeColorAt } from '../../book/theme'
import { addTable, freeTableName, tableFault } from './add-table'

/**
 * Each family with the number of its styles. The style names are built from both, from
 * `TableStyleLight1` to `TableStyleDark11`.
 */
const FAMILIES = [
  ['Light', 21],
  ['Medium', 28],
  ['Dark', 11],
] as const
const USUAL = 'TableStyleMedium2'

/**
 * Holds the cells as the text that was typed and works out area and fault from it on each render,
 * so the message and the insert button go with what the fields show.
 */
export function TableDialog({ desk, onClose }: { desk: Desk; onClose: () => void }) {
  const t = useStrings(SHEETS_STRINGS)
  const { editor } = desk
  /** Undefined until the list around the selection is found. */
  const [cells, setCells] = useState<string>()
  // Passed as a function, so that the search for a free name runs for the first render only.
  const [name, setName] = useState(() => freeTableName(editor, t('table')))
  const [style, setStyle] = useState(USUAL)
  const [bandedRows, setBanded] = useState(true)
  useEffect(() => {
    void orClose(
      selectedList(editor).then(area => setCells(areasText([area]))),
      onClose,
    )
    // It proposes what was selected when it opened.
    // oxlint-disable-next-line react/exhaustive-deps
  }, [])
  // Has to stay below the hooks: React needs the same ones called in the same order on each
  // render.
  if (cells === undefined) return <KeepingKeys />

  const [area, ...others] = readAreas(editor.book, editor.snapshot.sheetId, cells) ?? []
  // Text that cannot be read leaves `area` undefined, and a second area ends up in `others`. Both
  // are `notCells`, as a table has exactly one area.
  const fault = area && others.length === 0 ? tableFault(editor, { area, name }) : 'notCells'
  const submit = (): void => {
    // The form knows of the fault through `isIncomplete`, but this check is what keeps `addTable`
    // from getting a missing or refused area.
    if (!area || fault) return
    // The dialog closes without waiting: `addTable` reads the header cells first and edits only
    // after that.
    desk.turns.take(() => addTable(editor, { area, name, style, bandedRows }, t('column')))
    onClose()
  }
  const styles = FAMILIES.flatMap(([family, count]) =>
    Array.from({ length: count }, (_, at) => {
      // The same text serves as the choice, as the key for the picture and as the `styleName` of
      // the table.
      const value = `TableStyle${family}${at + 1}`
      return { value, label: t(`style-${family}`, { number: at + 1 }), icon: <StylePicture desk={desk} style={value} /> }
    }),
  )
  return (
    <FormDialog
      title={t('table')}
      cancelLabel={t('cancel')}
      submitLabel={t('insert')}
      isIncomplete={fault !== undefined}
      onCancel={onClose}
      onSubmit={submit}
    >
      <label>
        {t('tableCells')}
        <TextField dir="ltr" value={cells} onChange={event => setCells(event.target.value)} />
      </label>
      <label>
        {t('name')}
        <TextField value={name} onChange={event => setName(event.target.value)} />
      </label>
      {fault && cells !== '' && (
        <p className="panel-note" role="status">
          {t(fault)}
        </p>
      )}
      <FieldGroup label={t('style')}>
        <div className="table-styles">
          <Segments label={t('style')} columns={7} value={style} options={styles} onPick={setStyle} />
        </div>
      </FieldGroup>
      <label className="panel-option">
        <Checkbox checked={bandedRows} onChange={event => setBanded(event.target.checked)} />
        {t('bandedRows')}
      </label>
    </FormDialog>
  )
}

/** A header and four rows. */
function StylePicture({ desk, style }: { desk: Desk; style: string }) {
  // Takes its colours from the theme of the open workbook. A style without a look falls back to
  // white cells and black text.
  const look = builtInLook(style, themeColorAt(desk.editor.book)) ?? {}
  const { headerFill, stripeFill, wholeTableFill = '#ffffff', borderColor, wholeTableBorderColor, bodyFontColor = '#000000' } = look
  // Its default is the body colour, which the line above has settled by now.
  const { headerFontColor = bodyFontColor } = look
  // Stripes begin right below the header, so they fall on the first and third of the four rows.
  // Where the look has no header or stripe fill, the fill of the whole table shows.
  const rows = [headerFill ?? wholeTableFill, stripeFill ?? wholeTableFill, wholeTableFill, stripeFill ?? wholeTableFill, wholeTableFill]
  return (
    <svg viewBox="0 0 40 30" aria-hidden>
      {rows.map((fill, at) => (
        <g key={at}>
          <rect y={at * 6} width={40} height={6} fill={fill} />
          <path d={`M4 ${at * 6 + 3}h8m4 0h8m4 0h8`} stroke={at === 0 ? headerFontColor : bodyFontColor} opacity={0.6} />
        </g>
      ))}
      <path d="M0 6H40" stroke={borderColor ?? wholeTableBorderColor ?? 'none'} />
    </svg>
  )
}
