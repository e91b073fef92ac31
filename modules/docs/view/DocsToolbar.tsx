// The row of formats above the document.

import { AlignCenter, AlignJustify, AlignLeft, AlignRight, Baseline, Highlighter, UnfoldVertical } from 'lucide-react'
import { useMemo } from 'react'
import { useStrings } from '../../../page/strings'
import {
  ColourPalette,
  MenuButton,
  MenuChoice,
  MenuLine,
  PopoverButton,
  ToolbarButton,
  ToolbarDropdown,
  ToolbarGroup,
  ToolbarRoom,
} from '../../../page/ui'
import { CommandButton, CommandItem, HistoryButtons, fontOptions, sizeOptions, useStore, type Observed } from '../../editor'
import type { DocsEditor } from '../editing/editor'
import { setLineSpacing } from '../editing/paragraph-format'
import { setColour, setFont, setTextFormat } from '../editing/text-format'
import { DOCS_STRINGS } from '../strings'
import { InsertMenu } from './InsertMenu'
import { TableButton } from './TableButton'
import type { DocsActions } from '../desk/actions'
import { HIGHLIGHT_COLOURS, SIZES, TEXT_COLOURS, fontsOf, lineSpacings, useStyles } from '../desk/choices'
import type { DocsCommands } from '../desk/commands'
import type { FormatHere } from '../desk/format-here'

/**
 * Keyed by the values of align in the format, so the menu's button can show the alignment at the
 * cursor. A value without an icon here would leave React an undefined component to render, which
 * throws.
 */
const ALIGNMENTS = { left: AlignLeft, center: AlignCenter, right: AlignRight, justify: AlignJustify }

/**
 * The toolbar names just the parts of the desk it uses. The page spreads the whole desk into it,
 * so a part added here must exist there under the same name.
 */
export interface DocsToolbarProps {
  editor: DocsEditor
  actions: DocsActions
  commands: DocsCommands
  /**
   * Something to subscribe to, not the format itself: what holds at the selection is read from its
   * snapshot.
   */
  format: Observed<FormatHere>
}

/**
 * Controls get their state in two ways. Dropdowns, palettes and line spacing read the format and
 * send a change through run, while the command buttons and items are handed a command and nothing
 * else. A control of the first sort has to look at canEdit itself to be disabled; one of the
 * second sort leaves that to its command.
 */
