import { Plus } from 'lucide-react'
import type { RenderStroke } from '../../../main/slides/render/paints/channels'
import { useStrings } from '../../../page/strings'
import { Dropdown, Field, FieldGroup, IconButton, NumberField, PanelGroup, PanelRow } from '../../../page/ui'
import type { FoundNode } from '../deck/nodes'
import { changingOps, type Change } from '../deck/scripts'
import { changeSelected, restyleSelected } from '../deck/selected'
import { SLIDES_STRINGS } from '../strings'
import type { SlidesDesk } from '../view/desk'
import { common } from './common'
import { isDrawn } from './EffectsGroup'
import { SlideColour } from './SlideColour'

/** Of elements that have none yet. */
const NEW_LINE = { color: '#17212C', widthPt: 1 }

/** By the names that files give them, and what a browser draws for a line of two pixels. */
const DASHES: readonly [string, string][] = [
  ['solid', ''],
  ['sysDot', '2 2'],
  ['sysDash', '6 2'],
  ['dash', '8 6'],
  ['lgDash', '16 6'],
  ['dashDot', '8 6 2 6'],
  ['lgDashDot', '16 6 2 6'],
  ['lgDashDotDot', '16 6 2 6 2 6'],
]

interface LineChange {
  color?: string
  widthPt?: number
  dash?: string
}

export function OutlineGroup({ desk: { editor }, selection }: { desk: SlidesDesk; selection: readonly FoundNode[] }) {
  const t = useStrings(SLIDES_STRINGS)
  const strokes = selection.flatMap(({ node }): (RenderStroke | undefined)[] => (isDrawn(node) ? [node.stroke] : []))
  const colour = common(strokes.map(stroke => stroke?.color.slice(0, 7).toUpperCase() ?? null))
  const widthPt = common(strokes.map(stroke => stroke?.widthPt))
  const dash = common(strokes.map(stroke => stroke?.dashPreset ?? 'solid'))
  /** What the change leaves out stays as each element has it. */
  const set = (change: LineChange): void =>
    void changeSelected(editor, (found, shown) =>
      isDrawn(found.node) ? changingOps(editor, shown, [found], { kind: 'stroke', stroke: changedLine(found.node.stroke, change) }) : [],
    )
  if (colour === null) {
    return (
      <PanelGroup
        title={t('outline')}
        aside={<IconButton size="small" icon={<Plus />} label={t('addOutline')} onClick={() => set({})} />}
      />
    )
  }
  return (
    <PanelGroup title={t('outline')}>
      <PanelRow>
        <FieldGroup label={t('colour')}>
          <SlideColour
            editor={editor}
            label={t('outline')}
            current={colour}
            none={{ label: t('none'), onPick: () => void restyleSelected(editor, { kind: 'stroke' }) }}
            onPick={color => set({ color })}
          />
        </FieldGroup>
        <Field label={t('width')}>
          <NumberField value={widthPt} unit="pt" least={0.1} most={100} step={0.5} onApply={points => set({ widthPt: points })} />
        </Field>
      </PanelRow>
      <Field label={t('dashes')}>
        <Dropdown
          ariaLabel={t('dashes')}
          value={dash ?? ''}
          options={DASHES.map(([value, pattern], index) => ({
            value,
            label: t('dashNumber', { number: index + 1 }),
            render: (
              <svg className="format-dash" aria-hidden>
                <line x1={0} x2={120} y1={8} y2={8} strokeDasharray={pattern} />
              </svg>
            ),
          }))}
          onPick={picked => set({ dash: picked })}
        />
      </Field>
    </PanelGroup>
  )
}

function changedLine(line: RenderStroke | undefined, { color, widthPt, dash }: LineChange): Change['stroke'] {
  const { color: oldColor, widthPt: oldWidthPt } = line ?? NEW_LINE
  return { color: color ?? oldColor, widthPt: widthPt ?? oldWidthPt, ...(dash !== undefined && { dash }) }
}
