// What a placeholder takes from its layout, and behind that from its master.

import { present } from '../../../../common'
import { at, attr, childrenOf, findChild, findChildren, intAttr, nameOf, rootOf, type XNode } from '../../../office-graphics/xml'
import type { Sides } from '../../../office-graphics/paints'
import type { ElementTransform, MasterTextStyles, PlaceholderEntry, PlaceholderMap, TextAnchor, TextStyle, Theme } from '../../model'
import { parseXfrmNode } from '../transform'
import type { MediaRels } from '../parse-context'
import { parseLstStyleLevels } from './text-style'

/** The `type` and `idx` of a slide's placeholder as written. */
export interface PlaceholderRef {
  type?: string
  idx?: string
}

/** The placeholders of a layout and of its master. */
export interface PlaceholderLayers {
  layoutPlaceholders?: PlaceholderMap
  masterPlaceholders?: PlaceholderMap
}

/** Every placeholder of a slide looks through all of them, and no layout has that many. */
const MOST_SHAPES = 1000

const TITLE_TYPES = ['title', 'ctrTitle']
const BODY_TYPES = ['body', 'subTitle', 'obj', '']
const FURNITURE_TYPES = ['dt', 'ftr', 'sldNum', 'hdr']
const PLACEHOLDER_FILL_TAGS = ['a:solidFill', 'a:gradFill', 'a:blipFill', 'a:pattFill', 'a:noFill']

const ANCHOR_MAP = new Map<string | undefined, TextAnchor>([
  ['t', 'top'],
  ['ctr', 'middle'],
  ['b', 'bottom'],
])

/** The placeholders of a layout's or master's text; without XML there are none. */
export function parsePlaceholderMap(xml: string, theme?: Theme, media?: MediaRels): PlaceholderMap {
  const shapes = findChildren(at(rootOf(xml), 'p:cSld', 'p:spTree'), 'p:sp').slice(0, MOST_SHAPES)
  return { entries: shapes.flatMap(shape => placeholderEntry(shape, theme, media) ?? []) }
}

export function placeholderRef(nonVisual: XNode): PlaceholderRef | undefined {
  const placeholder = findChild(at(nonVisual, 'p:nvPr'), 'p:ph')
  return placeholder && present<PlaceholderRef>({ type: attr(placeholder, 'type'), idx: attr(placeholder, 'idx') })
}

export function anchorOf(bodyPr: XNode): TextAnchor | undefined {
  return ANCHOR_MAP.get(attr(bodyPr, 'anchor'))
}

export function ownInsets(bodyPr: XNode): Partial<Sides> {
  const inset = (name: string): number | undefined => intAttr(bodyPr, name)
  return present<Partial<Sides>>({ l: inset('lIns'), t: inset('tIns'), r: inset('rIns'), b: inset('bIns') })
}

/** A copy: the slide's element may move. */
export function resolvePlaceholderTransform(layers: PlaceholderLayers, ref: PlaceholderRef): ElementTransform | undefined {
  const { layout, master } = placeholdersBehind(layers, ref)
  const found = layout?.transform ?? master?.transform
  return found && { ...found, offset: { ...found.offset } }
}

export function resolvePlaceholderAnchor(layers: PlaceholderLayers, ref: PlaceholderRef): TextAnchor | undefined {
  const { layout, master } = placeholdersBehind(layers, ref)
  return layout?.anchor ?? master?.anchor
}

/** The room around the text, side by side, and its direction: the layout's win. */
export function resolvePlaceholderBody(layers: PlaceholderLayers, ref: PlaceholderRef): Pick<PlaceholderEntry, 'insets' | 'vert'> {
  const { layout, master } = placeholdersBehind(layers, ref)
  return present({ insets: { ...master?.insets, ...layout?.insets }, vert: layout?.vert ?? master?.vert })
}

/** The layer tells whose picture relationships a picture fill goes by. */
export function resolvePlaceholderFillSpPr(
  layers: PlaceholderLayers,
  ref: PlaceholderRef,
): { fillSpPr: XNode; layer: 'layout' | 'master' } | undefined {
  const { layout, master } = placeholdersBehind(layers, ref)
  if (layout?.fillSpPr) return { fillSpPr: layout.fillSpPr, layer: 'layout' }
  return master?.fillSpPr && { fillSpPr: master.fillSpPr, layer: 'master' }
}

