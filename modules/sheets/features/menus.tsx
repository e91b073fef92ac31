// What the features put into the menus of the toolbar.

import { MenuLine } from '../../../page/ui'
import { CommandItem } from '../../shared'
import type { SheetsCommands } from '../view/commands'

interface ItemsProps {
  commands: SheetsCommands
}

export function DataItems({ commands }: ItemsProps) {
  return (
    <>
      <CommandItem command={commands.names} />
      <MenuLine />
      <CommandItem command={commands.group} />
      <CommandItem command={commands.ungroup} />
    </>
  )
}

export function SheetItems({ commands }: ItemsProps) {
  return (
    <>
      <MenuLine />
      <CommandItem command={commands.protection} />
    </>
  )
}
