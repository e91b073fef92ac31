// The fonts and colours that styles take from the document's theme: all text that names them follows.

import { NEW_THEME_FONTS, type ParsedDocx } from '../../../main/docx'
import { useStrings } from '../../../page/strings'
import { ColourField, Dropdown, Field, FieldGroup, PanelRow, Segments } from '../../../page/ui'
import { fontOptions, useStore } from '../../editor'
import type { DocsEditor } from '../editing/editor'
import { withStyleChange } from '../editing/restyling'
import type { StyleEdits } from '../records/messages'
import { isEastAsian } from '../look/fonts'
import { defaultStyle } from '../records/styles'
import { DOCS_STRINGS, type DocsKey } from '../strings'
import { TEXT_COLOURS, fontsOf } from '../desk/choices'
import type { GroupProps } from './group'

type ThemeColours = NonNullable<ParsedDocx['themeColors']>

const SLOTS = ['dk2', 'lt2', 'accent1', 'accent2', 'accent3', 'accent4', 'accent5', 'accent6'] as const
/** In the order of the slots. */
const SCHEMES: readonly { key: DocsKey; colours: string }[] = [
  { key: 'schemeClassic', colours: '44546A E7E6E6 4472C4 ED7D31 A5A5A5 FFC000 5B9BD5 70AD47' },
  { key: 'schemeBlue', colours: '17324D E8EEF4 1F5BA8 3F8FC9 5A6B7B 8FB4D9 2C7A7B 6C7FB8' },
  { key: 'schemeGreen', colours: '22402F EAF1EC 2F6B4F 6A9A5B 8C7B4F B7A24B 3E8E8A 7F9C3B' },
  { key: 'schemeWarm', colours: '4A2C2A F5EDE6 9C3D2E C9772E 7A6A58 D9A441 8E5572 A8623E' },
  { key: 'schemeGrey', colours: '262626 EDEDED 404040 7F7F7F 595959 A6A6A6 737373 BFBFBF' },
]
type FontSlot = 'major' | 'minor'

/** The fonts are those that headings and text have, whether the theme gives them or not. */
function themeOf({ shown, look }: DocsEditor) {
  const fontOf = (slot: FontSlot): string => {
    const [styleId = null] = stylesWith(slot, shown)
    return look.styleText(styleId).fontAscii ?? NEW_THEME_FONTS[slot]
  }
  const colours = SLOTS.map(slot => shown.themeColors?.[slot] ?? '').join(' ')
  return { major: fontOf('major'), minor: fontOf('minor'), colours }
}

function stylesWith(slot: FontSlot, { styles, headingStyleIds }: DocsEditor['shown']): string[] {
  const text = defaultStyle(styles)
  return slot === 'major' ? [...headingStyleIds.values()] : text ? [text.styleId] : []
}

/** Many documents name their fonts in their styles, which then change, too. */
function withFont({ shown }: DocsEditor, edits: StyleEdits, slot: FontSlot, font: string, old: string): StyleEdits {
  const { major, minor } = shown.themeFonts ?? NEW_THEME_FONTS
  const isForAllLetters = slot === 'minor' && isEastAsian(font)
  const themeFonts = { major, minor, ...edits.themeFonts, [slot]: font, ...(isForAllLetters && { eastAsia: font }) }
  const themed: StyleEdits = { ...edits, themeFonts }
  if (shown.themeFonts?.[slot] === old) return themed
  return stylesWith(slot, shown).reduce((all, styleId) => withStyleChange(all, shown.styles.get(styleId)!, { rPr: { font } }), themed)
}

export function ThemeState({ desk: { editor } }: GroupProps) {
  return useStore(editor, () => themeOf(editor).minor)
}

export function ThemeGroup({ desk: { editor } }: GroupProps) {
  const t = useStrings(DOCS_STRINGS)
  const { major, minor, colours } = useStore(editor, () => themeOf(editor))
  const fonts = fontsOf(editor)
  const setFont = (slot: FontSlot, font: string): void =>
    void editor.restyle(edits => withFont(editor, edits, slot, font, slot === 'major' ? major : minor))
  const setColours = (change: ThemeColours): void =>
    void editor.restyle(edits => ({ ...edits, themeColors: { ...edits.themeColors, ...change } }))
  return (
    <>
      <PanelRow>
        <Field label={t('headingFont')}>
          <Dropdown
            ariaLabel={t('headingFont')}
            value={major}
            options={fontOptions(major, fonts)}
            onPick={font => setFont('major', font)}
          />
        </Field>
        <Field label={t('textFont')}>
          <Dropdown ariaLabel={t('textFont')} value={minor} options={fontOptions(minor, fonts)} onPick={font => setFont('minor', font)} />
        </Field>
      </PanelRow>
      <FieldGroup label={t('colours')}>
        <Segments
          label={t('colours')}
          columns={SCHEMES.length}
          value={SCHEMES.find(scheme => scheme.colours === colours)?.colours}
          options={SCHEMES.map(({ key, colours: value }) => ({ value, label: t(key), icon: <Scheme colours={value} /> }))}
          onPick={value => setColours(Object.fromEntries(value.split(' ').map((hex, index) => [SLOTS[index]!, hex])))}
        />
      </FieldGroup>
      {[0, 2, 4].map(first => (
        <PanelRow key={first}>
          {[first + 1, first + 2].map(number => {
            const slot = SLOTS[number + 1]!
            return (
              <ColourField
                key={slot}
                label={t('accentColour', { number })}
                groups={[{ label: t('accentColour', { number }), columns: 8, colours: TEXT_COLOURS }]}
                current={editor.shown.themeColors?.[slot] ?? null}
                onPick={hex => setColours({ [slot]: hex })}
                onPickOther={hex => setColours({ [slot]: hex.toUpperCase() })}
              />
            )
          })}
        </PanelRow>
      ))}
    </>
  )
}

function Scheme({ colours }: { colours: string }) {
  return (
    <span className="colour-scheme">
      {colours
        .split(' ')
        .slice(2, 6)
        .map(hex => (
          <span key={hex} style={{ background: `#${hex}` }} />
        ))}
    </span>
  )
}
