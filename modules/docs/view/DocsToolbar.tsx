// The row of formats above the document.

import {
  AlignCenter,
  AlignJustify,
  AlignLeft,
  AlignRight,
  Baseline,
  Bold,
  Ellipsis,
  Highlighter,
  IndentDecrease,
  IndentIncrease,
  Italic,
  List,
  ListOrdered,
  ListTree,
  Plus,
  Redo2,
  Search,
  Sparkles,
  Underline,
  Undo2,
  UnfoldVertical,
} from 'lucide-react'
import { redoDepth, undoDepth } from 'prosemirror-history'
import { useMemo } from 'react'
import { useStrings } from '../../../page/strings'
import {
  Dropdown,
  MenuButton,
  MenuChoice,
  MenuItem,
  MenuLine,
  MenuSwitch,
  PopoverButton,
  Toolbar,
  ToolbarButton,
  ToolbarGroup,
  ToolbarLine,
  ToolbarRoom,
  type DropdownOption,
} from '../../../page/ui'
import { useStore } from '../../shared'
import type { ParagraphAttrs } from '../look/paragraph-look'
import { HIGHLIGHTS } from '../look/text-css'
import type { DocsEditor } from '../editing/editor'
import { selectedParagraphs, setAlignment, setLineSpacing, setStyle, toggleDirection } from '../editing/paragraph-format'
import { clearTextFormat, setColour, setFont, setTextFormat, shownFormat, toggleText } from '../editing/text-format'
import { DOCS_STRINGS } from '../strings'
import { ChangesMenu } from './ChangesMenu'
import { ColourPanel, TEXT_COLOURS } from './ColourPanel'
import { TableButton } from './TableButton'
import type { DocsActions } from './actions'

const SIZES = [8, 9, 10, 10.5, 11, 12, 14, 16, 18, 20, 24, 28, 36, 48, 72]
const LINE_SPACINGS = ['1', '1.15', '1.5', '2', '2.5']
const FONTS = ['Arial', 'Calibri', 'Cambria', 'Courier New', 'Garamond', 'Georgia', 'Times New Roman', 'Verdana']
const HIGHLIGHT_COLOURS = Object.entries(HIGHLIGHTS).map(([value, css]) => ({ value, css }))
const ALIGNMENTS = { left: AlignLeft, center: AlignCenter, right: AlignRight, justify: AlignJustify }

export interface DocsToolbarProps {
  editor: DocsEditor
  actions: DocsActions
  isAssistantOpen: boolean
}

