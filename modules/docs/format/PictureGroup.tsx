// The selected picture or text box: size, place, wrapping, order, turn and flip.

import { BringToFront, Copy, FlipHorizontal2, FlipVertical2, ImageUp, RotateCw, SendToBack } from 'lucide-react'
import type { ImageWrap } from '../../../main/docx'
import { EMU_PER_PX } from '../../../main/office-graphics/geometry'
import { useStrings } from '../../../page/strings'
import { Dropdown, Field, IconButton, NumberField, PanelRow, Segments } from '../../../page/ui'
import { useStore } from '../../editor'
import { drawingAt, drawingOrder, setDrawing, type DrawingHere } from '../editing/drawings'
import type { DocsEditor } from '../editing/editor'
import { DOCS_STRINGS, type DocsKey } from '../strings'
import type { GroupProps } from './group'
import { placeOptions } from './ParagraphFields'

const CM_PER_PX = 2.54 / 96
const LEAST_CM = 0.2
const WRAPS: readonly { value: ImageWrap | ''; key: DocsKey }[] = [
  { value: '', key: 'wrapInLine' },
  { value: 'square-left', key: 'wrapLeft' },
  { value: 'square-right', key: 'wrapRight' },
  { value: 'topBottom', key: 'wrapAboveBelow' },
  { value: 'front', key: 'wrapFront' },
  { value: 'behind', key: 'wrapBehind' },
]
/** Asked once more after something else was selected. */
const NOTHING: DrawingHere = {
  kind: 'picture',
  widthPx: 0,
  heightPx: 0,
  rotDeg: 0,
  flipH: false,
  flipV: false,
  wrap: null,
  offsetXEmu: 0,
  offsetYEmu: 0,
  zOrder: 0,
  align: 'left',
}

export function isAtDrawing({ view }: DocsEditor): boolean {
  return drawingAt(view.state) !== undefined
}

export function PictureGroup({ desk: { editor, actions } }: GroupProps) {
  const t = useStrings(DOCS_STRINGS)
  const now = useStore(editor, ({ state }) => drawingAt(state) ?? NOTHING)
  const { kind, widthPx, heightPx, rotDeg, flipH, flipV, wrap, offsetXEmu, offsetYEmu, align } = now
  const set = (change: Parameters<typeof setDrawing>[0]): void => void editor.run(setDrawing(change))
  // A picture keeps its proportions.
  const setSize = (side: 'widthPx' | 'heightPx', px: number): void => {
    const factor = px / now[side]
    if (kind === 'box') set({ [side]: Math.round(px) })
    else set({ widthPx: Math.round(widthPx * factor), heightPx: Math.round(heightPx * factor) })
  }
  const side = (name: 'widthPx' | 'heightPx', label: DocsKey) => (
    <Field label={t(label)}>
      {/* A text box may be as high as its text. */}
      <NumberField
        unit="cm"
        step={0.1}
        least={LEAST_CM}
        value={now[name] * CM_PER_PX || undefined}
        onApply={cm => setSize(name, cm / CM_PER_PX)}
      />
    </Field>
  )
  const offset = (name: 'offsetXEmu' | 'offsetYEmu', label: DocsKey, emu: number) => (
    <Field label={t(label)}>
      <NumberField
        unit="cm"
        step={0.1}
        value={(emu / EMU_PER_PX) * CM_PER_PX}
        onApply={cm => set({ [name]: Math.round((cm / CM_PER_PX) * EMU_PER_PX) })}
      />
    </Field>
  )
  const usual = WRAPS.some(({ value }) => value === (wrap ?? ''))
  return (
    <>
      <PanelRow>
        {side('widthPx', 'width')}
        {side('heightPx', 'height')}
      </PanelRow>
      <Field label={t('wrapping')}>
        <Dropdown
          ariaLabel={t('wrapping')}
          value={wrap ?? ''}
          options={[
            ...WRAPS.filter(({ value }) => value !== '' || kind !== 'box' || wrap === null).map(({ value, key }) => ({
              value,
              label: t(key),
            })),
            // Along an outline, on the side that the file says.
            ...(usual || !wrap ? [] : [{ value: wrap, label: t(wrap.endsWith('left') ? 'wrapLeft' : 'wrapRight') }]),
          ]}
          onPick={value => set({ wrap: (value || null) as ImageWrap | null })}
        />
      </Field>
      {kind === 'picture' && wrap === null && (
        <Segments label={t('alignment')} value={align} options={placeOptions(t)} onPick={place => set({ align: place })} />
      )}
      {(wrap === 'front' || wrap === 'behind') && (
        <PanelRow>
          {offset('offsetXEmu', 'fromLeft', offsetXEmu)}
          {offset('offsetYEmu', 'fromParagraph', offsetYEmu)}
        </PanelRow>
      )}
      <PanelRow>
        <NumberField
          sign={<RotateCw />}
          aria-label={t('rotation')}
          unit="°"
          decimals={0}
          value={rotDeg}
          onApply={degrees => set({ rotDeg: degrees })}
        />
        <span className="format-buttons">
          <IconButton
            size="small"
            icon={<FlipVertical2 />}
            label={t('flipAcross')}
            aria-pressed={flipH}
            onClick={() => set({ flipH: !flipH })}
          />
          <IconButton
            size="small"
            icon={<FlipHorizontal2 />}
            label={t('flipDown')}
            aria-pressed={flipV}
            onClick={() => set({ flipV: !flipV })}
          />
        </span>
      </PanelRow>
      <span className="format-buttons">
        <IconButton
          size="small"
          icon={<BringToFront />}
          label={t('toFront')}
          disabled={wrap === null}
          onClick={() => set({ zOrder: drawingOrder(editor.view.state.doc).most + 1 })}
        />
        <IconButton
          size="small"
          icon={<SendToBack />}
          label={t('toBack')}
          disabled={wrap === null}
          onClick={() => set({ zOrder: drawingOrder(editor.view.state.doc).least - 1 })}
        />
        {kind === 'picture' && (
          <IconButton size="small" icon={<ImageUp />} label={t('replacePicture')} onClick={() => void actions.replacePicture()} />
        )}
        <IconButton size="small" icon={<Copy />} label={t('copy')} onClick={actions.copy} />
      </span>
    </>
  )
}
