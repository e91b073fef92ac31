// The toolbar: what it does to the text, and which of the two views are shown.

import { redo, undo } from '@codemirror/commands'
import type { StateCommand } from '@codemirror/state'
import {
  Bold,
  Code,
  Columns2,
  Eye,
  Heading,
  Image,
  Italic,
  Link,
  List,
  ListChecks,
  ListOrdered,
  Minus,
  PenLine,
  Quote,
  Redo2,
  Search,
  Sigma,
  Sparkles,
  SquareCode,
  Strikethrough,
  Table,
  Undo2,
} from 'lucide-react'
import type { ReactNode } from 'react'
import { macShortcutsToWin } from '../../../common'
import { useStrings } from '../../../page/strings'
import { MenuButton, MenuItem, Toolbar, ToolbarButton, ToolbarGroup, ToolbarLine, ToolbarRoom } from '../../../page/ui'
import { FIND_STRINGS, useStore } from '../../shared'
import { insertBlock, insertLink, setHeading, toggleLines, toggleMark } from '../source/formats'
import { MARKDOWN_STRINGS, type MarkdownTextKey } from '../strings'
import type { Workbench } from '../workbench'

export type ViewMode = 'source' | 'both' | 'preview'

export interface FormatBarProps {
  /** Missing for a moment when the page begins. */
  workbench: Workbench | undefined
  mode: ViewMode
  onMode: (mode: ViewMode) => void
  onFind: () => void
  isAssistantOpen: boolean
  onAssistant: () => void
}

interface Format {
  label: MarkdownTextKey
  icon: ReactNode
  command: StateCommand
  shortcut?: string
}

const TEXT_FORMATS: Format[] = [
  { label: 'bold', icon: <Bold />, command: toggleMark('**'), shortcut: '⌘B' },
  { label: 'italic', icon: <Italic />, command: toggleMark('*'), shortcut: '⌘I' },
  { label: 'strike', icon: <Strikethrough />, command: toggleMark('~~') },
  { label: 'code', icon: <Code />, command: toggleMark('`') },
]
const LINE_FORMATS: Format[] = [
  { label: 'bulletList', icon: <List />, command: toggleLines('bullet') },
  { label: 'numberedList', icon: <ListOrdered />, command: toggleLines('number') },
  { label: 'taskList', icon: <ListChecks />, command: toggleLines('task') },
  { label: 'quote', icon: <Quote />, command: toggleLines('quote') },
]
const BLOCKS: Format[] = [
  { label: 'codeBlock', icon: <SquareCode />, command: insertBlock('```\n\0{}\0\n```') },
  { label: 'formula', icon: <Sigma />, command: insertBlock('$$\n\0{}\0\n$$') },
  { label: 'rule', icon: <Minus />, command: insertBlock('---') },
]
const HEADING_LEVELS = [1, 2, 3, 4]
const VIEWS: { mode: ViewMode; label: MarkdownTextKey; icon: ReactNode }[] = [
  { mode: 'source', label: 'textView', icon: <PenLine /> },
  { mode: 'both', label: 'splitView', icon: <Columns2 /> },
  { mode: 'preview', label: 'previewView', icon: <Eye /> },
]

export function FormatBar({ workbench, mode, onMode, onFind, isAssistantOpen, onAssistant }: FormatBarProps) {
  const t = useStrings(MARKDOWN_STRINGS)
  const isReading = mode === 'preview'
  const button = ({ label, icon, command, shortcut }: Format): ReactNode => (
    <ToolbarButton
      key={label}
      label={t(label)}
      icon={icon}
      shortcut={shortcut && macShortcutsToWin(shortcut)}
      disabled={isReading}
      onClick={() => workbench?.run(command)}
    />
  )
  const table = (): string => {
    const columns = [1, 2, 3].map(number => t('column', { number }))
    return `| \0${columns[0]}\0 | ${columns[1]} | ${columns[2]} |\n| --- | --- | --- |\n|  |  |  |\n|  |  |  |`
  }
  return (
    <Toolbar label={t('formatting')}>
      {workbench && <HistoryButtons workbench={workbench} isReading={isReading} />}
      <ToolbarLine />
      <MenuButton label={t('style')} button={<ToolbarButton label={t('style')} icon={<Heading />} disabled={isReading} />}>
        <MenuItem onPick={() => workbench?.run(setHeading(0))}>{t('plainText')}</MenuItem>
        {HEADING_LEVELS.map(level => (
          <MenuItem key={level} onPick={() => workbench?.run(setHeading(level))}>
            {t('heading', { level })}
          </MenuItem>
        ))}
      </MenuButton>
      <ToolbarGroup label={t('formatting')}>{TEXT_FORMATS.map(button)}</ToolbarGroup>
      <ToolbarLine />
      {LINE_FORMATS.map(button)}
      <ToolbarLine />
      {button({ label: 'link', icon: <Link />, command: insertLink(t('linkText')), shortcut: '⌘K' })}
      <ToolbarButton label={t('picture')} icon={<Image />} disabled={isReading} onClick={() => void workbench?.pickPicture()} />
      {button({ label: 'table', icon: <Table />, command: target => insertBlock(table())(target) })}
      {BLOCKS.map(button)}
      <ToolbarLine />
      <ToolbarButton label={useStrings(FIND_STRINGS)('find')} icon={<Search />} shortcut={macShortcutsToWin('⌘F')} onClick={onFind} />
      <ToolbarRoom />
      <ToolbarGroup label={t('view')}>
        {VIEWS.map(view => (
          <ToolbarButton
            key={view.mode}
            label={t(view.label)}
            icon={view.icon}
            isPressed={view.mode === mode}
            onClick={() => onMode(view.mode)}
          />
        ))}
      </ToolbarGroup>
      <ToolbarLine />
      <ToolbarButton label={t('assistant')} icon={<Sparkles />} isPressed={isAssistantOpen} onClick={onAssistant} />
    </Toolbar>
  )
}

function HistoryButtons({ workbench, isReading }: { workbench: Workbench; isReading: boolean }) {
  const t = useStrings(MARKDOWN_STRINGS)
  const { canUndo, canRedo } = useStore(workbench.store, state => ({ canUndo: state.canUndo, canRedo: state.canRedo }))
  return (
    <>
      <ToolbarButton
        label={t('undo')}
        icon={<Undo2 />}
        shortcut={macShortcutsToWin('⌘Z')}
        disabled={isReading || !canUndo}
        onClick={() => workbench.run(undo)}
      />
      <ToolbarButton
        label={t('redo')}
        icon={<Redo2 />}
        shortcut={macShortcutsToWin('⇧⌘Z')}
        disabled={isReading || !canRedo}
        onClick={() => workbench.run(redo)}
      />
    </>
  )
}
