// What fits the place of a right click, or of Shift+F10.

import { useEffect, useState } from 'react'
import { useStrings } from '../../../page/strings'
import { Menu, MenuItem, MenuLine } from '../../../page/ui'
import { CommandItem, useStore } from '../../editor'
import { pressForMenu } from '../editing/input/press-beside-text'
import { isAtDrawing } from '../format/PictureGroup'
import { DOCS_STRINGS } from '../strings'
import type { DocsCommands } from '../desk/commands'
import type { DocsDesk } from '../desk/desk'

const TABLE: readonly (keyof DocsCommands)[] = ['row-above', 'row-below', 'column-before', 'column-after', 'delete-row', 'delete-column']

export function TextMenu({ desk }: { desk: DocsDesk }) {
  const [at, setAt] = useState<{ x: number; y: number }>()
  const { view } = desk.editor
  const { dom } = view
  useEffect(() => {
    const open = (event: PointerEvent): void => {
      event.preventDefault()
      // Keys, which are no pointer, ask for it at the cursor.
      if (event.pointerType) pressForMenu(view, event)
      setAt({ x: event.clientX, y: event.clientY })
    }
    dom.addEventListener('contextmenu', open)
    return () => dom.removeEventListener('contextmenu', open)
  }, [dom, view])
  return (
    at && (
      <Menu anchor={dom} at={at} onClose={() => setAt(undefined)}>
        <Items desk={desk} />
      </Menu>
    )
  )
}

function Items({ desk }: { desk: DocsDesk }) {
  const { api, editor, commands, format, review } = desk
  const t = useStrings(DOCS_STRINGS)
  const hasSelection = useStore(editor, ({ state }) => !state.selection.empty)
  const { canEdit, isInTable, list } = useStore(format, now => now)
  const isAtChange = useStore(editor, () => review.current !== undefined && 'change' in review.current)
  const canCountOn = useStore(editor, ({ state }) => editor.lists.countOn(state))
  const isDrawing = useStore(editor, () => isAtDrawing(editor))
  const press = (name: 'cut' | 'copy') => (): void => {
    editor.focus()
    document.execCommand(name)
  }
  const groups: (readonly (keyof DocsCommands)[])[] = [
    isAtChange ? ['accept-change', 'reject-change'] : [],
    isInTable ? TABLE : [],
    list && list !== 'bullet' ? [canCountOn ? 'continue-numbers' : 'restart-numbers'] : [],
    isDrawing ? ['toggle-format'] : ['insert-comment', 'insert-link', 'insert-reference', 'font-dialog', 'paragraph-dialog'],
  ]
  return (
    <>
      <MenuItem shortcut="Control+X" isDisabled={!canEdit || !hasSelection} onPick={press('cut')}>
        {t('cut')}
      </MenuItem>
      <MenuItem shortcut="Control+C" isDisabled={!hasSelection} onPick={press('copy')}>
        {t('copy')}
      </MenuItem>
      <MenuItem
        shortcut="Control+V"
        isDisabled={!canEdit}
        onPick={() => {
          editor.focus()
          void api.paste()
        }}
      >
        {t('paste')}
      </MenuItem>
      {groups.map(
        names =>
          names.length > 0 && (
            <div key={names[0]}>
              <MenuLine />
              {names.map(name => (
                <CommandItem key={name} command={commands[name]} />
              ))}
            </div>
          ),
      )}
    </>
  )
}
