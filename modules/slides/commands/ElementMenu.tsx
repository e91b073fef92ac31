// The menu of what is selected, or of the slide.

import type { TableNode } from '../../../main/slides/render/channels'
import { useStrings } from '../../../page/strings'
import { MenuLine, Submenu } from '../../../page/ui'
import { CommandItem, useStore } from '../../editor'
import { SLIDES_STRINGS } from '../strings'
import { gridCommands } from '../editing/table-edits'
import { CutAndCopy, Paste } from './ClipboardItems'
import { GridItems } from './GridItems'
import type { SlidesCommands } from './commands'
import type { SlidesDesk } from '../desk/desk'

/**
 * Chooses between two menus by whether anything is selected: without a selection it offers pasting
 * and the slide's commands, otherwise those for the selected elements. The selection comes from
 * the editor's store, the table from the format store, and both are watched while the menu is
 * open. A table found there swaps the plain delete for submenus of grid commands.
 */
export function ElementMenu({ desk, commands }: { desk: SlidesDesk; commands: SlidesCommands }) {
  const t = useStrings(SLIDES_STRINGS)
  const hasSelection = useStore(desk.editor.store, ({ selected }) => selected.length > 0)
  // Stays undefined unless the table is the sole thing selected and stands in no group: two
  // selected tables leave one in `others`, so the plain delete is shown.
  const table = useStore(desk.format, ({ selection: [found, ...others] }) =>
    found?.node.type === 'table' && !found.group && others.length === 0 ? found.node : undefined,
  )
  // Comes after the hooks, which React needs to be called in the same order at each drawing.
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
      {table ? <GridMenus desk={desk} table={table} /> : <CommandItem command={commands.delete} />}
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

function GridMenus({ desk, table }: { desk: SlidesDesk; table: TableNode }) {
  const t = useStrings(SLIDES_STRINGS)
  // Each key below picks both a label and a list from these commands.
  const commands = gridCommands(desk, table)
  return (['insert', 'delete', 'merge'] as const).map(key => (
    <Submenu key={key} label={t(key)}>
      <GridItems commands={commands[key]} />
    </Submenu>
  ))
}
