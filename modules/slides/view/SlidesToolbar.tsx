// The row of tools above the slide.

import { Baseline, ChartColumn, LayoutTemplate, Shapes, Table } from 'lucide-react'
import { useState } from 'react'
import type { OfferedLayout } from '../../../main/hosts/slides/channels'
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
import {
  CommandButton,
  CommandItem,
  HistoryButtons,
  ShapeTable,
  TableSizePanel,
  USUAL_FONTS,
  fontOptions,
  sizeOptions,
  useStore,
} from '../../editor'
import { insertChart, insertTable } from '../editing/inserting'
import { fullLayoutName } from '../deck/layout-names'
import { addSameSlide, addSlide } from '../deck/slide-edits'
import { setLook } from '../editing/text-formats'
import { SLIDES_STRINGS, type SlidesKey } from '../strings'
import { CHART_KINDS } from '../editing/chart-kinds'
import type { SlidesCommands } from '../commands/commands'
import type { InsertTool, SlidesDesk } from '../desk/desk'
import { slidePalette } from '../panel/palette'
import { LayoutPicture } from '../shown/LayoutPicture'
import { useFonts } from './use-fonts'

/**
 * The sizes on offer, from small to large. The text may have a size that is not among them, say
 * 13, so FontTools hands the present size to sizeOptions as well.
 */
const SIZES = [8, 10, 12, 14, 16, 18, 20, 24, 28, 32, 36, 40, 44, 54, 60, 72, 96]
/** With what their buttons show. */
const LINES: [string, SlidesKey, string][] = [
  ['line', 'straightLine', 'M2 18L24 2'],
  ['lineArrow', 'arrow', 'M2 18L24 2M17 3L24 2L22 9'],
  ['lineArrowDouble', 'arrowBoth', 'M2 18L24 2M17 3L24 2L22 9M4 11L2 18L9 17'],
  ['lineBent', 'elbow', 'M2 18H13V2H24'],
  ['lineCurved', 'curve', 'M2 18C22 18 4 2 24 2'],
]

/** In the place of a font's name. */
const GET_FONTS = '…'

interface ToolbarProps {
  desk: SlidesDesk
  commands: SlidesCommands
}

/**
 * Most buttons are commands, which bring their own behaviour. What is decided here is the choice
 * of a tool for shapes and lines and the insertion of tables and charts. A chosen tool inserts
 * nothing yet: it is written to the canvas store, and read back from there to show the button as
 * pressed.
 */