/** A placeholder of the layout decides even when it is a plain rectangle. */
export function resolvePlaceholderPresetGeom(layers: PlaceholderLayers, ref: PlaceholderRef): PlaceholderEntry['presetGeom'] {
  const { layout, master } = placeholdersBehind(layers, ref)
  return (layout ?? master)?.presetGeom
}

/** The stronger style comes first. */
export function placeholderStyleChain(
  layers: PlaceholderLayers,
  masterStyles: MasterTextStyles | undefined,
  ref: PlaceholderRef,
): TextStyle[] {
  const { layout, master } = placeholdersBehind(layers, ref)
  const { type = 'body' } = layout ?? ref
  const family = TITLE_TYPES.includes(type) ? 'title' : BODY_TYPES.includes(type) ? 'body' : 'other'
  return [layout?.textStyle, master?.textStyle, masterStyles?.[family]].filter(style => style !== undefined)
}

/** The placeholder of a layout that belongs to the slide's one, and to no other. */
export function ownPlaceholder({ entries }: PlaceholderMap, ref: PlaceholderRef): PlaceholderEntry | undefined {
  const candidates = entries.filter(entry => kindOf(entry) === kindOf(ref))
  if (kindOf(ref) !== 'body') return candidates[0]
  const numbered = candidates.filter(({ idx }) => (idx || '0') === (ref.idx || '0'))
  return numbered.find(({ type }) => type === (ref.type ?? 'body')) ?? numbered[0]
}

/**
 * Numbers tie a slide to its layout. Between a layout and its master they mean nothing: there the kind counts. What is found may say
 * nothing of a field, which then comes from the master, and never from a neighbour.
 */
function placeholdersBehind(
  { layoutPlaceholders, masterPlaceholders }: PlaceholderLayers,
  ref: PlaceholderRef,
): { layout?: PlaceholderEntry; master?: PlaceholderEntry } {
  const layout = layoutPlaceholders && (ownPlaceholder(layoutPlaceholders, ref) ?? similarPlaceholder(layoutPlaceholders, ref))
  const master = masterPlaceholders?.entries.find(entry => kindOf(entry) === kindOf(layout ?? ref))
  return present({ layout, master })
}

/** For what the layout has lost, or never had. */
function similarPlaceholder({ entries }: PlaceholderMap, { type = 'body' }: PlaceholderRef): PlaceholderEntry | undefined {
  return (
    entries.find(entry => entry.type === type) ??
    (BODY_TYPES.includes(type) ? entries.find(entry => BODY_TYPES.includes(entry.type)) : undefined)
  )
}

/** Which of a master's placeholders stands behind this one. */
function kindOf({ type = 'body' }: PlaceholderRef): string {
  if (TITLE_TYPES.includes(type)) return 'title'
  return FURNITURE_TYPES.includes(type) ? type : 'body'
}

function placeholderEntry(shape: XNode, theme: Theme | undefined, media: MediaRels | undefined): PlaceholderEntry | undefined {
  const ref = placeholderRef(at(shape, 'p:nvSpPr'))
  if (!ref) return undefined
  const spPr = at(shape, 'p:spPr')
  const bodyPr = at(shape, 'p:txBody', 'a:bodyPr')
  const geometry = at(spPr, 'a:prstGeom')
  const prst = attr(geometry, 'prst')
  const insets = ownInsets(bodyPr)
  const found = present<Omit<PlaceholderEntry, 'type' | 'idx'>>({
    transform: parseXfrmNode(findChild(spPr, 'a:xfrm')),
    textStyle: parseLstStyleLevels(at(shape, 'p:txBody', 'a:lstStyle'), theme, media),
    anchor: anchorOf(bodyPr),
    vert: attr(bodyPr, 'vert'),
    insets: Object.keys(insets).length > 0 ? insets : undefined,
    fillSpPr: childrenOf(spPr).some(child => PLACEHOLDER_FILL_TAGS.includes(nameOf(child) ?? '')) ? spPr : undefined,
    presetGeom: prst && prst !== 'rect' ? present({ prst, avLstRaw: findChild(geometry, 'a:avLst') }) : undefined,
  })
  return { type: ref.type ?? 'body', idx: ref.idx ?? '', ...found }
}