export function DocsToolbar({ editor, actions, isAssistantOpen }: DocsToolbarProps) {
  const t = useStrings(DOCS_STRINGS)
  const now = useStore(editor, ({ state }) => {
    const text = shownFormat(state, editor.look)
    const paragraph = selectedParagraphs(state)[0]?.node
    const look = paragraph && editor.look.paragraph(paragraph.attrs as ParagraphAttrs)
    return {
      canUndo: undoDepth(state) > 0,
      canRedo: redoDepth(state) > 0,
      styleId: shownStyle(editor, paragraph?.attrs.styleId),
      font: text.fontAscii ?? text.font ?? '',
      size: (text.sizeHalfPoints ?? 20) / 2,
      bold: text.bold === true,
      italic: text.italic === true,
      underline: text.underline === true,
      colour: text.color,
      raised: text.vertAlign,
      highlight: text.highlight,
      align: look?.align === 'distribute' ? 'justify' : (look?.align ?? (look?.isRightToLeft ? 'right' : 'left')),
      isRightToLeft: look?.isRightToLeft ?? false,
      lineSpacing: String(paragraph?.attrs.format.lineSpacing ?? ''),
      list: editor.lists.sortAt(state),
    }
  })
  const { run } = actions
  const styles = useMemo(() => styleOptions(editor, t), [editor, t])
  const fonts = useMemo(() => fontOptions(editor), [editor])
  const AlignIcon = ALIGNMENTS[now.align]
  return (
    <Toolbar label={t('formatting')}>
      <ToolbarGroup label={t('undo')}>
        <ToolbarButton icon={<Undo2 />} label={t('undo')} shortcut="Ctrl+Z" disabled={!now.canUndo} onClick={actions.undo} />
        <ToolbarButton icon={<Redo2 />} label={t('redo')} shortcut="Ctrl+Y" disabled={!now.canRedo} onClick={actions.redo} />
      </ToolbarGroup>
      <ToolbarLine />
      <Dropdown
        className="style-choice"
        ariaLabel={t('style')}
        value={now.styleId}
        options={withOption(styles, now.styleId)}
        onPick={styleId => run(setStyle(styleId || null, editor.lists.ofStyle(styleId)))}
      />
      <Dropdown
        className="font-choice"
        ariaLabel={t('font')}
        value={now.font}
        options={withOption(fonts, now.font)}
        onPick={font => run(setFont(font))}
      />
      <Dropdown
        className="size-choice"
        ariaLabel={t('fontSize')}
        value={String(now.size)}
        options={withOption(
          SIZES.map(size => ({ value: String(size), label: String(size) })),
          String(now.size),
        ).toSorted((a, b) => Number(a.value) - Number(b.value))}
        onPick={size => run(setTextFormat({ sizeHalfPoints: Number(size) * 2 }))}
      />
      <ToolbarLine />
      <ToolbarGroup label={t('font')}>
        <ToolbarButton
          icon={<Bold />}
          label={t('bold')}
          shortcut="Ctrl+B"
          isPressed={now.bold}
          onClick={() => run(toggleText('bold', editor.look))}
        />
        <ToolbarButton
          icon={<Italic />}
          label={t('italic')}
          shortcut="Ctrl+I"
          isPressed={now.italic}
          onClick={() => run(toggleText('italic', editor.look))}
        />
        <ToolbarButton
          icon={<Underline />}
          label={t('underline')}
          shortcut="Ctrl+U"
          isPressed={now.underline}
          onClick={() => run(toggleText('underline', editor.look))}
        />
        <PopoverButton label={t('textColour')} button={<ToolbarButton icon={<Baseline />} label={t('textColour')} />}>
          {close => (
            <ColourPanel
              colours={TEXT_COLOURS}
              current={now.colour}
              noneLabel={t('automatic')}
              onPick={hex => (close(), run(setColour(hex)))}
            />
          )}
        </PopoverButton>
        <PopoverButton label={t('highlight')} button={<ToolbarButton icon={<Highlighter />} label={t('highlight')} />}>
          {close => (
            <ColourPanel
              colours={HIGHLIGHT_COLOURS}
              current={now.highlight}
              noneLabel={t('none')}
              onPick={name => (close(), run(setTextFormat({ highlight: name })))}
            />
          )}
        </PopoverButton>
      </ToolbarGroup>
      <ToolbarLine />
      <ToolbarGroup label={t('paragraph')}>
        <MenuButton label={t('alignment')} button={<ToolbarButton icon={<AlignIcon />} label={t('alignment')} />}>
          <MenuChoice
            value={now.align}
            options={[
              { value: 'left', label: t('alignLeft') },
              { value: 'center', label: t('alignCentre') },
              { value: 'right', label: t('alignRight') },
              { value: 'justify', label: t('justify') },
            ]}
            onPick={align => run(setAlignment(align, editor.look))}
          />
        </MenuButton>
        <MenuButton label={t('lineSpacing')} button={<ToolbarButton icon={<UnfoldVertical />} label={t('lineSpacing')} />}>
          <MenuChoice
            value={now.lineSpacing}
            options={LINE_SPACINGS.map(value => ({ value, label: value }))}
            onPick={value => run(setLineSpacing(Number(value)))}
          />
          <MenuLine />
          <MenuItem onPick={actions.openParagraph}>{t('paragraph')}…</MenuItem>
        </MenuButton>
        <ToolbarButton
          icon={<List />}
          label={t('bulletList')}
          isPressed={now.list === 'bullet'}
          onClick={() => run(editor.lists.toggle('bullet'))}
        />
        <ToolbarButton
          icon={<ListOrdered />}
          label={t('numberedList')}
          isPressed={now.list === 'ordered'}
          onClick={() => run(editor.lists.toggle('ordered'))}
        />
        <ToolbarButton
          icon={<ListTree />}
          label={t('clauses')}
          isPressed={now.list === 'legal'}
          onClick={() => run(editor.lists.toggle('legal'))}
        />
        <ToolbarButton icon={<IndentDecrease />} label={t('indentLess')} onClick={() => run(actions.indent(-1))} />
        <ToolbarButton icon={<IndentIncrease />} label={t('indentMore')} onClick={() => run(actions.indent(1))} />
      </ToolbarGroup>
      <ToolbarLine />
      <ToolbarGroup label={t('insert')}>
        <TableButton editor={editor} actions={actions} />
        <MenuButton label={t('insert')} button={<ToolbarButton icon={<Plus />} label={t('insert')} />}>
          <MenuItem onPick={actions.insertPicture}>{t('picture')}…</MenuItem>
          <MenuItem shortcut="Ctrl+K" onPick={actions.openLink}>
            {t('link')}…
          </MenuItem>
          <MenuItem onPick={actions.openComment}>{t('comment')}…</MenuItem>
          <MenuItem shortcut="Ctrl+Enter" onPick={actions.insertPageBreak}>
            {t('pageBreak')}
          </MenuItem>
        </MenuButton>
        <MenuButton label={t('more')} button={<ToolbarButton icon={<Ellipsis />} label={t('more')} />}>
          <MenuItem onPick={() => run(toggleText('strike', editor.look))}>{t('strike')}</MenuItem>
          {(['superscript', 'subscript'] as const).map(place => (
            <MenuSwitch
              key={place}
              isOn={now.raised === place}
              onSwitch={isOn => run(setTextFormat({ vertAlign: isOn ? place : undefined }))}
            >
              {t(place)}
            </MenuSwitch>
          ))}
          <MenuSwitch isOn={now.isRightToLeft} onSwitch={() => run(toggleDirection)}>
            {t('rightToLeft')}
          </MenuSwitch>
          <MenuLine />
          <MenuItem onPick={() => run(clearTextFormat)}>{t('clearFormatting')}</MenuItem>
        </MenuButton>
      </ToolbarGroup>
      <ToolbarRoom />
      <ChangesMenu editor={editor} run={run} />
      <ToolbarButton icon={<Search />} label={t('findAndReplace')} shortcut="Ctrl+F" onClick={actions.openFind} />
      <ToolbarButton icon={<Sparkles />} label={t('assistant')} isPressed={isAssistantOpen} onClick={actions.toggleAssistant} />
    </Toolbar>
  )
}

