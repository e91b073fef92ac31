// A picture or shape: its size, and what a plain shape holds.

import { useStrings } from '../../../../page/strings'
import { ColourField, Field, FieldGroup, NumberField, PanelGroup, PanelRow, TextArea } from '../../../../page/ui'
import type { NewShape } from '../../../../main/xlsx/contract'
import { SHEETS_STRINGS } from '../../strings'
import type { Desk } from '../../desk/desk'
import { usePalette } from '../theme/theme-palette'
import { mayChange } from '../change'
import { changeDrawing } from './add-drawing'
import { plainShape, reshaped, rewritten } from './new-shape'
import { isLine } from './paint-shape'
import { boxOfAnchor, placedIn } from './place'
import type { Drawing } from '../../model/features/drawings'

/**
 * CSS defines an inch as 96 pixels, and an inch is 2.54 cm, which makes about 37.8 pixels to a
 * centimetre.
 */
const PX_PER_CM = 96 / 2.54
/**
 * The lower limit is for shapes added in this program, told by `added`; other shapes may hold the
 * longer text.
 */
const [MOST_NEW_TEXT, MOST_TEXT] = [1000, 32_767]

/**
 * Three groups that appear independently: text for shapes that can hold it, fill for what
 * plainShape accepts, and size once the grid has a layout to measure by.
 */
export function ObjectPanel({ desk, drawing }: { desk: Desk; drawing: Drawing }) {
  const t = useStrings(SHEETS_STRINGS)
  const { editor, place } = desk
  const palette = usePalette(editor)
  const shape = plainShape(drawing)
  const layout = place?.grid.layout
  // The box is in pixels of the grid at its present zoom. Without a layout it is undefined, and
  // the size fields are absent.
  const box = layout && boxOfAnchor(drawing.anchor, layout)
  // Centimetres are multiplied by the zoom to match the box, and placedIn turns the new box back
  // into an anchor. The corner at which the box starts stays where it is.
  const resize = (side: 'width' | 'height', cm: number): void => {
    if (!layout || !box || !mayChange(desk)) return
    const px = cm * PX_PER_CM * layout.options.zoom
    // Pictures keep their proportions.
    const ratio = drawing.kind === 'image' ? px / box[side] : 1
    // A picture of 200 by 100 pixels set to a width of 10 cm at zoom 1 gets 378 pixels, a ratio of
    // 1.89 and so a height of 189. For shapes the ratio is 1 and the other side stays. `[side]`
    // comes last so that the side that was typed is exact.
    const size = { width: box.width * ratio, height: box.height * ratio, [side]: px }
    changeDrawing(editor, drawing.id, now => placedIn(now, { ...box, ...size }, layout))
  }
  // No save could write into members of a group.
  const hasText = drawing.kind === 'shape' && !isLine(drawing) && (drawing.added !== undefined || drawing.drawingIndex !== undefined)
  // Runs when the text field loses focus, even if nothing was typed. The comparison keeps that
  // from becoming a change, with missing text counted as empty. The field is keyed by the id of
  // the drawing, so another selection starts with its own text.
  const write = (text: string): void => {
    if (text !== (drawing.text ?? '') && mayChange(desk)) changeDrawing(editor, drawing.id, now => rewritten(now, text))
  }
  // Expects the whole look, not just the changed part, so callers spread `shape` first.
  const reshape = (next: NewShape): void => {
    if (mayChange(desk)) changeDrawing(editor, drawing.id, now => reshaped(now, next))
  }
  return (
    <>
      {hasText && (
        <PanelGroup title={t('text')}>
          <TextArea
            key={drawing.id}
            aria-label={t('text')}
            className="shape-text"
            data-typed
            rows={3}
            maxLength={drawing.added ? MOST_NEW_TEXT : MOST_TEXT}
            defaultValue={drawing.text ?? ''}
            onBlur={event => write(event.target.value)}
          />
        </PanelGroup>
      )}
      {shape && (
        <PanelGroup title={t('look')}>
          <FieldGroup label={t('fillColour')}>
            <ColourField
              label={t('fillColour')}
              groups={palette}
              current={shape.fillColor?.toLowerCase() ?? null}
              none={{
                label: t('noFill'),
                // No fill is told by the absence of `fillColor`, so the key is taken out and not
                // set to null.
                onPick: () => {
                  const { fillColor: _, ...rest } = shape
                  reshape(rest)
                },
              }}
              onPick={fillColor => reshape({ ...shape, fillColor })}
              onPickOther={hex => reshape({ ...shape, fillColor: `#${hex.toLowerCase()}` })}
            />
          </FieldGroup>
        </PanelGroup>
      )}
      {box && layout && (
        <PanelGroup title={t('size')}>
          <PanelRow>
            {(['width', 'height'] as const).map(side => (
              <Field key={side} label={t(side)}>
                <NumberField
                  value={box[side] / layout.options.zoom / PX_PER_CM}
                  unit="cm"
                  least={0.2}
                  most={200}
                  step={0.5}
                  onApply={cm => resize(side, cm)}
                />
              </Field>
            ))}
          </PanelRow>
        </PanelGroup>
      )}
    </>
  )
}