export function DocsToolbar({ editor, actions, commands, format }: DocsToolbarProps) {
  const t = useStrings(DOCS_STRINGS)
  // Takes the whole snapshot, since nearly every field is used below. A missing colour or
  // highlight is turned into null for the palettes, which marks that none is set.
  const now = useStore(format, snapshot => snapshot)
  // Taken off actions and called alone, so run must not depend on this.
  const { run } = actions
  // The present style is passed along with the editor and the words. When one is picked, an empty
  // id is turned into null before setStyle gets it, and the change goes through editor.lists and
  // not through a plain text format.
  const styles = useStyles(editor, t, now.styleId)
  // Kept for as long as the editor is the same, so moving the cursor doesn't gather the fonts
  // again. The font at the cursor is given to fontOptions separately, as it changes with the
  // selection.
  const fonts = useMemo(() => fontsOf(editor), [editor])
  // The capital letter matters: JSX takes a lower-case name for an HTML tag, not for a component
  // held in a variable.
  const AlignIcon = ALIGNMENTS[now.align]
  // Sizes are shown in points but stored in half points, so a pick of 10.5 is sent as 21 and 12 as
  // 24. In the palettes the comma runs two calls in one handler, first close and then the change.
  // Choosing none sends undefined, which stands for no colour or highlight of its own. The text
  // palette also takes colours outside its list through onPickOther; the highlight palette has no
  // such handler and offers its fixed set.
  return (
    <>
      <HistoryButtons undo={commands.undo} redo={commands.redo} />
      <ToolbarGroup label={t('style')}>
        <ToolbarDropdown
          className="style-choice"
          ariaLabel={t('style')}
          disabled={!now.canEdit}
          value={now.styleId}
          options={styles}
          onPick={styleId => run(editor.lists.setStyle(styleId || null))}
        />
        <ToolbarDropdown
          className="font-choice"
          ariaLabel={t('font')}
          disabled={!now.canEdit}
          value={now.font}
          options={fontOptions(now.font, fonts)}
          onPick={font => run(setFont(font))}
        />
        <ToolbarDropdown
          className="size-choice"
          ariaLabel={t('fontSize')}
          disabled={!now.canEdit}
          value={String(now.size)}
          options={sizeOptions(SIZES, String(now.size))}
          onPick={size => run(setTextFormat({ sizeHalfPoints: Number(size) * 2 }))}
        />
      </ToolbarGroup>
      <ToolbarGroup label={t('font')}>
        <CommandButton command={commands.bold} />
        <CommandButton command={commands.italic} />
        <CommandButton command={commands.underline} />
        <PopoverButton
          label={t('textColour')}
          button={<ToolbarButton icon={<Baseline />} label={t('textColour')} disabled={!now.canEdit} />}
        >
          {close => (
            <ColourPalette
              groups={[{ label: t('textColour'), columns: 8, colours: TEXT_COLOURS }]}
              current={now.colour ?? null}
              none={{ label: t('automatic'), css: '#000000', onPick: () => (close(), run(setColour(undefined))) }}
              onPick={hex => (close(), run(setColour(hex)))}
              onPickOther={hex => (close(), run(setColour(hex)))}
            />
          )}
        </PopoverButton>
        <PopoverButton
          label={t('highlight')}
          button={<ToolbarButton icon={<Highlighter />} label={t('highlight')} disabled={!now.canEdit} />}
        >
          {close => (
            <ColourPalette
              groups={[{ label: t('highlight'), columns: 8, colours: HIGHLIGHT_COLOURS }]}
              current={now.highlight ?? null}
              none={{ label: t('none'), onPick: () => (close(), run(setTextFormat({ highlight: undefined }))) }}
              onPick={highlight => (close(), run(setTextFormat({ highlight })))}
            />
          )}
        </PopoverButton>
      </ToolbarGroup>
      <ToolbarGroup label={t('paragraph')} folds={1}>
        <MenuButton label={t('alignment')} button={<ToolbarButton icon={<AlignIcon />} label={t('alignment')} disabled={!now.canEdit} />}>
          <CommandItem command={commands['align-left']} />
          <CommandItem command={commands['align-center']} />
          <CommandItem command={commands['align-right']} />
          <CommandItem command={commands['align-justify']} />
        </MenuButton>
        <MenuButton
          label={t('lineSpacing')}
          button={<ToolbarButton icon={<UnfoldVertical />} label={t('lineSpacing')} disabled={!now.canEdit} />}
        >
          <MenuChoice value={now.lineSpacing} options={lineSpacings()} onPick={value => run(setLineSpacing(Number(value)))} />
          <MenuLine />
          <CommandItem command={commands['paragraph-dialog']} />
        </MenuButton>
        <CommandButton command={commands.bullets} />
        <CommandButton command={commands.numbers} />
      </ToolbarGroup>
      <ToolbarGroup label={t('clauses')} folds={2} isJoined>
        <CommandButton command={commands.clauses} />
      </ToolbarGroup>
      <ToolbarGroup label={t('indentMore')} folds={1} isJoined>
        <CommandButton command={commands['indent-less']} />
        <CommandButton command={commands['indent-more']} />
      </ToolbarGroup>
      <ToolbarGroup label={t('insert')}>
        <TableButton actions={actions} commands={commands} format={format} />
        <InsertMenu commands={commands} />
      </ToolbarGroup>
      <ToolbarGroup label={t('more')} folds={0}>
        <CommandButton command={commands.strike} />
        <CommandButton command={commands.superscript} />
        <CommandButton command={commands.subscript} />
        <CommandButton command={commands['right-to-left']} />
        <CommandButton command={commands['clear-format']} />
      </ToolbarGroup>
      <ToolbarRoom />
      <ToolbarGroup label={t('more')}>
        <CommandButton command={commands.review} hasWord />
        <CommandButton command={commands.find} />
        <CommandButton command={commands['toggle-format']} />
        <CommandButton command={commands['toggle-ai']} />
      </ToolbarGroup>
    </>
  )
}
