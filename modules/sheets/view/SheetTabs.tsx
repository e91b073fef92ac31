// The tabs of the sheets, with all that can be done to a sheet as a whole.

import { Menu as MenuIcon } from 'lucide-react'
import { useEffect, useRef, useState, type DragEvent, type KeyboardEvent } from 'react'
import { useStrings } from '../../../page/strings'
import { ConfirmDialog, IconButton, Menu, MenuButton, MenuItem, MenuLine, showMessage } from '../../../page/ui'
import { CommandIcon, useStore } from '../../editor'
import { canCopySheet, copySheet, deleteSheet, isStructureLocked, setSheetHidden, shownSheets } from '../editing/sheets'
import { moveSheet, renameSheet, sheetNameFault } from '../model/edits/sheets'
import type { Sheet } from '../model/workbook'
import { SHEETS_STRINGS } from '../strings'
import type { SheetsCommands } from './commands'
import type { Desk } from '../desk/desk'
import './sheet-tabs.css'

/**
 * Shows the tabs of the sheets and carries out what is done to a sheet as a whole. The sheets come
 * from the editor's snapshot, while local state says whose menu, name field or delete question is
 * open; setting such a state opens the thing and clearing it closes it. Names and places are
 * changed through editor.edit, and the other changes through the sheet helpers. With a locked
 * structure the tabs still show their sheets, but dragging, renaming and the items of a tab's menu
 * are off.
 */
const FAULTS = { empty: 'nameEmpty', long: 'nameLong', characters: 'nameCharacters', taken: 'nameTaken' } as const

export function SheetTabs({ desk, commands }: { desk: Desk; commands: SheetsCommands }) {
  const t = useStrings(SHEETS_STRINGS)
  const { editor, entry } = desk
  // isStructureLocked and shownSheets read the editor directly while drawing. This subscription is
  // what brings a new drawing when the sheets or the shown one change.
  const { sheets, sheetId } = useStore(editor, ({ workbook, sheetId: shownId }) => ({ sheets: workbook.sheets, sheetId: shownId }))
  const isLocked = isStructureLocked(editor)
  // The menu and the delete question hold the sheet as it was when they opened; the name field and
  // the drag hold just an id.
  const [menu, setMenu] = useState<{ sheet: Sheet; anchor: Element }>()
  const [renamed, setRenamed] = useState<string>()
  const [deleted, setDeleted] = useState<Sheet>()
  // A ref and not state, since nothing is drawn differently during a drag and drop reads the id
  // only at the end.
  const dragged = useRef<string>(undefined)
  const shown = shownSheets(editor)
  const list = useRef<HTMLDivElement>(null)
  useEffect(() => {
    // 'nearest' scrolls no further than needed, so a tab in full view stays where it is. This also
    // covers sheets that were shown by other means than a click on the tab. No tab is selected
    // while a name field stands in its place, hence the question mark.
    list.current?.querySelector('[aria-selected=true]')?.scrollIntoView({ block: 'nearest', inline: 'nearest' })
  }, [sheetId])

  const show = (id: string): void => {
    // An entry that cannot point at cells has to be committed first. If commit gives false, the
    // function ends before showSheet and the old sheet stays with the text that was refused.
    desk.turns.take(() => {
      // A formula in the making may point at other sheets.
      if (!entry.canPoint && !entry.commit()) return
      editor.showSheet(id)
      entry.turnToShown()
    })
    // Done in both cases: the focus goes from the tab to the entry, whether or not the sheet
    // changed.
    entry.focus()
  }
  const duplicate = (sheet: Sheet): void => {
    if (!canCopySheet(editor, sheet)) return showMessage(t('sheetNotCopied', { name: sheet.name }))
    // Without half of a letter that takes two units.
    const name = sheet.name.slice(0, 25).replace(/\p{Cs}$/u, '')
    // copySheet supplies the number and gets the name for it from this function. Sheet names in
    // xlsx files have at most 31 characters, so the cut to 25 leaves six for what copyName adds.
    copySheet(editor, sheet, number => t('copyName', { name, number }))
  }
  const rename = (id: string, entered: string): void => {
    // The field goes away whatever comes of the name. After a fault the tab shows the old name
    // again, and the message tells why.
    setRenamed(undefined)
    // Copied text may hold letters that nobody sees and no file takes.
    const name = entered.replaceAll(/[\p{Cc}\p{Cs}\uFFFE\uFFFF]/gu, '')
    const { workbook } = editor.snapshot
    // The cleaned name is what is tested and also what is stored, so the two cannot differ.
    const fault = sheetNameFault(workbook, name, id)
    if (fault) showMessage(t(FAULTS[fault]))
    else editor.edit(now => renameSheet(now, id, name))
    entry.focus()
  }
  /** Behind the tab when it came from before that, so that every place can be reached. */
  const drop = (event: DragEvent, at: string): void => {
    event.preventDefault()
    const id = dragged.current
    // A tab dropped on itself changes nothing, nor does a drop before any tab was dragged.
    if (!id || id === at) return
    // The index counts hidden sheets too, as it is one in the workbook's full list. With A, B, C,
    // D, dropping A on C asks for index 2 and gives B, C, A, D; dropping D on B asks for index 1
    // and gives A, D, B, C.
    editor.edit(workbook =>
      moveSheet(
        workbook,
        id,
        sheets.findIndex(one => one.id === at),
      ),
    )
  }

  return (
    <div className="sheet-tabs" data-region="tabs">
      <MenuButton label={t('allSheets')} side="top" button={<IconButton size="small" icon={<MenuIcon />} label={t('allSheets')} />}>
        {sheets.map(sheet => (
          <MenuItem key={sheet.id} onPick={() => (sheet.isHidden ? setSheetHidden(editor, sheet, false) : show(sheet.id))}>
            {sheet.isHidden ? t('hiddenSheet', { name: sheet.name }) : sheet.name}
          </MenuItem>
        ))}
      </MenuButton>
      <div ref={list} role="tablist" aria-label={t('allSheets')} className="sheet-tab-list">
        {shown.map(sheet =>
          renamed === sheet.id ? (
            <NameField key={sheet.id} name={sheet.name} onDone={name => rename(sheet.id, name)} onCancel={() => setRenamed(undefined)} />
          ) : (
            <button
              key={sheet.id}
              type="button"
              role="tab"
              className="sheet-tab"
              aria-selected={sheet.id === sheetId}
              tabIndex={sheet.id === sheetId ? 0 : -1}
              draggable={!isLocked}
              style={tabColourOf(desk, sheet)}
              onClick={() => show(sheet.id)}
              onDoubleClick={() => !isLocked && setRenamed(sheet.id)}
              onContextMenu={event => {
                event.preventDefault()
                show(sheet.id)
                // The menu is for the clicked sheet, even when show stayed on the old one because
                // the entry was refused.
                setMenu({ sheet, anchor: event.currentTarget })
              }}
              onDragStart={() => (dragged.current = sheet.id)}
              onDragOver={event => event.preventDefault()}
              onDrop={event => drop(event, sheet.id)}
            >
              {sheet.name}
            </button>
          ),
        )}
      </div>
      <CommandIcon command={commands['new-sheet']} />
      {menu && (
        <Menu anchor={menu.anchor} side="top" onClose={() => setMenu(undefined)}>
          <MenuItem isDisabled={isLocked} onPick={() => setRenamed(menu.sheet.id)}>
            {t('rename')}
          </MenuItem>
          <MenuItem isDisabled={isLocked} onPick={() => duplicate(menu.sheet)}>
            {t('duplicate')}
          </MenuItem>
          <MenuItem isDisabled={isLocked || shown.length < 2} onPick={() => setSheetHidden(editor, menu.sheet, true)}>
            {t('hideSheet')}
          </MenuItem>
          <MenuLine />
          <MenuItem tone="danger" isDisabled={isLocked || shown.length < 2} onPick={() => setDeleted(menu.sheet)}>
            {t('delete')}
          </MenuItem>
        </Menu>
      )}
      {deleted && (
        <ConfirmDialog
          title={t('delete')}
          cancelLabel={t('cancel')}
          confirmLabel={t('delete')}
          isDangerous
          onCancel={() => setDeleted(undefined)}
          onConfirm={() => {
            desk.turns.take(() => deleteSheet(editor, deleted))
            // This only closes the question. The function given to the turn holds on to the sheet
            // by itself.
            setDeleted(undefined)
          }}
        >
          <p>{t('deleteSheetQuestion', { name: deleted.name })}</p>
        </ConfirmDialog>
      )}
    </div>
  )
}

