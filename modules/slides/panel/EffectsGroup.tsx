// Shadows, glows, mirror images and soft edges.

import { Plus, X } from 'lucide-react'
import { EMU_PER_PT } from '../../../main/office-graphics/geometry'
import type { PictureNode, RenderSlide, ShapeNode } from '../../../main/slides/render/channels'
import { useStrings } from '../../../page/strings'
import { Field, FieldGroup, IconButton, MenuButton, MenuItem, NumberField, PanelGroup } from '../../../page/ui'
import { targetOf, type FoundNode } from '../deck/nodes'
import { toEmu } from '../deck/places'
import { changeSelected, editSelected } from '../deck/selected'
import { SLIDES_STRINGS, type SlidesKey } from '../strings'
import type { SlidesDesk } from '../desk/desk'
import { SlideColour } from './SlideColour'

type EffectName = 'shadow' | 'glow' | 'reflection' | 'softEdge'
/**
 * Keyed by the operation's field names, so that a read effect, a fresh one and a change can be
 * spread over each other, and the number fields can look their values up by name.
 */
type Effect = Record<string, unknown>
type DrawnNode = ShapeNode | PictureNode

interface EffectKind {
  title: SlidesKey
  fresh: Effect
  /** As operations take it. Nothing for an element without it. */
  read: (node: DrawnNode, emu: (px: number) => number) => Effect | undefined
  /** Those that are numbers, and how many of the operation's units one of theirs is. */
  fields: readonly [name: string, label: SlidesKey, unit: string, size: number, most?: number][]
}

/**
 * The order of the keys is the order of the sections in the panel and of the items in the menu for
 * adding.
 */
const EFFECTS: Record<EffectName, EffectKind> = {
  shadow: {
    title: 'shadow',
    fresh: { color: '#00000066', blurRad: 6 * EMU_PER_PT, dist: 3 * EMU_PER_PT, dirDeg: 90 },
    // Renames and converts what is drawn into what setEffects takes: pixels become EMU, scaleX
    // becomes sx. Values without a field in the panel, such as inner or the skews, are read too,
    // because set sends the whole effect and would otherwise drop them.
    read: ({ shadow }, emu) => {
      if (!shadow) return undefined
      const { color, blurPx, distPx, dirDeg, inner, scaleX: sx, scaleY: sy, skewXDeg: kxDeg, skewYDeg: kyDeg, algn } = shadow
      return { color, blurRad: emu(blurPx), dist: emu(distPx), dirDeg, inner, sx, sy, kxDeg, kyDeg, algn }
    },
    fields: [
      ['blurRad', 'blur', 'pt', EMU_PER_PT],
      ['dist', 'distance', 'pt', EMU_PER_PT],
      ['dirDeg', 'direction', '°', 1, 360],
    ],
  },
  glow: {
    title: 'glow',
    fresh: { color: '#4472C480', radius: 8 * EMU_PER_PT },
    read: ({ glow }, emu) => glow && { color: glow.color, radius: emu(glow.blurPx) },
    fields: [['radius', 'size', 'pt', EMU_PER_PT]],
  },
  reflection: {
    title: 'mirror',
    fresh: { blurRad: 0, startA: 0.5, endPos: 0.5, dist: 0 },
    // Opacity and end position stay fractions. Their fields have a size of 0.01, so a startA of
    // 0.5 is shown as 50 %, and an entered 30 is sent as 0.3.
    read: ({ reflection }, emu) =>
      reflection && {
        blurRad: emu(reflection.blurPx),
        startA: reflection.startAlpha,
        endPos: reflection.endPos,
        dist: emu(reflection.distPx),
      },
    fields: [
      ['startA', 'opacity', '%', 0.01, 100],
      ['endPos', 'size', '%', 0.01, 100],
      ['dist', 'distance', 'pt', EMU_PER_PT],
    ],
  },
  softEdge: {
    title: 'softEdges',
    fresh: { radius: 5 * EMU_PER_PT },
    // A width of zero counts as no soft edge, so the effect is then offered for adding.
    read: ({ softEdgePx }, emu) => (softEdgePx ? { radius: emu(softEdgePx) } : undefined),
    fields: [['radius', 'size', 'pt', EMU_PER_PT]],
  },
}

interface EffectsGroupProps {
  desk: SlidesDesk
  selection: readonly FoundNode[]
  slide: RenderSlide
}

