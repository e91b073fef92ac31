// The tabs of the sheets, with all that can be done to a sheet as a whole.

import { Menu as MenuIcon, Plus } from 'lucide-react'
import { useRef, useState, type DragEvent, type KeyboardEvent } from 'react'
import { useStrings } from '../../../page/strings'
import { ConfirmDialog, IconButton, Menu, MenuButton, MenuItem, MenuLine, showMessage } from '../../../page/ui'
import { useStore } from '../../shared'
import {
  addSheet,
  blankSheet,
  duplicateSheet,
  freeSheetName,
  hideSheet,
  moveSheet,
  removeSheet,
  renameSheet,
  sheetNameFault,
} from '../model/edits/sheets'
import type { Sheet } from '../model/workbook'
import { FIRST_CELL } from '../selection/selection'
import { SHEETS_STRINGS } from '../strings'
import type { Desk } from './desk'
import './sheet-tabs.css'

const FAULTS = { empty: 'nameEmpty', long: 'nameLong', characters: 'nameCharacters', taken: 'nameTaken' } as const

export function SheetTabs({ desk }: { desk: Desk }) {
  const t = useStrings(SHEETS_STRINGS)
  const { editor, entry } = desk
  const { sheets, sheetId, lockStructure } = useStore(editor, ({ workbook, sheetId: shown }) => ({
    sheets: workbook.sheets,
    sheetId: shown,
    lockStructure: workbook.lockStructure ?? editor.file.record.workbookProtection?.lockStructure ?? false,
  }))
  const [menu, setMenu] = useState<{ sheet: Sheet; anchor: Element }>()
  const [renamed, setRenamed] = useState<string>()
  const [deleted, setDeleted] = useState<Sheet>()
  const dragged = useRef<string>(undefined)
  const shown = sheets.filter(({ isHidden }) => !isHidden)

  const show = (id: string): void => {
    // A formula in the making may point at other sheets.
    if (entry.canPoint || entry.commit()) editor.showSheet(id)
    entry.focus()
  }
  const add = (): void => {
    if (!entry.commit()) return
    const id = newId()
    const name = freeSheetName(editor.snapshot.workbook, number => t('sheetName', { number }), sheets.length + 1)
    const at = sheets.findIndex(one => one.id === sheetId) + 1
    editor.edit(workbook => addSheet(workbook, blankSheet(id, name), at), { sheetId: id, selection: FIRST_CELL })
    entry.focus()
  }
  const duplicate = ({ id, name }: Sheet): void => {
    const copyId = newId()
    const copyName = freeSheetName(editor.snapshot.workbook, number => t('copyName', { name: name.slice(0, 25), number }), 2)
    editor.edit(workbook => duplicateSheet(workbook, id, copyId, copyName), { sheetId: copyId, selection: FIRST_CELL })
  }
  const neighbourOf = (id: string): string => {
    const at = shown.findIndex(one => one.id === id)
    return (shown[at + 1] ?? shown[at - 1])!.id
  }
  const take = (
    change: typeof removeSheet | ((workbook: Parameters<typeof hideSheet>[0], id: string) => ReturnType<typeof hideSheet>),
    { id }: Sheet,
  ): void => {
    const view = id === sheetId ? { sheetId: neighbourOf(id), selection: FIRST_CELL } : {}
    editor.edit(workbook => change(workbook, id), view)
  }
  const rename = (id: string, name: string): void => {
    setRenamed(undefined)
    const { workbook } = editor.snapshot
    const fault = sheetNameFault(workbook, name, id)
    if (fault) showMessage(t(FAULTS[fault]))
    else editor.edit(now => renameSheet(now, id, name))
    entry.focus()
  }
  const drop = (event: DragEvent, before: string): void => {
    event.preventDefault()
    const id = dragged.current
    if (!id || id === before) return
    const rest = sheets.filter(one => one.id !== id)
    editor.edit(workbook =>
      moveSheet(
        workbook,
        id,
        rest.findIndex(one => one.id === before),
      ),
    )
  }

  return (
    <div className="sheet-tabs" data-region="tabs">
      <MenuButton label={t('allSheets')} side="top" button={<IconButton size="small" icon={<MenuIcon />} label={t('allSheets')} />}>
        {sheets.map(({ id, name, isHidden }) => (
          <MenuItem
            key={id}
            onPick={() =>
              isHidden ? editor.edit(workbook => hideSheet(workbook, id, false), { sheetId: id, selection: FIRST_CELL }) : show(id)
            }
          >
            {isHidden ? t('hiddenSheet', { name }) : name}
          </MenuItem>
        ))}
      </MenuButton>
      <div role="tablist" aria-label={t('allSheets')} className="sheet-tab-list">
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
              draggable={!lockStructure}
              style={tabColourOf(desk, sheet)}
              onMouseDown={event => event.preventDefault()}
              onClick={() => show(sheet.id)}
              onDoubleClick={() => !lockStructure && setRenamed(sheet.id)}
              onContextMenu={event => {
                event.preventDefault()
                show(sheet.id)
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
      <IconButton size="small" icon={<Plus />} label={t('addSheet')} shortcut="Shift+F11" disabled={lockStructure} onClick={add} />
      {menu && (
        <Menu anchor={menu.anchor} side="top" onClose={() => setMenu(undefined)}>
          <MenuItem isDisabled={lockStructure} onPick={() => setRenamed(menu.sheet.id)}>
            {t('renameSheet')}
          </MenuItem>
          <MenuItem isDisabled={lockStructure || !canDuplicate(desk, menu.sheet)} onPick={() => duplicate(menu.sheet)}>
            {t('duplicateSheet')}
          </MenuItem>
          <MenuItem
            isDisabled={lockStructure || shown.length < 2}
            onPick={() => take((workbook, id) => hideSheet(workbook, id, true), menu.sheet)}
          >
            {t('hideSheet')}
          </MenuItem>
          <MenuLine />
          <MenuItem tone="danger" isDisabled={lockStructure || shown.length < 2} onPick={() => setDeleted(menu.sheet)}>
            {t('deleteSheet')}
          </MenuItem>
        </Menu>
      )}
      {deleted && (
        <ConfirmDialog
          title={t('deleteSheet')}
          cancelLabel={t('cancel')}
          confirmLabel={t('deleteSheet')}
          isDangerous
          onCancel={() => setDeleted(undefined)}
          onConfirm={() => {
            take(removeSheet, deleted)
            setDeleted(undefined)
          }}
        >
          <p>{t('deleteSheetQuestion', { name: deleted.name })}</p>
        </ConfirmDialog>
      )}
    </div>
  )
}

function NameField({ name, onDone, onCancel }: { name: string; onDone: (name: string) => void; onCancel: () => void }) {
  const isDone = useRef(false)
  const finish = (end: () => void): void => {
    if (isDone.current) return
    isDone.current = true
    end()
  }
  const onKeyDown = (event: KeyboardEvent<HTMLInputElement>): void => {
    const { value } = event.currentTarget
    if (event.key === 'Enter') finish(() => onDone(value))
    if (event.key === 'Escape') finish(onCancel)
    event.stopPropagation()
  }
  return (
    <input
      className="sheet-tab"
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

/** The file's part is copied, and some parts cannot be. */
function canDuplicate({ editor }: Desk, sheet: Sheet): boolean {
  const inFile = editor.book.fileSheet(sheet)
  if (!inFile) return true
  const { tables, comments, pivotTables, cellImages, hasScopedDefinedNames } = inFile.record
  return inFile.visuals.length + tables.length + comments.length + pivotTables.length + cellImages.length === 0 && !hasScopedDefinedNames
}

function tabColourOf({ editor }: Desk, sheet: Sheet): { borderBlockEndColor?: string } {
  const colour = editor.book.fileSheet(sheet)?.record.tabColor
  return colour ? { borderBlockEndColor: colour } : {}
}

function newId(): string {
  return `new-${crypto.randomUUID()}`
}