/**
 * The input keeps its own text, with name as the start. Enter and leaving the field hand the text
 * over, Escape gives it up, and finish lets just the first of these through.
 */
function NameField({ name, onDone, onCancel }: { name: string; onDone: (name: string) => void; onCancel: () => void }) {
  const isDone = useRef(false)
  const finish = (end: () => void): void => {
    if (isDone.current) return
    // Set before end runs, since end takes the field away or moves the focus, which can bring on a
    // blur. Without this, the blur after Escape would hand over the very text that was given up.
    isDone.current = true
    end()
  }
  const onKeyDown = (event: KeyboardEvent<HTMLInputElement>): void => {
    const { value } = event.currentTarget
    if (event.key === 'Enter') {
      // The active cell gets the focus, and would begin an entry with the line break.
      event.preventDefault()
      finish(() => onDone(value))
    }
    if (event.key === 'Escape') finish(onCancel)
    // Keys typed in the name stay here, so that handlers further up do not take them for shortcuts
    // or for input to the cells.
    event.stopPropagation()
  }
  return (
    <input
      className="sheet-tab"
      data-typed
      defaultValue={name}
      size={Math.max(4, name.length)}
      autoFocus
      onFocus={event => event.currentTarget.select()}
      onKeyDown={onKeyDown}
      onBlur={event => {
        const { value } = event.currentTarget
        finish(() => onDone(value))
      }}
    />
  )
}

function tabColourOf({ editor }: Desk, sheet: Sheet): { borderBlockEndColor?: string } {
  // A sheet without a counterpart in the file, or without a colour there, gets an empty style and
  // keeps the border of the style sheet.
  const colour = editor.book.fileSheet(sheet)?.record.tabColor
  return colour ? { borderBlockEndColor: colour } : {}
}
