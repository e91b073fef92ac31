// What can be changed: of the sheet, of its open cells, and of the set of sheets.

import { Plus, Trash2 } from 'lucide-react'
import { parseA1Area, toSqref } from '../../../../main/xlsx/package'
import { useStrings } from '../../../../page/strings'
import { AppliedText, Checkbox, Field, IconButton, Option, PanelGroup } from '../../../../page/ui'
import { useStore } from '../../../editor'
import { withFeature } from '../../model/edits/features'
import { areasText, readAreas } from '../../formula/cell-ranges'
import { SHEETS_STRINGS } from '../../strings'
import type { Desk } from '../../desk/desk'
import { useFeature } from '../change'
import { numberedName } from '../free-names'
import { RangeField } from '../RangeField'
import type { EditableRange } from '../../model/features/protection'

/**
 * Each change here goes through only if `entry.commit()` agrees, so that a cell still being typed
 * in is dealt with before the workbook changes under it.
 */
export function ProtectionPanel({ desk }: { desk: Desk }) {
  const t = useStrings(SHEETS_STRINGS)
  const { editor, entry } = desk
  const isProtected = useFeature(desk, 'isProtected')
  const ranges = useFeature(desk, 'editableRanges')
  // Whether there is a password is known from the file's own record of the sheet. A sheet without
  // such a record counts as having none.
  const hasPassword = useStore(editor, () => editor.book.fileSheet(editor.sheet)?.sheetProtection?.hasPassword ?? false)
  // A password matters only while the protection is on. An unprotected sheet can be protected
  // freely.
  const isGuarded = isProtected && hasPassword
  const { workbookProtection } = editor.file.record
  // What was set in the workbook wins, even when it is `false`. Until then the file decides, and
  // without either the structure is open.
  const lockStructure = useStore(editor, ({ workbook }) => workbook.lockStructure ?? workbookProtection?.lockStructure ?? false)
  const protect = (isOn: boolean): void => {
    // The sheet is read when the box is clicked, not when the panel was drawn.
    if (entry.commit()) editor.edit(workbook => withFeature(workbook, editor.snapshot.sheetId, 'isProtected', isOn))
  }
  // Adding, renaming, moving and removing all replace the whole list, so each is one edit.
  const setRanges = (next: readonly EditableRange[]): void => {
    if (entry.commit()) editor.edit(workbook => withFeature(workbook, editor.snapshot.sheetId, 'editableRanges', next))
  }
  const add = (): void => {
    // The count alone could repeat a name: when the second of three ranges was removed, two are
    // left and the next number is 3 again.
    const taken = new Set(ranges.map(({ name }) => name))
    const name = numberedName(t('name'), taken, ranges.length + 1)
    // A new range covers what is selected at that moment, which may be several areas.
    setRanges([...ranges, { name, sqref: toSqref(editor.snapshot.selection.ranges) }])
  }
  // Whoever could open cells would need no password.
  const areRangesGuarded = isGuarded || ranges.some(range => range.hasPassword)
  // A single range with a password hides the whole list, along with the buttons to add and remove.
  // The structure is judged apart from this, by the password of the workbook.
  return (
    <>
      <PanelGroup title={t('sheet')}>
        <Option>
          <Checkbox checked={isProtected} disabled={isGuarded} onChange={event => protect(event.target.checked)} />
          {t('protectSheet')}
        </Option>
        {isGuarded && <p className="panel-note">{t('passwordGuards')}</p>}
      </PanelGroup>
      <PanelGroup
        title={t('editableRanges')}
        aside={!areRangesGuarded && <IconButton size="small" icon={<Plus />} label={t('add')} onClick={add} />}
      >
        {areRangesGuarded && <p className="panel-note">{t('passwordGuards')}</p>}
      </PanelGroup>
      {!areRangesGuarded &&
        ranges.map((range, at) => (
          <PanelGroup
            key={at}
            title={range.name}
            aside={<IconButton size="small" icon={<Trash2 />} label={t('remove')} onClick={() => setRanges(ranges.toSpliced(at, 1))} />}
          >
            <Field label={t('name')}>
              <AppliedText
                value={range.name}
                maxLength={255}
                onApply={name => name.trim() !== '' && setRanges(ranges.with(at, { ...range, name }))}
              />
            </Field>
            <RangeField
              desk={desk}
              label={t('cells')}
              value={areasText(range.sqref.split(' ').flatMap(one => parseA1Area(one) ?? []))}
              onApply={text => {
                // The text is read against the open sheet and gives `undefined` when it names no
                // cells. The range then stays as it was.
                const areas = readAreas(editor.book, editor.snapshot.sheetId, text)
                if (areas) setRanges(ranges.with(at, { ...range, sqref: toSqref(areas) }))
                // Tells the field whether its text could be read.
                return areas !== undefined
              }}
            />
          </PanelGroup>
        ))}
      <PanelGroup title={t('wholeWorkbook')}>
        <Option>
          <Checkbox
            checked={lockStructure}
            disabled={lockStructure && workbookProtection?.hasPassword}
            onChange={event => entry.commit() && editor.edit(workbook => ({ ...workbook, lockStructure: event.target.checked }))}
          />
          {t('protectStructure')}
        </Option>
        {lockStructure && workbookProtection?.hasPassword && <p className="panel-note">{t('passwordGuards')}</p>}
      </PanelGroup>
    </>
  )
}
