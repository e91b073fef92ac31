// The row of formats above the cells.

import { AlignLeft, AlignCenter, AlignRight, Baseline, Grid2x2, ListFilter, PaintBucket } from 'lucide-react'
import { useMemo } from 'react'
import { useStrings } from '../../../page/strings'
import {
  ColourPalette,
  MenuButton,
  MenuItem,
  MenuLine,
  PopoverButton,
  ToolbarButton,
  ToolbarDropdown,
  ToolbarGroup,
  ToolbarRoom,
} from '../../../page/ui'
import { CommandButton, CommandItem, HistoryButtons, fontOptions, sizeOptions, useStore } from '../../editor'
import { applyStyle, setBorders, type BorderChoice } from '../editing/formats'
import { sortSelection } from '../editing/sort'
import type { PartFormat } from '../entry/partial-formats'
import { DataItems, InsertItems, SheetItems } from './menus'
import { SHEETS_STRINGS, type SheetsKey } from '../strings'
import type { SheetsCommands } from './commands'
import type { Desk } from '../desk/desk'
import { kindOfFormat, numberFormats } from '../features/cell-format/number-formats'
import { usePalette } from '../features/theme/theme-palette'

/**
 * Draws the toolbar from two sources: the style in the desk's format store, which fills the
 * dropdowns and marks the present colour, and the commands, which bring their own buttons. Picks
 * of font, size, colour, fill and number format go through apply, which offers a change of font to
 * the open entry first and otherwise commits the entry and styles the cells. Borders and sorting
 * are done in a turn of their own without apply. The dropdowns and colour buttons are disabled
 * while isDrawing holds.
 */
const SIZES = [8, 9, 10, 11, 12, 14, 16, 18, 20, 24, 28, 36, 48, 72]
const ALIGNMENTS = { left: AlignLeft, center: AlignCenter, right: AlignRight }
/**
 * Pairs in the order of the menu. The first part is handed to setBorders together with a thin
 * line, the second is the key of the label.
 */
const BORDERS: [BorderChoice, SheetsKey][] = [
  ['all', 'bordersAll'],
  ['outer', 'aroundSelection'],
  ['inner', 'bordersInner'],
  ['none', 'bordersNone'],
  ['top', 'borderTop'],
  ['bottom', 'borderBottom'],
  ['left', 'borderLeft'],
  ['right', 'borderRight'],
]

/**
 * The handlers of both colour palettes call close before apply, so the focus that apply gives to
 * the entry comes after the popover has been told to close. For other colours the palette hands
 * over a hex value to which the # is added here: ff8800 becomes #ff8800.
 */