export function SlidesToolbar({ desk, commands }: ToolbarProps) {
  const t = useStrings(SLIDES_STRINGS)
  const { editor, canvas, text } = desk
  // Also false while the layouts are edited, even if a slide is still set. That disables the
  // buttons for shapes, tables, charts and the show.
  const hasSlide = useStore(editor.store, ({ slideId, parts }) => slideId !== undefined && !parts)
  // The button for shapes is pressed for a line and for any shape but the text box. The text box
  // is a tool of the kind shape too, but has a button of its own.
  const tool = useStore(canvas, snapshot => snapshot.tool)
  // Gives back a handler instead of acting at once. A line's button takes it as its onClick, while
  // the table of shapes calls it immediately with the shape just picked.
  const use = (next: InsertTool, close: () => void) => () => {
    close()
    // The text being written is closed before the tool changes, so that the canvas does not get a
    // new tool with a text still open.
    text.close()
    canvas.change({ tool: next })
  }
  return (
    <>
      <HistoryButtons undo={commands.undo} redo={commands.redo} />
      <ToolbarGroup label={t('slide')}>
        <CommandButton command={commands['new-slide']} hasWord />
        <LayoutsButton desk={desk} />
      </ToolbarGroup>
      <ToolbarGroup label={t('insert')}>
        <CommandButton command={commands['text-box']} />
        <PopoverButton
          label={t('shape')}
          button={
            <ToolbarButton
              icon={<Shapes />}
              label={t('shape')}
              disabled={!hasSlide}
              isPressed={tool?.kind === 'line' || (tool?.kind === 'shape' && tool.shape !== 'textbox')}
            />
          }
        >
          {close => (
            <div className="shape-choice">
              <section className="shape-group" aria-label={t('linesAndConnectors')}>
                <h3>{t('linesAndConnectors')}</h3>
                <div>
                  {LINES.map(([line, key, path]) => (
                    <button key={line} type="button" aria-label={t(key)} data-tip={t(key)} onClick={use({ kind: 'line', line }, close)}>
                      <svg viewBox="-1 -1 28 22" width={28} height={22} fill="none" stroke="currentColor" aria-hidden>
                        <path d={path} />
                      </svg>
                    </button>
                  ))}
                </div>
              </section>
              <ShapeTable titleOf={t} onPick={shape => use({ kind: 'shape', shape }, close)()} />
            </div>
          )}
        </PopoverButton>
        <CommandButton command={commands.picture} />
        <PopoverButton label={t('table')} button={<ToolbarButton icon={<Table />} label={t('table')} disabled={!hasSlide} />}>
          {close => (
            <TableSizePanel
              labelOf={size => t('tableSize', size)}
              onPick={(rows, columns) => {
                // Closed first, so the popover does not stay open while the table is being
                // inserted.
                close()
                void insertTable(desk, rows, columns)
              }}
            />
          )}
        </PopoverButton>
        <MenuButton label={t('chart')} button={<ToolbarButton icon={<ChartColumn />} label={t('chart')} disabled={!hasSlide} />}>
          {CHART_KINDS.map(row => (
            <MenuItem key={row.text} icon={row.icon} onPick={() => void insertChart(desk, row, t)}>
              {t(row.text)}
            </MenuItem>
          ))}
        </MenuButton>
      </ToolbarGroup>
      <FontTools desk={desk} />
      <ToolbarGroup label={t('formatting')} folds={3} isJoined>
        <CommandButton command={commands.bold} />
        <CommandButton command={commands.italic} />
        <CommandButton command={commands.underline} />
        <TextColour desk={desk} />
      </ToolbarGroup>
      <ToolbarGroup label={t('alignment')} folds={1}>
        <CommandButton command={commands['align-left']} />
        <CommandButton command={commands['align-center']} />
        <CommandButton command={commands['align-right']} />
        <CommandButton command={commands.bullets} />
        <CommandButton command={commands.numbers} />
      </ToolbarGroup>
      <ToolbarGroup label={t('insertMore')} folds={0}>
        <CommandButton command={commands.diagram} hasWord />
        <CommandButton command={commands.video} hasWord />
        <CommandButton command={commands.audio} hasWord />
        <CommandButton command={commands.model} hasWord />
        <CommandButton command={commands.pen} hasWord />
      </ToolbarGroup>
      <ToolbarRoom />
      <ToolbarGroup label={t('slideShow')}>
        <MenuButton label={t('slideShow')} button={<ToolbarButton label={t('slideShow')} disabled={!hasSlide} />}>
          <CommandItem command={commands.show} />
          <CommandItem command={commands['show-here']} />
          <MenuLine />
          <CommandItem command={commands['presenter-view']} />
        </MenuButton>
      </ToolbarGroup>
      <ToolbarGroup label={t('more')}>
        <CommandButton command={commands.find} />
        <CommandButton command={commands.comments} />
        <CommandButton command={commands.animation} />
        <CommandButton command={commands.format} />
        <CommandButton command={commands.assistant} />
      </ToolbarGroup>
    </>
  )
}

/**
 * Adds a slide like the present one, with or without its content, or one with a chosen layout. The
 * first two entries need nothing from outside and are there at once, while the layouts are asked
 * for when the button is about to be used.
 */
function LayoutsButton({ desk }: { desk: SlidesDesk }) {
  const t = useStrings(SLIDES_STRINGS)
  const { editor, api } = desk
  // While the layouts themselves are edited there is no slide to add, so the button is disabled.
  const isOnLayouts = useStore(editor.store, ({ parts }) => parts !== undefined)
  // Empty until the first answer. Reading starts when the pointer goes down or the button gets the
  // focus, which is before the click that opens the menu and also serves the keyboard. One press
  // can cause both. That does no harm, as a later answer replaces the list. On the next opening
  // the last list stands until the new one has come.
  const [layouts, setLayouts] = useState<readonly OfferedLayout[]>([])
  return (
    <MenuButton
      label={t('withLayout')}
      button={
        <ToolbarButton
          icon={<LayoutTemplate />}
          label={t('withLayout')}
          disabled={isOnLayouts}
          onPointerDown={() => void api.readLayouts().then(setLayouts)}
          onFocus={() => void api.readLayouts().then(setLayouts)}
        />
      }
    >
      <MenuItem onPick={() => void addSameSlide(editor, false)}>{t('sameSlide')}</MenuItem>
      <MenuItem onPick={() => void addSameSlide(editor, true)}>{t('sameSlideEmpty')}</MenuItem>
      <MenuLine />
      {layouts.map(layout => (
        <MenuItem
          key={layout.path}
          icon={<LayoutPicture editor={editor} path={layout.path} />}
          onPick={() => void addSlide(editor, layout.path)}
        >
          {fullLayoutName(layout, t)}
        </MenuItem>
      ))}
    </MenuButton>
  )
}