/** The default style stands for none. */
function shownStyle({ shown }: DocsEditor, styleId: string | null | undefined): string {
  return styleId && !shown.styles.get(styleId)?.isDefault ? styleId : ''
}

/** What is there must be shown, also when nobody would choose it. */
function withOption(options: readonly DropdownOption[], value: string): DropdownOption[] {
  return options.some(option => option.value === value) ? [...options] : [{ value, label: value }, ...options]
}

function styleOptions({ shown }: DocsEditor, t: (key: 'normalText' | 'heading', params?: { level: number }) => string): DropdownOption[] {
  const styles = [...shown.styles.values()].filter(style => style.type === 'paragraph' && !style.semiHidden && !style.isDefault)
  const headings = [...shown.headingStyleIds].toSorted(([a], [b]) => a - b).slice(0, 6)
  const others = styles.filter(style => style.qFormat && !style.headingLevel && !/^toc /i.test(style.name)).slice(0, 20)
  return [
    { value: '', label: t('normalText') },
    ...headings.map(([level, value]) => ({ value, label: t('heading', { level }) })),
    ...others.map(({ styleId, name }) => ({ value: styleId, label: name.replace(/^./, letter => letter.toUpperCase()) })),
  ]
}

function fontOptions({ shown }: DocsEditor): DropdownOption[] {
  const named = (shown.fontTable ?? []).map(font => font.name).filter(name => !/symbol|wingdings|webdings/i.test(name))
  return [...new Set([...named, ...FONTS])]
    .toSorted()
    .map(name => ({ value: name, label: name, render: <span style={{ fontFamily: `'${name}'` }}>{name}</span> }))
}