export function SheetsToolbar({ desk, commands }: { desk: Desk; commands: SheetsCommands }) {
  const t = useStrings(SHEETS_STRINGS)
  const { editor, entry, format, turns } = desk
  // The style is the source of what the controls show, and picking something does not set it here:
  // the new value appears once the store has it. isDrawing is passed only to the controls written
  // out below; command buttons do not get it from here, and the insert, data and sheet menus stay
  // open to use.
  const { style, isDrawing } = useStore(format, snapshot => snapshot)
  const palette = usePalette(editor)
  // The list serves three ends: the options of the dropdown, the kind of the present format, and
  // the code for a picked option. It is built again only if the editor or t changes.
  const formats = useMemo(() => numberFormats(editor, t), [editor, t])
  const apply = (change: Parameters<typeof applyStyle>[1]): void => {
    const { fontColor, fontFamily, fontSize } = change
    // The test is against undefined and not for truth, because a fontColor of null is a change as
    // well: it means the automatic colour.
    const ofFont = fontColor !== undefined || fontFamily !== undefined || fontSize !== undefined
    // Only what the change names gets a key. A size of 14 gives { size: 14 }, whereas the
    // automatic colour gives { color: undefined }: the key is there without a value, so that
    // taking a colour away can be told from not touching it.
    const part: PartFormat = {
      ...(fontColor !== undefined && { color: fontColor ?? undefined }),
      ...(fontFamily && { family: fontFamily }),
      ...(fontSize && { size: fontSize }),
    }
    // formatPart is asked only about changes of the font. If it gives true, the text being written
    // has taken the change and the cells are left alone. Otherwise the entry is committed before
    // the cells are styled, and a refused commit leaves them as they were. A fill of #ffff00 skips
    // the first question and goes straight to the commit.
    if (!(ofFont && entry.formatPart(() => part)) && entry.commit()) turns.take(() => applyStyle(editor, change))
    // The dropdown or palette had the focus. It goes back to the entry in every case, also when
    // the change was refused, so that typing goes on in the cells.
    entry.focus()
  }
  // A format that is not in the list has the kind 'other'. The dropdown then gets one more option
  // of that name, as its value would otherwise have no option to match; for known formats the
  // option is left out.
  const kind = kindOfFormat(style.numberFormat, formats)
  // The cast only satisfies the type check. At run time the alignment can be undefined or one
  // without an icon here, such as 'justify'; the lookup then gives undefined and the icon for left
  // is used.
  const AlignIcon = ALIGNMENTS[style.horizontalAlignment as 'left'] ?? AlignLeft
  // Stands in when the style names no font, so that the dropdown is not blank. Nothing is written
  // to the cells by this.
  const font = style.fontFamily ?? 'Calibri'
  // The dropdown works with strings, so 11 becomes '11' here and onPick turns the picked one back
  // into a number. The size is also handed to sizeOptions, along with the fixed list, since cells
  // may have one such as 13 that is not in it.
  const size = String(style.fontSize ?? 11)
  return (
    <>
      <HistoryButtons undo={commands.undo} redo={commands.redo} />
      <ToolbarGroup label={t('font')} folds={3}>
        <ToolbarDropdown
          className="sheets-font"
          ariaLabel={t('font')}
          value={font}
          disabled={isDrawing}
          options={fontOptions(font)}
          onPick={fontFamily => apply({ fontFamily })}
        />
        <ToolbarDropdown
          className="sheets-size"
          ariaLabel={t('fontSize')}
          value={size}
          disabled={isDrawing}
          options={sizeOptions(SIZES, size)}
          onPick={fontSize => apply({ fontSize: Number(fontSize) })}
        />
      </ToolbarGroup>
      <ToolbarGroup label={t('formatting')}>
        <CommandButton command={commands.bold} />
        <CommandButton command={commands.italic} />
        <CommandButton command={commands.underline} />
        <PopoverButton label={t('textColour')} button={<ToolbarButton icon={<Baseline />} label={t('textColour')} disabled={isDrawing} />}>
          {close => (
            <ColourPalette
              groups={palette}
              current={style.fontColor?.toLowerCase() ?? null}
              none={{ label: t('automatic'), onPick: () => (close(), apply({ fontColor: null })) }}
              onPick={fontColor => (close(), apply({ fontColor }))}
              onPickOther={hex => (close(), apply({ fontColor: `#${hex}` }))}
            />
          )}
        </PopoverButton>
        <PopoverButton
          label={t('fillColour')}
          button={<ToolbarButton icon={<PaintBucket />} label={t('fillColour')} disabled={isDrawing} />}
        >
          {close => (
            <ColourPalette
              groups={palette}
              current={style.fillColor?.toLowerCase() ?? null}
              none={{ label: t('noFill'), onPick: () => (close(), apply({ fillColor: null })) }}
              onPick={fillColor => (close(), apply({ fillColor }))}
              onPickOther={hex => (close(), apply({ fillColor: `#${hex}` }))}
            />
          )}
        </PopoverButton>
      </ToolbarGroup>
      <ToolbarGroup label={t('borders')} folds={1} isJoined>
        <MenuButton label={t('borders')} button={<ToolbarButton icon={<Grid2x2 />} label={t('borders')} disabled={isDrawing} />}>
          {BORDERS.map(([choice, key]) => (
            <MenuItem key={choice} onPick={() => turns.take(() => setBorders(editor, choice, { style: 'thin' }))}>
              {t(key)}
            </MenuItem>
          ))}
        </MenuButton>
      </ToolbarGroup>
      <ToolbarGroup label={t('alignment')} folds={2}>
        <MenuButton label={t('alignment')} button={<ToolbarButton icon={<AlignIcon />} label={t('alignment')} disabled={isDrawing} />}>
          <CommandItem command={commands['align-left']} />
          <CommandItem command={commands['align-center']} />
          <CommandItem command={commands['align-right']} />
        </MenuButton>
      </ToolbarGroup>
      <ToolbarGroup label={t('mergeCells')} folds={1} isJoined>
        <CommandButton command={commands.wrap} />
        <CommandButton command={commands.merge} />
      </ToolbarGroup>
      <ToolbarGroup label={t('numberFormat')} folds={2}>
        <ToolbarDropdown
          className="sheets-number-format"
          ariaLabel={t('numberFormat')}
          value={kind}
          disabled={isDrawing}
          options={kind === 'other' ? [...formats, { value: 'other', label: t('otherFormat') }] : formats}
          onPick={picked => apply({ numberFormat: formats.find(one => one.value === picked)?.code ?? 'General' })}
        />
      </ToolbarGroup>
      <ToolbarGroup label={t('fewerDecimals')} folds={1} isJoined>
        <CommandButton command={commands['fewer-decimals']} />
        <CommandButton command={commands['more-decimals']} />
      </ToolbarGroup>
      <ToolbarGroup label={t('data')}>
        <CommandButton command={commands.sum} />
        <MenuButton
          label={t('sortAndFilter')}
          button={<ToolbarButton icon={<ListFilter />} label={t('sortAndFilter')} disabled={isDrawing} />}
        >
          <MenuItem onPick={() => turns.take(() => sortSelection(editor, false))}>{t('sortUp')}</MenuItem>
          <MenuItem onPick={() => turns.take(() => sortSelection(editor, true))}>{t('sortDown')}</MenuItem>
          <MenuLine />
          <CommandItem command={commands.filter} />
        </MenuButton>
      </ToolbarGroup>
      <ToolbarGroup label={t('sheet')}>
        <MenuButton label={t('insert')} button={<ToolbarButton label={t('insert')} />}>
          <InsertItems commands={commands} desk={desk} />
        </MenuButton>
        <MenuButton label={t('data')} button={<ToolbarButton label={t('data')} />}>
          <DataItems commands={commands} />
        </MenuButton>
        <MenuButton label={t('sheet')} button={<ToolbarButton label={t('sheet')} />}>
          <CommandItem command={commands.freeze} />
          <CommandItem command={commands['freeze-first-row']} />
          <CommandItem command={commands.unfreeze} />
          <MenuLine />
          <CommandItem command={commands.gridlines} />
          <CommandItem command={commands.headings} />
          <CommandItem command={commands['show-formulas']} />
          <SheetItems commands={commands} />
        </MenuButton>
      </ToolbarGroup>
      <ToolbarRoom />
      <ToolbarGroup label={t('more')}>
        <CommandButton command={commands.find} />
        <CommandButton command={commands.format} />
        <CommandButton command={commands['toggle-ai']} />
      </ToolbarGroup>
    </>
  )
}
