// What a placeholder takes from its layout, and behind that from its master.

import { present } from '../../../../common'
import { at, attr, childrenOf, findChild, findChildren, intAttr, nameOf, rootOf, type XNode } from '../../../office-graphics/xml'
import type { ElementTransform, MasterTextStyles, PlaceholderEntry, PlaceholderMap, Sides, TextAnchor, TextStyle, Theme } from '../../model'
import { parseXfrmNode } from '../transform'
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
const PLACEHOLDER_FILL_TAGS = ['a:solidFill', 'a:gradFill', 'a:blipFill', 'a:pattFill', 'a:noFill']

const ANCHOR_MAP = new Map<string | undefined, TextAnchor>([
  ['t', 'top'],
  ['ctr', 'middle'],
  ['b', 'bottom'],
])

/** Of a layout's or master's text. Placeholders that say nothing are left out; without XML there are none. */
export function parsePlaceholderMap(xml: string, theme?: Theme): PlaceholderMap {
  const shapes = findChildren(at(rootOf(xml), 'p:cSld', 'p:spTree'), 'p:sp').slice(0, MOST_SHAPES)
  return { entries: shapes.flatMap(shape => placeholderEntry(shape, theme) ?? []) }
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
  const found = fromEitherLayer(layers, ref, 'transform')
  return found && { ...found, offset: { ...found.offset } }
}

export function resolvePlaceholderAnchor(layers: PlaceholderLayers, ref: PlaceholderRef): TextAnchor | undefined {
  return fromEitherLayer(layers, ref, 'anchor')
}

/** Side by side: the layout's win. */
export function resolvePlaceholderInsets(layers: PlaceholderLayers, ref: PlaceholderRef): Partial<Sides> {
  const { layoutPlaceholders, masterPlaceholders } = layers
  return { ...matchingField(masterPlaceholders, ref, 'insets'), ...matchingField(layoutPlaceholders, ref, 'insets') }
}

/** The layer tells whose picture relationships a picture fill goes by. */
export function resolvePlaceholderFillSpPr(
  layers: PlaceholderLayers,
  ref: PlaceholderRef,
): { fillSpPr: XNode; layer: 'layout' | 'master' } | undefined {
  const layout = matchingEntry(layers.layoutPlaceholders, ref)?.fillSpPr
  if (layout) return { fillSpPr: layout, layer: 'layout' }
  const master = matchingEntry(layers.masterPlaceholders, ref)?.fillSpPr
  return master && { fillSpPr: master, layer: 'master' }
}

/** A placeholder of the layout decides even when it is a plain rectangle. */
export function resolvePlaceholderPresetGeom(layers: PlaceholderLayers, ref: PlaceholderRef): PlaceholderEntry['presetGeom'] {
  const entry = matchingEntry(layers.layoutPlaceholders, ref) ?? matchingEntry(layers.masterPlaceholders, ref)
  return entry?.presetGeom
}

/** The stronger style comes first. */
export function placeholderStyleChain(
  layers: PlaceholderLayers,
  masterStyles: MasterTextStyles | undefined,
  ref: PlaceholderRef,
): TextStyle[] {
  const type = ref.type ?? 'body'
  const family = TITLE_TYPES.includes(type) ? 'title' : BODY_TYPES.includes(type) ? 'body' : 'other'
  return [
    matchingField(layers.layoutPlaceholders, ref, 'textStyle'),
    matchingField(layers.masterPlaceholders, ref, 'textStyle'),
    masterStyles?.[family],
  ].filter(style => style !== undefined)
}

function fromEitherLayer<Field extends 'transform' | 'anchor'>(
  { layoutPlaceholders, masterPlaceholders }: PlaceholderLayers,
  ref: PlaceholderRef,
  field: Field,
): PlaceholderEntry[Field] {
  return matchingField(layoutPlaceholders, ref, field) ?? matchingField(masterPlaceholders, ref, field)
}

/** Among the placeholders that have this field. */
function matchingField<Field extends 'transform' | 'textStyle' | 'anchor' | 'insets'>(
  map: PlaceholderMap | undefined,
  ref: PlaceholderRef,
  field: Field,
): PlaceholderEntry[Field] {
  const candidates = map?.entries.filter(entry => entry[field] !== undefined) ?? []
  // The number alone tells too little to hand down how text stands in its box.
  return bestMatch(candidates, ref, field !== 'anchor' && field !== 'insets')?.[field]
}

function matchingEntry(map: PlaceholderMap | undefined, ref: PlaceholderRef): PlaceholderEntry | undefined {
  return bestMatch(map?.entries ?? [], ref, true)
}

/** Tries from the closest likeness to the loosest. */
function bestMatch(
  candidates: readonly PlaceholderEntry[],
  { type = 'body', idx = '' }: PlaceholderRef,
  byNumberAlone: boolean,
): PlaceholderEntry | undefined {
  const family = [TITLE_TYPES, BODY_TYPES].find(types => types.includes(type))
  return (
    candidates.find(entry => entry.type === type && entry.idx === idx) ??
    (byNumberAlone && idx ? candidates.find(entry => entry.idx === idx) : undefined) ??
    candidates.find(entry => entry.type === type) ??
    candidates.find(entry => family?.includes(entry.type))
  )
}

function placeholderEntry(shape: XNode, theme: Theme | undefined): PlaceholderEntry | undefined {
  const ref = placeholderRef(at(shape, 'p:nvSpPr'))
  if (!ref) return undefined
  const spPr = at(shape, 'p:spPr')
  const bodyPr = at(shape, 'p:txBody', 'a:bodyPr')
  const geometry = at(spPr, 'a:prstGeom')
  const prst = attr(geometry, 'prst')
  const insets = ownInsets(bodyPr)
  const found = present<Omit<PlaceholderEntry, 'type' | 'idx'>>({
    transform: parseXfrmNode(findChild(spPr, 'a:xfrm')),
    textStyle: parseLstStyleLevels(at(shape, 'p:txBody', 'a:lstStyle'), theme),
    anchor: anchorOf(bodyPr),
    insets: Object.keys(insets).length > 0 ? insets : undefined,
    fillSpPr: childrenOf(spPr).some(child => PLACEHOLDER_FILL_TAGS.includes(nameOf(child) ?? '')) ? spPr : undefined,
    presetGeom: prst && prst !== 'rect' ? present({ prst, avLstRaw: findChild(geometry, 'a:avLst') }) : undefined,
  })
  return Object.keys(found).length > 0 ? { type: ref.type ?? 'body', idx: ref.idx ?? '', ...found } : undefined
}
