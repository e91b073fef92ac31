// A colour, a gradient or a picture, for elements and for the background of slides.

import { RotateCw } from 'lucide-react'
import type { RenderFill } from '../../../main/slides/render/paints/channels'
import { useStrings } from '../../../page/strings'
import { Button, Checkbox, Field, NumberField, Option, PanelRow, Segments } from '../../../page/ui'
import type { DeckEditor } from '../deck/deck-editor'
import type { FillChoice, GradientChoice } from '../editing/fills'
import { pickPicture } from '../editing/media'
import { newColours } from '../editing/new-colours'
import { SLIDES_STRINGS } from '../strings'
import type { SlidesDesk } from '../desk/desk'
import { SlideColour } from './SlideColour'

const DOWNWARDS_DEG = 90

interface FillFieldsProps {
  desk: SlidesDesk
  label: string
  /** Missing while the selected things differ. */
  fill: RenderFill | undefined
  /** How it is called to have no fill of one's own. */
  none: string
  /** What lies behind may shine through. */
  hasOpacity?: boolean
  onPick: (choice: FillChoice) => void
}

/**
 * Holds no state. Each pick hands the caller a complete choice, and which fields appear follows
 * from the fill that comes back in.
 */
export function FillFields({ desk: { api, editor }, label, fill, none, hasOpacity, onPick }: FillFieldsProps) {
  const t = useStrings(SLIDES_STRINGS)
  // What a newly picked kind starts from: going from a solid colour to a gradient keeps the
  // colour. With a picture, no fill or differing fills, the editor's colour for new things steps
  // in.
  const colour = colourOf(fill) ?? newColours(editor).fill
  const kinds = [
    { value: 'none', label: none },
    { value: 'solid', label: t('colour') },
    { value: 'gradient', label: t('gradient') },
    // Layouts take none.
    { value: 'image', label: t('picture'), isDisabled: editor.snapshot.parts !== undefined },
  ] as const
  const pickFill = (): void => onPick({ kind: 'image', picture: pickPicture({ api }) })
  const pickKind = (kind: (typeof kinds)[number]['value']): void => {
    if (kind === 'none') onPick({ kind })
    else if (kind === 'solid') onPick({ kind, color: colour })
    else if (kind === 'image') pickFill()
    else {
      // The index serves as the position, so the two stops lie at 0 and 1: the current colour at
      // the start, white at the end.
      const stops = [colour, '#FFFFFF'].map((color, pos) => ({ pos, color }))
      onPick({ kind, stops, angleDeg: DOWNWARDS_DEG, isRadial: false })
    }
  }
  // A missing fill, or one of a kind that is not listed, leaves the segments without a value, and
  // none of the fields below them appears.
  return (
    <>
      <Segments label={label} options={kinds} value={kinds.find(({ value }) => value === fill?.kind)?.value} onPick={pickKind} />
      {fill?.kind === 'solid' && (
        <SlideColour editor={editor} label={t('colour')} current={fill.color} onPick={color => onPick({ kind: 'solid', color })} />
      )}
      {fill?.kind === 'solid' && hasOpacity && (
        <Field label={t('opacity')}>
          <NumberField
            value={opacityOf(fill.color)}
            unit="%"
            least={0}
            most={100}
            step={10}
            onApply={percent => onPick({ kind: 'solid', color: withOpacity(fill.color, percent) })}
          />
        </Field>
      )}
      {fill?.kind === 'gradient' && <GradientFields editor={editor} fill={fill} onPick={onPick} />}
      {fill?.kind === 'image' && <Button onClick={pickFill}>{t('anotherPicture')}</Button>}
    </>
  )
}

interface GradientFieldsProps {
  editor: DeckEditor
  fill: Extract<RenderFill, { kind: 'gradient' }>
  onPick: (choice: GradientChoice) => void
}

/** Colours between the first and the last one stay. */
function GradientFields({ editor, fill, onPick }: GradientFieldsProps) {
  const t = useStrings(SLIDES_STRINGS)
  // The first and last stop are taken for the two ends below, so they must be in order of
  // position. toSorted makes a copy and leaves the rendered fill as it is. At least one stop is
  // expected.
  const stops = fill.stops.toSorted((a, b) => a.pos - b.pos)
  // The full present state, which every control here spreads and then overrides in one place, so
  // that a new angle keeps the colours and a new colour keeps the angle.
  const now: GradientChoice = { kind: 'gradient', stops, angleDeg: fill.angleDeg, isRadial: fill.radial === true }
  // Both at and with count from the end for -1, so the last stop is reached whatever the number of
  // stops. Its position is kept, only the colour changes.
  const setStop = (at: number) => (color: string) => onPick({ ...now, stops: stops.with(at, { ...stops.at(at)!, color }) })
  return (
    <>
      <PanelRow>
        <SlideColour editor={editor} label={t('gradientFrom')} current={stops[0]!.color} onPick={setStop(0)} />
        <SlideColour editor={editor} label={t('gradientTo')} current={stops.at(-1)!.color} onPick={setStop(-1)} />
      </PanelRow>
      <PanelRow>
        <NumberField
          sign={<RotateCw />}
          aria-label={t('direction')}
          unit="°"
          disabled={now.isRadial}
          value={now.angleDeg}
          step={15}
          onApply={angleDeg => onPick({ ...now, angleDeg })}
        />
        <Option>
          <Checkbox checked={now.isRadial} onChange={() => onPick({ ...now, isRadial: !now.isRadial })} />
          {t('fromMiddle')}
        </Option>
      </PanelRow>
    </>
  )
}

/** In percent. */
function opacityOf(colour: string): number {
  // Colours are '#RRGGBB' or '#RRGGBBAA'. One ending in 80 has an alpha of 128 of 255, which
  // rounds to 50 percent; without an alpha it is 100.
  return colour.length > 7 ? Math.round((Number.parseInt(colour.slice(7), 16) / 255) * 100) : 100
}

function withOpacity(colour: string, percent: number): string {
  // 50 percent gives 127.5, rounded to 128, so '80' is appended and reads as 50 again. The padding
  // matters for low values: 2 percent is 5, which must become '05' to keep two digits.
  const alpha = Math.round((percent / 100) * 255)
  return colour.slice(0, 7) + alpha.toString(16).padStart(2, '0')
}

/** What another kind of fill begins with. */
function colourOf(fill: RenderFill | undefined): string | undefined {
  const colour = fill?.kind === 'solid' ? fill.color : fill?.kind === 'gradient' ? fill.stops[0]?.color : undefined
  // The alpha is cut off, so a gradient made from a half transparent '#4472C480' begins with an
  // opaque '#4472C4'.
  return colour?.slice(0, 7)
}
