// The menu of what is selected, or of the slide.

import { useStrings } from '../../../page/strings'
import { MenuItem, MenuLine, Submenu } from '../../../page/ui'
import { CommandItem, useStore } from '../../shared'
import { SLIDES_STRINGS } from '../strings'
import type { SlidesCommands } from './commands'
import type { SlidesDesk } from './desk'

/**
 * Builds one of two menus. Without a selection the commands concern the slide, otherwise the
 * elements; pasting is in both. The canvas selects for the press before it opens this menu, so the
 * choice fits what was pressed.
 */
export function ElementMenu({ desk, commands }: { desk: SlidesDesk; commands: SlidesCommands }) {
  const t = useStrings(SLIDES_STRINGS)
  const hasSelection = useStore(desk.editor.store, ({ selected }) => selected.length > 0)
  // Returns a handler and does not act by itself. The browser command raises a cut or copy event
  // at the focused element, so the keyboard focus decides who answers it.
  const clipboard = (name: 'cut' | 'copy') => () => document.execCommand(name)
  // Pasting is asked of the host and not of execCommand, which browsers commonly refuse for
  // reading the clipboard.
  const paste = (
    <MenuItem shortcut="Control+V" onPick={() => void desk.api.pressPaste()}>
      {t('paste')}
    </MenuItem>
  )
  // Nothing is selected, so only commands that need no element are offered.
  if (!hasSelection) {
    return (
      <>
        {paste}
        <MenuLine />
        <CommandItem command={commands['new-slide']} />
        <CommandItem command={commands['duplicate-slide']} />
        <CommandItem command={commands['hide-slide']} />
      </>
    )
  }
  return (
    <>
      <MenuItem shortcut="Control+X" onPick={clipboard('cut')}>
        {t('cut')}
      </MenuItem>
      <MenuItem shortcut="Control+C" onPick={clipboard('copy')}>
        {t('copy')}
      </MenuItem>
      {paste}
      <CommandItem command={commands.duplicate} />
      <CommandItem command={commands.delete} />
      <MenuLine />
      <Submenu label={t('order')}>
        <CommandItem command={commands['to-front']} />
        <CommandItem command={commands.forward} />
        <CommandItem command={commands.backward} />
        <CommandItem command={commands['to-back']} />
      </Submenu>
      <CommandItem command={commands.group} />
      <CommandItem command={commands.ungroup} />
    </>
  )
}
