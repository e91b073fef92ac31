// The toolbar: what it does to the text, and which of the two views are shown.

import { Heading } from 'lucide-react'
import { useStrings } from '../../../page/strings'
import { MenuButton, ToolbarButton, ToolbarGroup, ToolbarRoom } from '../../../page/ui'
import { CommandButton, CommandItem, HistoryButtons, useStore } from '../../editor'
import { MARKDOWN_STRINGS } from '../strings'
import type { Workbench } from '../workbench'
import type { MarkdownCommands } from './commands'

/**
 * Lays out the buttons in the order in which they are shown. Each gets a whole command from the
 * same object that the page gives to its frame, so what a button does is changed in the commands
 * and not here. The result is a fragment, as the frame provides the toolbar around it. The menu
 * offers heading levels 1 to 4.
 */
export function FormatBar({ workbench, commands }: { workbench: Workbench; commands: MarkdownCommands }) {
  // Knows the shared editor's words as well as this module's: "formatting", "paragraph", "insert"
  // and "more" are not in the Markdown tables and come from the joined ones.
  const t = useStrings(MARKDOWN_STRINGS)
  // With the preview alone there is no source in sight to style. Only the menu's button needs this
  // flag: it opens a menu and has no command of its own, while the other buttons are handed
  // theirs.
  const isReading = useStore(workbench.store, state => state.mode === 'preview')
  return (
    <>
      <HistoryButtons undo={commands.undo} redo={commands.redo} />
      <ToolbarGroup label={t('formatting')}>
        <MenuButton
          label={t('paragraphStyle')}
          button={<ToolbarButton label={t('paragraphStyle')} icon={<Heading />} disabled={isReading} />}
        >
          <CommandItem command={commands.plain} />
          <CommandItem command={commands.heading1} />
          <CommandItem command={commands.heading2} />
          <CommandItem command={commands.heading3} />
          <CommandItem command={commands.heading4} />
        </MenuButton>
        <CommandButton command={commands.bold} />
        <CommandButton command={commands.italic} />
        <CommandButton command={commands.strike} />
        <CommandButton command={commands.code} />
      </ToolbarGroup>
      <ToolbarGroup label={t('paragraph')} folds={2}>
        <CommandButton command={commands.bullets} />
        <CommandButton command={commands.numbers} />
        <CommandButton command={commands.tasks} />
        <CommandButton command={commands.quote} />
      </ToolbarGroup>
      <ToolbarGroup label={t('insert')} folds={1}>
        <CommandButton command={commands.link} />
        <CommandButton command={commands.picture} />
        <CommandButton command={commands.table} />
        <CommandButton command={commands.codeBlock} />
        <CommandButton command={commands.formula} />
        <CommandButton command={commands.rule} />
      </ToolbarGroup>
      <ToolbarRoom />
      <ToolbarGroup label={t('view')}>
        <CommandButton command={commands.source} />
        <CommandButton command={commands.both} />
        <CommandButton command={commands.preview} />
      </ToolbarGroup>
      <ToolbarGroup label={t('more')}>
        <CommandButton command={commands.find} />
        <CommandButton command={commands.assistant} />
      </ToolbarGroup>
    </>
  )
}
