// Where the active cell leads.

import { useState } from 'react'
import { useStrings } from '../../../../page/strings'
import { Button, FormDialog, TextField } from '../../../../page/ui'
import { readRanges } from '../../formula/cell-ranges'
import { editCells, type CellEdit } from '../../model/edits/cells'
import { SHEETS_STRINGS } from '../../strings'
import type { Desk } from '../../desk/desk'
import { nameNow } from '../../formula/defined-names'
import { linkAt, linkStyle, wholeAddress } from '../../formula/links'

/**
 * Lets the user set, change or remove the link of the active cell. The typed address is turned
 * into a target on each render, and without a target nothing can be submitted. Applying and
 * removing both go through `change`, which makes one edit of the cell and closes the dialog.
 */
const LONGEST = 2083

export function LinkDialog({ desk, onClose }: { desk: Desk; onClose: () => void }) {
  const t = useStrings(SHEETS_STRINGS)
  const { editor } = desk
  const { active } = editor.snapshot.selection
  const old = linkAt(editor.book, editor.sheet, active)
  const { value } = editor.book.cell(editor.sheet, active)
  const [address, setAddress] = useState(old ?? '')
  const [text, setText] = useState(typeof value === 'string' ? value : '')
  const target = targetOf(desk, address)
  const change = (edit: Omit<CellEdit, 'row' | 'column'>): void => {
    const { sheetId } = editor.snapshot
    editor.edit(workbook => editCells(workbook, sheetId, [{ ...active, ...edit }]))
    onClose()
  }
  const submit = (): void => {
    if (target === undefined) return
    // Numbers and other values that are not text keep their content: they get no text field, and
    // only the link and perhaps the style are written.
    const isText = value === null || typeof value === 'string'
    // An empty text falls back to the address, so "#Sheet2!A1" is shown as "Sheet2!A1".
    const shown = text.trim() || address.trim().replace(/^#/, '')
    // Content is written only if it differs, and the link style only for a new link, so a changed
    // address leaves the cell's look alone.
    change({
      link: target,
      ...(isText && shown !== value && { content: { value: shown } }),
      ...(old === undefined && { style: linkStyle(editor.book) }),
    })
  }
  return (
    <FormDialog
      title={t('link')}
      cancelLabel={t('cancel')}
      submitLabel={t('apply')}
      isIncomplete={target === undefined}
      moreActions={
        old !== undefined && (
          <Button onClick={() => change({ link: null, style: { underline: false, fontColor: null } })}>{t('removeLink')}</Button>
        )
      }
      onCancel={onClose}
      onSubmit={submit}
    >
      <label>
        {t('address')}
        <TextField dir="ltr" value={address} maxLength={LONGEST} onChange={event => setAddress(event.target.value)} />
      </label>
      <p className="panel-note">{t('linkHint')}</p>
      {(value === null || typeof value === 'string') && (
        <label>
          {t('text')}
          <TextField value={text} onChange={event => setText(event.target.value)} />
        </label>
      )}
    </FormDialog>
  )
}

/** A place in the workbook begins with "#". */
function targetOf({ editor }: Desk, typed: string): string | undefined {
  const address = typed.trim()
  const { book, snapshot } = editor
  const place = address.replace(/^#/, '')
  // Places in the workbook are tried before other addresses, with or without the "#": if "Total"
  // is a defined name, both "Total" and "#Total" give "#Total".
  if (readRanges(book, snapshot.sheetId, place) || nameNow(book, place, snapshot.sheetId)) return `#${place}`
  // A "#" whose place cannot be found is no web address either, so it yields no target.
  if (address.startsWith('#') || address === '') return undefined
  return wholeAddress(address)
}
