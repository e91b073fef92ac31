import { useContext } from 'react'
import { LocaleContext, useStrings } from '../../../page/strings'
import { readableShortcut } from '../../../page/ui'
import { ListDialog } from '../ListDialog'
import { EDITOR_STRINGS } from '../strings'
import type { Commands } from './commands'

export function ShortcutsDialog({ commands, onClose }: { commands: Commands; onClose: () => void }) {
  const t = useStrings(EDITOR_STRINGS)
  const { lang } = useContext(LocaleContext)
  const rows = Object.values(commands)
    .filter(({ shortcuts }) => shortcuts.length > 0)
    .map(command => [command.words(lang), [...new Set(command.shortcuts.map(readableShortcut))].join(', ')] as const)
  // Tab belongs to the text in most editors, so this is how the keyboard leaves it.
  return <ListDialog title={t('shortcuts')} rows={[[t('nextPart'), 'F6'], ...rows]} onClose={onClose} />
}
