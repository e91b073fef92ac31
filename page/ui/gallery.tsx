// Every control of the panels at work, to be looked at in all themes and languages, at all sizes.

import { AlignCenter, AlignLeft, AlignRight, Plus, RotateCw } from 'lucide-react'
import { useState } from 'react'
import { createRoot } from 'react-dom/client'
import { normalizeLang } from '../../common'
import { LocaleProvider } from '../strings'
import {
  AppliedText,
  Checkbox,
  ColourField,
  ColourPalette,
  Dropdown,
  Field,
  FieldGroup,
  IconButton,
  NumberField,
  Option,
  PanelGroup,
  PanelRow,
  Segments,
  ThumbnailList,
  applyTheme,
  installScreenTips,
  type PaletteGroup,
} from '.'

/**
 * The position in this list is the first half of a swatch's value, and its length matches the ten
 * columns of the palette.
 */
const THEME = ['FFFFFF', '1F2A37', 'E7E6E6', '44546A', '2F6DB5', 'C46210', '7A8591', 'B87503', '1D6F42', '7A45C9']
/**
 * Percentages are the outer loop, so each row of ten holds one of them: first the plain colours,
 * then 30% and 60% mixed in. White, at index 0, is mixed with black, because more white would not
 * change it. The value "4-30" is thus 2F6DB5 with 30% white.
 */
const PALETTE: PaletteGroup[] = [
  {
    label: 'Theme',
    columns: 10,
    colours: [0, 30, 60].flatMap(percent =>
      THEME.map((hex, index) => ({
        value: `${index}-${percent}`,
        css: `color-mix(in srgb, #${hex}, ${index === 0 ? 'black' : 'white'} ${percent}%)`,
      })),
    ),
  },
]
const PAGES = Array.from({ length: 12 }, (_, index) => String(index + 1))

/**
 * Controls wired to state keep what is chosen. Those with an empty handler go back to their fixed
 * value: 30 typed for X is accepted, the draft is dropped, and 22.4 shows again.
 */
function Gallery() {
  // Either a swatch value such as "4-0", which is plain 2F6DB5, or null for no colour.
  const [colour, setColour] = useState<string | null>('4-0')
  const [number, setNumber] = useState<number | undefined>(2.5)
  const [text, setText] = useState('Fees and costs')
  const [place, setPlace] = useState('left')
  const [isOpen, setOpen] = useState(false)
  const [pages, setPages] = useState(PAGES)
  // Keys and current page are kept together because the list reports both in one call.
  const [selected, setSelected] = useState<{ keys: readonly string[]; current: string }>({ keys: ['2'], current: '2' })
  // Spread into both the colour field and the open palette, so a pick in one shows in the other. A
  // colour from onPickOther lands in the same state, and as a code without a hyphen it equals no
  // swatch value.
  const palette = {
    groups: PALETTE,
    current: colour,
    none: { label: 'None', onPick: () => setColour(null) },
    onPick: setColour,
    onPickOther: setColour,
  }
  // Called twice below, as a single column and as a grid. Both draw on the same pages and
  // selection, so a move or a click in one shows in the other. The move is applied to the newest
  // pages rather than to those last drawn, so quick moves build on each other; the spread turns
  // the result into an array of the state's own type.
  const thumbnails = (isGrid: boolean) => (
    <ThumbnailList
      label="Pages"
      items={pages}
      keyOf={page => page}
      nameOf={page => `Page ${page}`}
      selected={selected.keys}
      current={selected.current}
      onSelect={(keys, current) => setSelected({ keys, current })}
      onMove={arrange => setPages(now => [...arrange(now)])}
      isGrid={isGrid}
    >
      {page => (
        <div style={{ textAlign: 'center' }}>
          <div className="ui-thumbnail" style={{ aspectRatio: '1 / 1.414' }} />
          {page}
        </div>
      )}
    </ThumbnailList>
  )
  // The four columns take the four children in order: the panel, the palette, the narrow list and
  // the grid of thumbnails, which gets the remaining width. The panel scrolls by itself, since the
  // whole is as high as the window.
  return (
    <div style={{ display: 'grid', gridTemplateColumns: '340px 260px 160px 1fr', height: '100vh' }}>
      <div style={{ background: 'var(--color-surface)', overflow: 'auto' }}>
        <PanelGroup title="Chart" aside="38 paragraphs">
          <Segments
            label="Place"
            value={place}
            onPick={setPlace}
            options={[
              { value: 'left', label: 'Left', icon: <AlignLeft /> },
              { value: 'centre', label: 'Centre', icon: <AlignCenter /> },
              { value: 'right', label: 'Right', icon: <AlignRight /> },
            ]}
          />
          <Field label="Title">
            <AppliedText value={text} onApply={setText} />
          </Field>
          <PanelRow>
            <Field label="Size">
              <NumberField value={number} onApply={setNumber} unit="cm" least={0} most={50} step={0.1} />
            </Field>
            <Field label="Legend">
              <Dropdown value="top" options={['top', 'below'].map(value => ({ value, label: value }))} onPick={() => undefined} />
            </Field>
          </PanelRow>
          <PanelRow>
            <FieldGroup label="Fill">
              <ColourField label="Fill" {...palette} />
            </FieldGroup>
            <Field label="From">
              <NumberField value={undefined} onApply={setNumber} onClear={() => undefined} placeholder="Automatic" />
            </Field>
          </PanelRow>
          <FieldGroup label="Columns">
            <Segments
              label="Columns"
              value="side"
              onPick={() => undefined}
              options={['side', 'stacked', '100%'].map(value => ({ value, label: value }))}
            />
          </FieldGroup>
          <Option>
            <Checkbox defaultChecked /> Gridlines
          </Option>
        </PanelGroup>
        <PanelGroup title="Position and size">
          <PanelRow>
            <NumberField aria-label="X" sign="X" value={22.4} onApply={() => undefined} unit="cm" />
            <NumberField aria-label="Y" sign="Y" value={5.7} onApply={() => undefined} unit="cm" />
          </PanelRow>
          <PanelRow>
            <NumberField aria-label="Rotation" sign={<RotateCw />} value={0} onApply={() => undefined} unit="°" />
            <span />
          </PanelRow>
        </PanelGroup>
        <PanelGroup title="Look">
          <Segments
            label="Style"
            value="b"
            columns={4}
            onPick={() => undefined}
            options={['a', 'b', 'c', 'd', 'e'].map(value => ({ value, label: value, icon: <span style={{ background: '#2F6DB5' }} /> }))}
          />
        </PanelGroup>
        <PanelGroup title="Protection" aside="Off" isOpen={isOpen} onToggle={setOpen}>
          Nothing
        </PanelGroup>
        <PanelGroup title="Outline" aside={<IconButton size="small" icon={<Plus />} label="Add an outline" />} />
      </div>
      <div style={{ padding: 16 }}>
        <ColourPalette {...palette} />
      </div>
      {thumbnails(false)}
      {thumbnails(true)}
    </div>
  )
}

/**
 * Theme and language come from the address, as in "?theme=dark&lang=de", so each combination can
 * be opened directly.
 */
const query = new URLSearchParams(location.search)
// Whatever is not exactly "dark" gives the light theme, also when the parameter is missing.
applyTheme(query.get('theme') === 'dark' ? 'dark' : 'light')
installScreenTips(document)
// The page must have an element with the id "root". Without a language in the address, English is
// the start.
createRoot(document.getElementById('root')!).render(
  <LocaleProvider initial={normalizeLang(query.get('lang') ?? 'en')}>
    <Gallery />
  </LocaleProvider>,
)
