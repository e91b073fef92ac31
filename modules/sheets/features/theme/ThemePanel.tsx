// The colours and fonts that the whole workbook shares.

import type { WorkbookThemeState } from '../../../../main/xlsx/contract'
import { useStrings } from '../../../../page/strings'
import { ColourField, Dropdown, Field, FieldGroup, PanelGroup, Segments } from '../../../../page/ui'
import { fontOptions, useStore } from '../../../editor'
import { colorsInFile, themeColors, themeFonts } from '../../book/theme'
import { SHEETS_STRINGS, type SheetsKey } from '../../strings'
import type { Desk } from '../../desk/desk'
import { usePalette } from './theme-palette'
import { withTheme } from './change-theme'
import { PALETTES } from './palettes'

/**
 * The position in this list is the index into the theme's colours, which setColor writes to.
 * Moving an entry would make its field change another colour.
 */
const SLOTS: [SheetsKey, number][] = [
  ['themeBackground', 1],
  ['themeText', 1],
  ['themeBackground', 2],
  ['themeText', 2],
  ['accent', 1],
  ['accent', 2],
  ['accent', 3],
  ['accent', 4],
  ['accent', 5],
  ['accent', 6],
  ['link', 0],
  ['visitedLink', 0],
]
const FONTS = [
  ['major', 'headingFont'],
  ['minor', 'textFont'],
] as const

export function ThemePanel({ desk: { editor, entry } }: { desk: Desk }) {
  const t = useStrings(SHEETS_STRINGS)
  const theme = useStore(editor, ({ workbook }) => workbook.theme ?? {})
  const colors = useStore(editor, () => themeColors(editor.book))
  const fonts = useStore(editor, () => themeFonts(editor.book))
  // Drops the first group, the tints of the theme itself, and leaves the standard colours to pick
  // from.
  const standard = usePalette(editor).slice(1)
  // The file's own colours come first, so they are the ones marked as chosen if a palette here has
  // the same values.
  const palettes = [['file', colorsInFile(editor.file.record)], ...Object.entries(PALETTES)] as [string, readonly string[]][]
  const shown = colors.join().toLowerCase()
  // A pending cell entry has to be committed first; if that fails, the theme stays as it is. The
  // new part is laid over the present theme, so picking a font keeps the colours. Slots 4 to 9 are
  // the six accents that withTheme hands to new charts.
  const change = (next: WorkbookThemeState): void => {
    if (entry.commit()) editor.edit(workbook => withTheme(workbook, { ...theme, ...next }, (next.colors?.values ?? colors).slice(4, 10)))
  }
  // Copies the whole list with one slot replaced, so all twelve colours are then stored in the
  // workbook's theme.
  const setColor = (slot: number, color: string): void => change({ colors: { name: t('otherFormat'), values: colors.with(slot, color) } })
  return (
    <>
      <PanelGroup title={t('palette')}>
        <Segments
          label={t('palette')}
          columns={3}
          value={palettes.find(([, values]) => values.join().toLowerCase() === shown)?.[0]}
          options={palettes.map(([value, values]) => ({
            value,
            label: t(`palette-${value}` as SheetsKey),
            icon: <PalettePicture colors={values} />,
          }))}
          onPick={picked => {
            const values = [...palettes.find(([name]) => name === picked)![1]]
            // The key is given even when its value is undefined, because only then does the spread
            // in change() override the colours set before.
            change({ colors: picked === 'file' ? undefined : { name: t(`palette-${picked}` as SheetsKey), values } })
          }}
        />
      </PanelGroup>
      <PanelGroup title={t('fonts')}>
        {FONTS.map(([which, label]) => (
          <Field key={which} label={t(label)}>
            <Dropdown
              ariaLabel={t(label)}
              value={fonts[which]}
              options={fontOptions(fonts[which])}
              onPick={font => change({ fonts: { name: t('otherFormat'), major: fonts.major, minor: fonts.minor, [which]: font } })}
            />
          </Field>
        ))}
      </PanelGroup>
      <PanelGroup title={t('eachColour')}>
        <div className="theme-colours">
          {SLOTS.map(([label, number], slot) => (
            <FieldGroup key={slot} label={t(label, { number })}>
              <ColourField
                label={t(label, { number })}
                groups={standard}
                current={colors[slot]!.toLowerCase()}
                onPick={color => setColor(slot, color)}
                onPickOther={hex => setColor(slot, `#${hex}`)}
              />
            </FieldGroup>
          ))}
        </div>
      </PanelGroup>
    </>
  )
}

/** A word in the colours of texts, above the accents. */
function PalettePicture({ colors }: { colors: readonly string[] }) {
  // Slot 0 is the background, slot 3 draws the lines of text, and slots 4 to 9 are the bars. Six
  // bars of width 8 starting at 6 end at 54, which leaves the same margin of 6 on the right of the
  // 60 wide picture.
  return (
    <svg viewBox="0 0 60 36" aria-hidden>
      <rect width={60} height={36} fill={colors[0]} />
      <path d="M6 8h20M30 8h14" stroke={colors[3]} strokeWidth={3} />
      {colors.slice(4, 10).map((color, at) => (
        <rect key={at} x={6 + at * 8} y={16} width={8} height={13} fill={color} />
      ))}
    </svg>
  )
}
