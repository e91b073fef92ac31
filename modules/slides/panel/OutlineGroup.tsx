/*
 * Shows and changes the outline of the selected elements that isDrawn accepts, with arrowheads
 * when the selection consists of lines alone. On each render the strokes are gathered, and every
 * property goes through common to get one value for its control. When the common colour is null,
 * meaning no stroke, only a button for adding one is left. The controls hand partial changes to
 * set, which has changedLine complete them from each element's own stroke before changingOps turns
 * them into operations. Removing goes through restyleSelected instead, with a change that names no
 * stroke.
 */
import { Plus } from 'lucide-react'
import type { RenderStroke } from '../../../main/slides/render/paints/channels'
import { useStrings } from '../../../page/strings'
import { Dropdown, Field, FieldGroup, IconButton, NumberField, PanelGroup, PanelRow } from '../../../page/ui'
import type { FoundNode } from '../deck/nodes'
import { changingOps, type Change } from '../deck/scripts'
import { changeSelected, restyleSelected } from '../deck/selected'
import { SLIDES_STRINGS, type SlidesKey } from '../strings'
import type { SlidesDesk } from '../desk/desk'
import { common } from '../desk/common'
import { isDrawn } from './EffectsGroup'
import { SlideColour } from './SlideColour'

/** The line of elements that have none yet. */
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

const ARROW = 'triangle'
/** What lines begin and end with, and how that is drawn. */
const ENDS: readonly [name: string, SlidesKey, path: string, Pick<LineChange, 'headEnd' | 'tailEnd'>][] = [
  ['', 'none', 'M2 8H118', { headEnd: 'none', tailEnd: 'none' }],
  ['tail', 'arrow', 'M2 8H118M112 3L118 8L112 13', { headEnd: 'none', tailEnd: ARROW }],
  ['head', 'arrowAtStart', 'M2 8H118M8 3L2 8L8 13', { headEnd: ARROW, tailEnd: 'none' }],
  ['headtail', 'arrowBoth', 'M2 8H118M112 3L118 8L112 13M8 3L2 8L8 13', { headEnd: ARROW, tailEnd: ARROW }],
]

/**
 * A field that is missing means that this property is not to be touched, which is why all of them
 * are optional.
 */
interface LineChange {
  color?: string
  widthPt?: number
  dash?: string
  headEnd?: string
  tailEnd?: string
}

export function OutlineGroup({ desk: { editor }, selection }: { desk: SlidesDesk; selection: readonly FoundNode[] }) {
  const t = useStrings(SLIDES_STRINGS)
  // A drawn element without an outline stays in the list as undefined, so that it counts when
  // values are compared; one that is not drawn is dropped.
  const strokes = selection.flatMap(({ node }): (RenderStroke | undefined)[] => (isDrawn(node) ? [node.stroke] : []))
  // Alpha and case are levelled out, so '#17212cff' and '#17212C' count as the same. Null stands
  // for an element without a stroke and is told apart from undefined below.
  const colour = common(strokes.map(stroke => stroke?.color.slice(0, 7).toUpperCase() ?? null))
  const widthPt = common(strokes.map(stroke => stroke?.widthPt))
  // A stroke without a preset is a solid one.
  const dash = common(strokes.map(stroke => stroke?.dashPreset ?? 'solid'))
  // Compared with the length of the selection further down: a single element that is not a line
  // hides the arrows.
  const lines = selection.flatMap(({ node }) => ('line' in node && node.line ? [node.line] : []))
  // Spells the same keys as the first column of ENDS: an arrow at both ends gives 'headtail', none
  // gives an empty string. Only the presence of a head counts, not its type.
  const ends = common(lines.map(({ headEnd, tailEnd }) => `${headEnd ? 'head' : ''}${tailEnd ? 'tail' : ''}`))
  /** What the change leaves out stays as each element has it. */
  const set = (change: LineChange): void =>
    void changeSelected(editor, (found, shown) =>
      isDrawn(found.node) ? changingOps(editor, shown, [found], { kind: 'stroke', stroke: changedLine(found.node.stroke, change) }) : [],
    )
  // Adding passes an empty change, so an element without a stroke gets NEW_LINE as it is.
  if (colour === null) {
    return (
      <PanelGroup
        title={t('outline')}
        aside={<IconButton size="small" icon={<Plus />} label={t('addOutline')} onClick={() => set({})} />}
      />
    )
  }
  // Where there is no common value, the dropdowns get one that matches none of their options. For
  // the arrows that is '?', because the empty string already means a line without any.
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
      {lines.length > 0 && lines.length === selection.length && (
        <Field label={t('arrow')}>
          <Dropdown
            ariaLabel={t('arrow')}
            value={ends ?? '?'}
            options={ENDS.map(([value, key, path]) => ({
              value,
              label: t(key),
              render: (
                <svg className="format-dash" fill="none" aria-hidden>
                  <path d={path} />
                </svg>
              ),
            }))}
            onPick={picked => set(ENDS.find(([value]) => value === picked)![3])}
          />
        </Field>
      )}
    </PanelGroup>
  )
}

function changedLine(line: RenderStroke | undefined, { color, widthPt, ...rest }: LineChange): Change['stroke'] {
  // NEW_LINE replaces a missing stroke as a whole; an existing one gives both values itself.
  const { color: oldColor, widthPt: oldWidthPt } = line ?? NEW_LINE
  // Colour and width are always sent, the rest only if the change has it. Picking '#FF0000' for a
  // line of 3 pt gives that colour with a widthPt of 3 and says nothing about dashes or arrows.
  return { color: color ?? oldColor, widthPt: widthPt ?? oldWidthPt, ...rest }
}
