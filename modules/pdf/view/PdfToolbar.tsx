// Panels of the left side, undo, tools, more, panels of the right side.

import { ArrowUpRight, Circle, Minus, Pencil, Square } from 'lucide-react'
import { useLayoutEffect, type ReactNode } from 'react'
import { useStrings } from '../../../page/strings'
import { MenuButton, PopoverButton, Segments, Submenu, ToolbarButton, ToolbarGroup, ToolbarRoom, MenuItem } from '../../../page/ui'
import { CommandButton, CommandItem, HistoryButtons, useStore } from '../../editor'
import { PDF_STRINGS, type PdfKey } from '../strings'
import type { PdfCommands } from '../commands/commands'
import { cssColor } from '../desk/css-color'
import type { PdfDesk } from '../desk/desk'
import { takeStamp } from '../drawings/insert-picture'
import { HighlightColors, LineWidths, PenPalette } from '../marks/looks'
import type { PenTool } from '../desk/tools'

/**
 * These are keys, not words: the translated text is both the menu label and what takeStamp
 * receives, so a stamp reads in the language of the interface.
 */
const STAMPS: readonly PdfKey[] = ['stampDraft', 'stampConfidential', 'stampCopy', 'stampOriginal', 'stampApproved']

/** Below each other, since each needs its words. */
const MORE = ['properties', 'export-word', 'export-powerpoint', 'export-excel', 'print', 'back', 'shortcuts'] as const

/**
 * Arranges the commands in groups; each button takes its action from the command it is given. The
 * exceptions are the popovers and menus, which open choices and therefore have to look after their
 * own disabled state. The entries of MORE each get a group of their own, so that they can fold one
 * by one rather than together.
 */
export function PdfToolbar({ desk, commands }: { desk: PdfDesk; commands: PdfCommands }) {
  const t = useStrings(PDF_STRINGS)
  // Needed for the buttons that merely open a menu or popover: no command stands behind them to
  // say whether they may be used on a protected file.
  const isProtected = desk.pdf.isProtected
  // Read separately from the other settings, so the toolbar follows just this one value of the
  // view.
  const highlightColor = useStore(desk.view, state => state.highlightColor)
  // The chosen colour goes to the root element as a custom property, where style rules anywhere in
  // the document can use it. A layout effect sets it before the browser paints, so the old colour
  // does not flash after a pick.
  useLayoutEffect(() => document.documentElement.style.setProperty('--pdf-highlight', cssColor(highlightColor)), [highlightColor])
  return (
    <>
      <ToolbarGroup label={t('pages')}>
        <CommandButton command={commands.pages} hasWord />
        <CommandButton command={commands.outline} />
      </ToolbarGroup>
      <HistoryButtons undo={commands.undo} redo={commands.redo} />
      <ToolbarGroup label={t('mark')}>
        <CommandButton command={commands.select} />
        <CommandButton command={commands.highlight} />
        <PopoverButton
          label={t('highlightColour')}
          button={<ToolbarButton className="pdf-more" icon={<span />} label={t('highlightColour')} disabled={isProtected} />}
        >
          {close => <HighlightColors desk={desk} onPick={close} />}
        </PopoverButton>
        <CommandButton command={commands.underline} />
        <CommandButton command={commands.strike} />
        <CommandButton command={commands.note} />
        <CommandButton command={commands.pen} />
        <PopoverButton
          label={t('penLook')}
          button={<ToolbarButton className="pdf-more" icon={<span />} label={t('penLook')} disabled={isProtected} />}
        >
          {() => <PenLook desk={desk} />}
        </PopoverButton>
      </ToolbarGroup>
      <ToolbarGroup label={t('fillIn')} folds={2}>
        <CommandButton command={commands.text} hasWord />
        <MenuButton button={<ToolbarButton className="pdf-more" icon={<span />} label={t('ticks')} disabled={isProtected} />}>
          <CommandItem command={commands.text} />
          <CommandItem command={commands.tick} />
          <CommandItem command={commands.cross} />
        </MenuButton>
        <CommandButton command={commands.sign} hasWord />
        <CommandButton command={commands['edit-page']} hasWord />
      </ToolbarGroup>
      <ToolbarGroup label={t('insert')} folds={1}>
        <MenuButton button={<ToolbarButton icon={commands['insert-picture'].icon} label={t('insert')} disabled={isProtected} />}>
          <CommandItem command={commands['insert-picture']} />
          <Submenu label={t('stamp')}>
            {STAMPS.map(word => (
              <MenuItem key={word} onPick={() => void takeStamp(desk, t(word))}>
                {t(word)}
              </MenuItem>
            ))}
          </Submenu>
          <CommandItem command={commands['insert-blank']} />
          <CommandItem command={commands['insert-file']} />
        </MenuButton>
      </ToolbarGroup>
      {MORE.map(name => (
        <ToolbarGroup key={name} label={t('more')} folds={0}>
          <CommandButton command={commands[name]} hasWord />
        </ToolbarGroup>
      ))}
      <ToolbarRoom />
      <ToolbarGroup label={t('find')}>
        <CommandButton command={commands.comments} />
        <CommandButton command={commands.find} />
        <CommandButton command={commands.assistant} />
      </ToolbarGroup>
    </>
  )
}

/** What the pen draws, in which colour and how thick. */
function PenLook({ desk: { view } }: { desk: PdfDesk }) {
  const t = useStrings(PDF_STRINGS)
  // All three values live in the view store, so they outlast the popover, which builds this
  // component when it is opened. A pick writes to the store and the new value comes back through
  // this selector.
  const { penTool, penColor, penWidthPt } = useStore(view, state => ({
    penTool: state.penTool,
    penColor: state.penColor,
    penWidthPt: state.penWidthPt,
  }))
  // Each row holds the tool, the key of its label and its icon. The satisfies clause checks tools
  // and keys against their types while as const keeps the literal values, so onPick receives a
  // PenTool rather than any string. Picking a shape sets both penTool, which is remembered for the
  // pen, and tool, which takes it up at once: choosing the arrow means the next stroke can be an
  // arrow without another click. Colour and width leave the current tool as it is.
  const options = (
    [
      ['ink', 'pen', <Pencil key="ink" />],
      ['line', 'line', <Minus key="line" />],
      ['arrow', 'arrow', <ArrowUpRight key="arrow" />],
      ['rect', 'rectangle', <Square key="rect" />],
      ['ellipse', 'ellipse', <Circle key="ellipse" />],
    ] as const satisfies readonly (readonly [PenTool, PdfKey, ReactNode])[]
  ).map(([value, text, icon]) => ({ value, label: t(text), icon }))
  return (
    <div className="pdf-pen-look">
      <Segments label={t('pen')} value={penTool} options={options} onPick={tool => view.change({ penTool: tool, tool })} />
      <PenPalette color={penColor} onPick={color => view.change({ penColor: color })} />
      <LineWidths widthPt={penWidthPt} onPick={widthPt => view.change({ penWidthPt: widthPt })} />
    </div>
  )
}
