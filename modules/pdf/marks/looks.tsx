// Colours, widths and sizes to choose from, for marks, comments and drawings.

import { useStrings } from '../../../page/strings'
import { ColourPalette, Dropdown, IconButton, PopoverButton } from '../../../page/ui'
import { useStore } from '../../editor'
import type { PdfColor } from '../../../main/pdf/edit/channels'
import { PDF_STRINGS, type PdfKey } from '../strings'
import { USUAL_COLOR } from '../marking/marks'
import { cssColor } from '../desk/css-color'
import type { PdfDesk } from '../desk/desk'
import type { HeldMark } from './held-mark'

/**
 * Holds the fixed choices of colour, width, size and opacity, and the controls that show them. The
 * colour controls end in Palette and the number controls in Numbers, which turn values into
 * strings for the shared page controls and back again before onPick. HighlightColors also stores
 * its choice in the view, while the others leave that to their caller. Colour parts run from 0 to
 * 1.
 */
type Named = readonly [name: PdfKey, color: PdfColor]

/** Light enough for black words on them. */
const HIGHLIGHTS: readonly Named[] = [
  ['yellow', USUAL_COLOR],
  ['green', [0.72, 0.9, 0.72]],
  ['blue', [0.66, 0.82, 0.98]],
  ['pink', [1, 0.74, 0.82]],
  ['orange', [1, 0.76, 0.5]],
]
/**
 * Dark enough to be seen as thin lines. The names overlap with those of the highlights, but the
 * values differ, so a colour from one list isn't shown as current in the other.
 */
const PENS: readonly Named[] = [
  ['black', [0, 0, 0]],
  ['blue', [0.12, 0.36, 0.66]],
  ['red', [0.75, 0.13, 0.1]],
  ['green', [0.12, 0.5, 0.25]],
  ['orange', [0.85, 0.45, 0]],
]
const WIDTHS_PT = [0.5, 1, 2, 3, 5, 8]
const SIZES_PT = [8, 9, 10, 11, 12, 14, 16, 18, 24, 36]
const OPACITIES = [1, 0.75, 0.5, 0.25, 0.1]

export function HighlightColors({ desk: { view }, onPick }: { desk: PdfDesk; onPick: () => void }) {
  const color = useStore(view, state => state.highlightColor)
  return (
    <Palette
      colors={HIGHLIGHTS}
      current={color}
      onPick={highlightColor => {
        // The view has the new colour before onPick runs, so a caller that reads it from there
        // gets the one just picked.
        view.change({ highlightColor })
        onPick()
      }}
    />
  )
}

export function PenColors({ color, onPick }: { color: PdfColor; onPick: (color: PdfColor) => void }) {
  const t = useStrings(PDF_STRINGS)
  return (
    <PopoverButton
      label={t('colour')}
      button={<IconButton size="small" icon={<span className="pdf-color" style={{ background: cssColor(color) }} />} label={t('colour')} />}
    >
      {close => (
        <Palette
          colors={PENS}
          current={color}
          hasOthers
          onPick={picked => {
            // The popover stays open until close is called, so a pick both reports the colour and
            // shuts it.
            onPick(picked)
            close()
          }}
        />
      )}
    </PopoverButton>
  )
}

/** Lines in the colours of highlights would not be seen. */
export function colorsFor({ isFilled }: Pick<HeldMark, 'isFilled'>): readonly Named[] {
  return isFilled ? HIGHLIGHTS : PENS
}

/** All of them, to be picked at once. */
export function MarkColors({ mark, onPick }: { mark: HeldMark; onPick: (color: PdfColor) => void }) {
  // A mark without a colour passes an empty list, which joins to an empty string and so matches no
  // swatch.
  return <Palette colors={colorsFor(mark)} current={mark.color ?? []} onPick={onPick} />
}

export function PenPalette({ color, onPick }: { color: PdfColor; onPick: (color: PdfColor) => void }) {
  return <Palette colors={PENS} current={color} hasOthers onPick={onPick} />
}

export function LineWidths({ widthPt, onPick }: { widthPt: number; onPick: (widthPt: number) => void }) {
  return <Numbers label="lineWidth" value={widthPt} values={WIDTHS_PT} textOf={value => `${value} pt`} onPick={onPick} />
}

export function TextSizes({ sizePt, onPick }: { sizePt: number; onPick: (sizePt: number) => void }) {
  return <Numbers label="fontSize" value={sizePt} values={SIZES_PT} textOf={String} onPick={onPick} />
}

export function Opacities({ opacity, onPick }: { opacity: number; onPick: (opacity: number) => void }) {
  return <Numbers label="opacity" value={opacity} values={OPACITIES} textOf={value => `${Math.round(value * 100)}%`} onPick={onPick} />
}

interface PaletteProps {
  colors: readonly Named[]
  current: readonly number[]
  hasOthers?: boolean
  onPick: (color: PdfColor) => void
}

function Palette({ colors, current, hasOthers = false, onPick }: PaletteProps) {
  const t = useStrings(PDF_STRINGS)
  // The joined parts serve as the value, as in "1,0.74,0.82". The current colour is joined in the
  // same way, so a swatch counts as current only when all three numbers are exactly equal.
  const group = {
    label: t('colour'),
    columns: colors.length,
    colours: colors.map(([name, color]) => ({ value: color.join(), css: cssColor(color), label: t(name) })),
  }
  // Expects six hex digits without a leading "#", which would make the first part NaN. "ff8000"
  // gives 255, 128 and 0, and so [1, 0.502, 0] when rounded.
  const fromHex = (hex: string): PdfColor => [0, 2, 4].map(at => Number.parseInt(hex.slice(at, at + 2), 16) / 255) as PdfColor
  return (
    <ColourPalette
      groups={[group]}
      current={current.join()}
      onPick={value => onPick(value.split(',').map(Number) as PdfColor)}
      {...(hasOthers && { onPickOther: hex => onPick(fromHex(hex)) })}
    />
  )
}

interface NumbersProps {
  label: PdfKey
  value: number
  values: readonly number[]
  textOf: (value: number) => string
  onPick: (value: number) => void
}

function Numbers({ label, value, values, textOf, onPick }: NumbersProps) {
  const t = useStrings(PDF_STRINGS)
  // A value outside the list still needs an option to be shown as chosen. It goes at the end: a
  // width of 4 gives 0.5, 1, 2, 3, 5, 8, 4. The Set keeps a listed value from appearing twice.
  const all = [...new Set([...values, value])]
  return (
    <Dropdown
      ariaLabel={t(label)}
      tip={t(label)}
      value={String(value)}
      options={all.map(option => ({ value: String(option), label: textOf(option) }))}
      onPick={picked => onPick(Number(picked))}
    />
  )
}
