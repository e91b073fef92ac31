// Tracked changes: whether edits become some, and what becomes of them.

import { FilePenLine } from 'lucide-react'
import { useStrings } from '../../../page/strings'
import { MenuButton, MenuItem, MenuLine, MenuSwitch, ToolbarButton } from '../../../page/ui'
import { useStore } from '../../shared'
import type { DocsEditor } from '../editing/editor'
import { settleChanges } from '../editing/tracked-changes'
import { DOCS_STRINGS } from '../strings'
import type { DocsActions } from './actions'

/**
 * The four items differ in the two arguments of settleChanges: the first is true to accept and
 * false to reject, the second is given as true for the items that cover all changes. Each result
 * is handed to run, not applied here.
 */
export function ChangesMenu({ editor, run }: { editor: DocsEditor; run: DocsActions['run'] }) {
  const t = useStrings(DOCS_STRINGS)
  // One flag from the editor's snapshot both presses the button and sets the switch. No copy is
  // kept here, so the two can't disagree.
  const isRecording = useStore(editor, snapshot => snapshot.isRecording)
  return (
    <MenuButton
      label={t('changes')}
      align="end"
      button={<ToolbarButton icon={<FilePenLine />} label={t('changes')} isPressed={isRecording} />}
    >
      <MenuSwitch isOn={isRecording} onSwitch={isOn => editor.setRecording(isOn)}>
        {t('trackChanges')}
      </MenuSwitch>
      <MenuLine />
      <MenuItem onPick={() => run(settleChanges(true))}>{t('accept')}</MenuItem>
      <MenuItem onPick={() => run(settleChanges(false))}>{t('reject')}</MenuItem>
      <MenuItem onPick={() => run(settleChanges(true, true))}>{t('acceptAll')}</MenuItem>
      <MenuItem onPick={() => run(settleChanges(false, true))}>{t('rejectAll')}</MenuItem>
    </MenuButton>
  )
}