/**
 * Shows the font and size that the format store reports and changes them through setLook. Both
 * dropdowns are disabled while there is no text to format. One entry among the fonts is not a
 * font: its value is GET_FONTS, and picking it opens the dialog for fonts instead of changing the
 * text.
 */
function FontTools({ desk }: { desk: SlidesDesk }) {
  const t = useStrings(SLIDES_STRINGS)
  const {
    hasText,
    fontFamily = '',
    fontSize,
  } = useStore(desk.format, ({ hasText: usable, look }) => ({
    hasText: usable,
    fontFamily: look.fontFamily,
    fontSize: look.fontSize,
  }))
  // Until the added fonts are known the usual ones are offered alone, so the dropdown works from
  // the first render.
  const added = useFonts(desk.api, api => api.listAddedFonts()) ?? []
  // The set drops a font that is both usual and added, which would otherwise be offered twice.
  // Usual fonts B and C with added A and C become A, B, C. Comparing by locale keeps names
  // together that differ in case, where a plain sort would put small letters after all capitals.
  const fonts = [...new Set([...USUAL_FONTS, ...added])].toSorted((a, b) => a.localeCompare(b))
  // The dropdown works with strings, so 18 becomes '18' here and Number turns it back when picked.
  // An undefined size is caught first, as String would make the word undefined of it.
  const size = fontSize === undefined ? '' : String(fontSize)
  return (
    <ToolbarGroup label={t('font')} folds={2}>
      <ToolbarDropdown
        className="slides-font"
        ariaLabel={t('font')}
        value={fontFamily}
        disabled={!hasText}
        options={[...fontOptions(fontFamily, fonts), { value: GET_FONTS, label: `${t('getFonts')}…` }]}
        onPick={family => (family === GET_FONTS ? desk.view.change({ dialog: 'fonts' }) : setLook(desk, { fontFamily: family }))}
      />
      <ToolbarDropdown
        className="slides-size"
        ariaLabel={t('fontSize')}
        value={size}
        disabled={!hasText}
        options={sizeOptions(SIZES, size)}
        onPick={picked => setLook(desk, { fontSize: Number(picked) })}
      />
    </ToolbarGroup>
  )
}

/**
 * Shows the colour from the format store and writes the picked one with setLook. The button is
 * disabled when there is no text to colour.
 */
function TextColour({ desk }: { desk: SlidesDesk }) {
  const t = useStrings(SLIDES_STRINGS)
  // The colour can be undefined, in which case the palette marks none as the current one. A known
  // one is handed over in capitals.
  const { hasText, color } = useStore(desk.format, ({ hasText: usable, look }) => ({ hasText: usable, color: look.color }))
  // One handler serves the colours of the palette and a freely chosen one. It takes close first
  // because that exists only inside the popover.
  const pick = (close: () => void) => (hex: string) => {
    close()
    // A colour may come with or without its sign: FF8800 becomes #FF8800, and #FF8800 stays as it
    // is. So the look gets one form, whichever way the colour was picked.
    setLook(desk, { color: hex.startsWith('#') ? hex : `#${hex}` })
  }
  return (
    <PopoverButton label={t('textColour')} button={<ToolbarButton icon={<Baseline />} label={t('textColour')} disabled={!hasText} />}>
      {close => (
        <ColourPalette
          groups={slidePalette(desk.editor, t)}
          current={color?.toUpperCase()}
          onPick={pick(close)}
          onPickOther={pick(close)}
        />
      )}
    </PopoverButton>
  )
}
