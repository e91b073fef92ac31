// What can be done to the selected words or mark, or to the document, where the user asks for it with the right button or Shift+F10.

import { Menu, MenuItem, MenuLine } from '../../../page/ui'
import { useStrings } from '../../../page/strings'
import { CommandItem, useStore } from '../../editor'
import { PDF_STRINGS } from '../strings'
import type { PdfCommands } from '../commands/commands'
import type { PdfDesk } from '../desk/desk'
import { heldMark } from '../marks/held-mark'
import { MarkItems } from '../marks/MarkTools'

/**
 * PageColumn fills it from the event that asks for the menu: the pointer's place in the window,
 * and the column itself as the anchor.
 */
export interface MenuPlace {
  at: { x: number; y: number }
  anchor: Element
}

interface DocumentMenuProps {
  desk: PdfDesk
  commands: PdfCommands
  place: MenuPlace
  onClose: () => void
}

/**
 * Three parts make up the menu: commands for selected words, items for a held mark, and commands
 * that are there in either case. Words go before a mark, so with both only the commands for words
 * appear. On a click with the right button PageColumn has taken hold of the mark under the
 * pointer, or let go of the old one, before this opens, and so `selected` fits the place that was
 * clicked.
 */
export function DocumentMenu({ desk, commands, place, onClose }: DocumentMenuProps) {
  const t = useStrings(PDF_STRINGS)
  const hasWords = useStore(desk.view, ({ selection }) => selection !== undefined)
  const selected = useStore(desk.view, state => state.selected)
  const mark = heldMark(desk, selected)
  return (
    <Menu {...place} onClose={onClose}>
      {hasWords && (
        <>
          <MenuItem shortcut="Control+C" onPick={() => document.execCommand('copy')}>
            {t('copy')}
          </MenuItem>
          <CommandItem command={commands.highlight} />
          <CommandItem command={commands.underline} />
          <CommandItem command={commands.strike} />
          <CommandItem command={commands.note} />
          <CommandItem command={commands['edit-page']} />
          <MenuLine />
        </>
      )}
      {mark && !hasWords && <MarkItems desk={desk} mark={mark} />}
      <CommandItem command={commands['select-all']} />
      <CommandItem command={commands.find} />
      <CommandItem command={commands.back} />
      <MenuLine />
      <CommandItem command={commands.properties} />
      <CommandItem command={commands.print} />
    </Menu>
  )
}
