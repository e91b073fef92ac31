// The menu of what is selected, or of the slide.

import { useStrings } from '../../../page/strings'
import { MenuLine, Submenu } from '../../../page/ui'
import { CommandItem, useStore } from '../../shared'
import { SLIDES_STRINGS } from '../strings'
import { CutAndCopy, Paste } from './ClipboardItems'
import type { SlidesCommands } from './commands'
import type { SlidesDesk } from '../desk/desk'

export function ElementMenu({ desk, commands }: { desk: SlidesDesk; commands: SlidesCommands }) {
  const t = useStrings(SLIDES_STRINGS)
  const hasSelection = useStore(desk.editor.store, ({ selected }) => selected.length > 0)
  if (!hasSelection) {
    return (
      <>
        <Paste desk={desk} />
        <MenuLine />
        <CommandItem command={commands['new-slide']} />
        <CommandItem command={commands['duplicate-slide']} />
        <CommandItem command={commands['hide-slide']} />
      </>
    )
  }
  return (
    <>
      <CutAndCopy />
      <Paste desk={desk} />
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