export function EffectsGroup({ desk: { editor }, selection, slide }: EffectsGroupProps) {
  const t = useStrings(SLIDES_STRINGS)
  const nodes = selection.flatMap(({ node }) => (isDrawn(node) ? [node] : []))
  const names = Object.keys(EFFECTS) as EffectName[]
  const emu = (px: number): number => toEmu(px, slide)
  // For each effect, what the first selected element that has it says. That one stands for the
  // whole selection in the fields; undefined means that none of the drawn elements has it.
  const found = new Map(names.map(name => [name, nodes.map(node => EFFECTS[name].read(node, emu)).find(one => one !== undefined)]))
  // Null takes the effect away, while a key left out of effects is simply not mentioned in the
  // operation.
  const remove = (name: EffectName): void => void editSelected(editor, { op: 'setEffects', effects: { [name]: null } })
  /** What the change leaves out stays as each element has it. */
  const set = (name: EffectName, change: Effect): void =>
    void changeSelected(editor, (element, { id }) => {
      // Elements inside of a group give no operation, so in a mixed selection the others still
      // change.
      if (!isDrawn(element.node) || element.group) return []
      // The fresh values step in only for an element that lacks the effect altogether. Changing
      // the radius of a glow to 12 pt keeps the colour of an element that glows already, and gives
      // one without a glow the fresh colour with 12 pt. The menu for adding passes an empty
      // change, which leaves the fresh values as they are.
      const effect = { ...(EFFECTS[name].read(element.node, emu) ?? EFFECTS[name].fresh), ...change }
      // An edge has a width and nothing else.
      return { op: 'setEffects', ...targetOf(id, element), effects: { [name]: name === 'softEdge' ? effect.radius : effect } }
    })
  // An effect is offered here only while no drawn element of the selection has it, so it is either
  // in the menu or has a section below.
  const missing = names.filter(name => !found.get(name))
  return (
    <PanelGroup
      title={t('effects')}
      aside={
        missing.length > 0 && (
          <MenuButton align="end" button={<IconButton size="small" icon={<Plus />} label={t('addEffect')} />}>
            {missing.map(name => (
              <MenuItem key={name} onPick={() => set(name, {})}>
                {t(EFFECTS[name].title)}
              </MenuItem>
            ))}
          </MenuButton>
        )
      }
    >
      {names.map(name => {
        const effect = found.get(name)
        if (!effect) return null
        // A field shows the stored value divided by its size, rounded to one decimal, and
        // multiplies by the same size on the way back: a blur of 6 * EMU_PER_PT appears as 6 pt.
        // Fields without a limit of their own stop at 1000.
        const { title, fields } = EFFECTS[name]
        const { color } = effect
        // What follows the first seven characters is the alpha, and it is put back behind the
        // picked colour: '#00000066' with a picked '#FF0000' becomes '#FF000066'. Without this, a
        // new colour would make a soft shadow opaque.
        const setColour = (value: string): void => set(name, { color: value + String(color).slice(7) })
        return (
          <div key={name} className="format-effect" role="group" aria-label={t(title)}>
            <div className="format-effect-head">
              {t(title)}
              <IconButton size="small" icon={<X />} label={t('removeEffect', { name: t(title) })} onClick={() => remove(name)} />
            </div>
            <div className="format-effect-fields">
              {typeof color === 'string' && (
                <FieldGroup label={t('colour')}>
                  <SlideColour editor={editor} label={t('colour')} current={color} onPick={setColour} />
                </FieldGroup>
              )}
              {fields.map(([field, label, unit, size, most = 1000]) => (
                <Field key={field} label={t(label)}>
                  <NumberField
                    value={Math.round((Number(effect[field]) / size) * 10) / 10}
                    unit={unit}
                    least={0}
                    most={most}
                    onApply={value => set(name, { [field]: value * size })}
                  />
                </Field>
              ))}
            </div>
          </div>
        )
      })}
    </PanelGroup>
  )
}

/**
 * Narrows the type as well, so callers may read stroke and the effects afterwards. The outline
 * group and the format panel use it too; what it turns down, such as tables, charts and groups,
 * gets neither outline nor effects there.
 */
export function isDrawn(node: FoundNode['node']): node is DrawnNode {
  return node.type === 'shape' || node.type === 'text' || node.type === 'picture'
}
