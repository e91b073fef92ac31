// What the Markdown editor can do.

import { redo, undo } from '@codemirror/commands'
import type { StateCommand } from '@codemirror/state'
import {
  Bold,
  Code,
  Columns2,
  Eye,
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
import { commandsOf, type CommandRow } from '../../editor'
import { insertBlock, insertLink, setHeading, toggleQuote } from '../source/formats'
import { toggleMark } from '../source/marks'
import { toggleList } from '../source/toggle-list'
import { MARKDOWN_STRINGS, type MarkdownTextKey } from '../strings'
import type { ViewMode, Workbench, WorkbenchState } from '../workbench'

/**
 * Follows from what markdownCommands returns, so a row added or renamed there changes this type
 * with it.
 */
export type MarkdownCommands = ReturnType<typeof markdownCommands>

type Row = CommandRow<MarkdownTextKey, WorkbenchState>

/**
 * Builds the rows once; their run, isUsable and isOn look at the workbench or the store only when
 * they are called.
 */
export function markdownCommands(workbench: Workbench) {
  const { store, texts } = workbench
  /** Nobody writes where nobody can see it. */
  const write = (text: MarkdownTextKey, icon: ReactNode, command: StateCommand, more: Partial<Row> = {}): Row => ({
    text,
    icon,
    // Workbench.run ignores the command until the document is open, and gives the focus back to
    // the source afterwards.
    run: () => workbench.run(command),
    // Stands before the spread of more, so that a row can bring its own isUsable, as undo and redo
    // do.
    isUsable: now => now.mode !== 'preview',
    ...more,
  })
  // The three modes exclude each other, so one of the rows made here is on at a time.
  const show = (text: MarkdownTextKey, icon: ReactNode, mode: ViewMode): Row => ({
    text,
    icon,
    run: () => store.change({ mode }),
    isOn: now => now.mode === mode,
  })
  // Called when the user asks for the table, not when the rows are built, so the headings come
  // from the texts that hold at that moment.
  const table = (): string => {
    const columns = [1, 2, 3].map(number => texts()('column', { number }))
    return `| \0${columns[0]}\0 | ${columns[1]} | ${columns[2]} |\n| --- | --- | --- |\n|  |  |  |\n|  |  |  |`
  }
  // Takes the place of the isUsable from write, so it has to repeat the test for the preview;
  // without it Undo could change a text that is out of sight.
  const canUndo = (now: WorkbenchState): boolean => now.mode !== 'preview' && now.canUndo
  const canRedo = (now: WorkbenchState): boolean => now.mode !== 'preview' && now.canRedo
  // Link and table wrap their command in a function, so that their texts are fetched on each run.
  // Picture replaces the run that it gets from write: choosing a file takes time, while a
  // StateCommand has to answer at once with true or false.
  return commandsOf(MARKDOWN_STRINGS, store, {
    undo: write('undo', <Undo2 />, undo, { shortcut: 'Control+Z', isUsable: canUndo }),
    redo: write('redo', <Redo2 />, redo, { shortcut: ['Control+Shift+Z', 'Control+Y'], isUsable: canRedo }),
    find: { text: 'findAndReplace', icon: <Search />, shortcut: ['Control+F', 'Control+H'], run: () => workbench.find() },

    plain: write('plainText', undefined, setHeading(0)),
    heading1: write('heading', undefined, setHeading(1), { params: { level: 1 } }),
    heading2: write('heading', undefined, setHeading(2), { params: { level: 2 } }),
    heading3: write('heading', undefined, setHeading(3), { params: { level: 3 } }),
    heading4: write('heading', undefined, setHeading(4), { params: { level: 4 } }),

    bold: write('bold', <Bold />, toggleMark('**'), { shortcut: 'Control+B' }),
    italic: write('italic', <Italic />, toggleMark('*'), { shortcut: 'Control+I' }),
    strike: write('strike', <Strikethrough />, toggleMark('~~')),
    code: write('code', <Code />, toggleMark('`')),

    bullets: write('bulletList', <List />, toggleList('bullet')),
    numbers: write('numberedList', <ListOrdered />, toggleList('number')),
    tasks: write('taskList', <ListChecks />, toggleList('task')),
    quote: write('quote', <Quote />, toggleQuote),

    link: write('link', <Link />, target => insertLink(texts()('linkText'))(target), { shortcut: 'Control+K' }),
    picture: { ...write('picture', <Image />, () => false, { asksMore: true }), run: () => void workbench.pickPicture() },
    table: write('table', <Table />, target => insertBlock(table())(target)),
    codeBlock: write('codeBlock', <SquareCode />, insertBlock('```\n\0\0\n```')),
    formula: write('formula', <Sigma />, insertBlock('$$\n\0\0\n$$')),
    rule: write('rule', <Minus />, insertBlock('---')),

    source: show('textView', <PenLine />, 'source'),
    both: show('splitView', <Columns2 />, 'both'),
    preview: show('previewView', <Eye />, 'preview'),
    assistant: {
      text: 'assistant',
      icon: <Sparkles />,
      // Reads the snapshot at the moment of the call; a value kept from building the rows could
      // not switch back.
      run: () => store.change({ isAssistantOpen: !store.snapshot.isAssistantOpen }),
      isOn: now => now.isAssistantOpen,
    },
  })
}
