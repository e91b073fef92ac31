// The layouts and masters that a presentation offers.

import { present } from '../../../common'
import { firstTag, readAttr } from '../../office-graphics/markup'
import { relationshipKind, resolveRelTarget } from '../../office-graphics/package'
import { at, attr, findChild, findChildren, rootOf } from '../../office-graphics/xml'
import { LAYOUTS_FOLDER, MASTERS_FOLDER, type ElementTransform, type LevelStyle, type Offset, type PackageArchive } from '../model'
import {
  ownPlaceholder,
  parsePlaceholderMap,
  placeholderRef,
  resolvePlaceholderTransform,
  type PlaceholderLayers,
  type PlaceholderRef,
} from './text/placeholders'
import { parseMasterTextStyles } from './text/text-style'
import { parseXfrm } from './transform'

export interface MasterPartEntry {
  partPath: string
  kind: 'master' | 'layout'
  name: string
}

export interface LayoutInfo {
  path: string
  name: string
  layoutType: string
  placeholders: LayoutPlaceholder[]
}

export interface LayoutPlaceholder extends Offset {
  /** As written; both may be empty. */
  type: string
  idx: string
  sz?: string
  orient?: string
  /** What an empty one says. */
  hint: string
}

const PH_HINT_MAP = new Map([
  ['title', 'Click to add title'],
  ['ctrTitle', 'Click to add title'],
  ['subTitle', 'Click to add subtitle'],
  ['obj', 'Click to add content'],
])

/** New slides do without these. */
const FUNCTION_TYPES = ['ftr', 'sldNum', 'dt', 'pic']

/** Each master before its layouts. */
export function listMasterParts(archive: PackageArchive): MasterPartEntry[] {
  const entry = (partPath: string, kind: MasterPartEntry['kind']): MasterPartEntry => ({ partPath, kind, name: nameOf(archive, partPath) })
  return numberedParts(archive.entries.keys(), `${MASTERS_FOLDER}slideMaster`).flatMap(master => {
    const related = [...archive.readRels(master).values()].filter(({ type }) => relationshipKind(type) === 'slideLayout')
    const layouts = related.map(({ target }) => resolveRelTarget(master, target)).toSorted((a, b) => numberOf(a) - numberOf(b))
    return [entry(master, 'master'), ...layouts.map(path => entry(path, 'layout'))]
  })
}

export function listSlideLayouts(archive: PackageArchive): LayoutInfo[] {
  return numberedParts(archive.entries.keys(), `${LAYOUTS_FOLDER}slideLayout`).map(path => {
    const layoutType = readAttr(firstTag(archive.readText(path)!, 'p:sldLayout'), 'type') ?? 'custom'
    return { path, name: nameOf(archive, path), layoutType, placeholders: parseLayoutPlaceholders(archive, path) }
  })
}

/** Many layouts leave the places of the title and the text to their master. */
export function parseLayoutPlaceholders(archive: PackageArchive, layoutPath: string): LayoutPlaceholder[] {
  const layers = layersOf(archive, layoutPath)
  return findChildren(at(rootOf(archive.readText(layoutPath) ?? ''), 'p:cSld', 'p:spTree'), 'p:sp').flatMap(shape => {
    const ref = placeholderRef(at(shape, 'p:nvSpPr'))
    // Some programs number none of them, so that all would stand where the first one does.
    const own = findChild(at(shape, 'p:spPr'), 'a:xfrm')
    const place = ref && !FUNCTION_TYPES.includes(ref.type ?? '') && (own ? parseXfrm(own) : resolvePlaceholderTransform(layers, ref))
    if (!ref || !place) return []
    const { type = '', idx = '' } = ref
    const written = at(shape, 'p:nvSpPr', 'p:nvPr', 'p:ph')
    return [
      present<LayoutPlaceholder>({
        type,
        idx,
        sz: attr(written, 'sz'),
        orient: attr(written, 'orient'),
        ...place.offset,
        hint: placeholderHint(type),
      }),
    ]
  })
}

/** Where the layout wants the placeholder; nothing where it has none for it. */
export function ownPlace(archive: PackageArchive, layoutPath: string, placeholder: PlaceholderRef): ElementTransform | undefined {
  const layers = layersOf(archive, layoutPath)
  const own = layers.layoutPlaceholders && ownPlaceholder(layers.layoutPlaceholders, placeholder)
  return own && resolvePlaceholderTransform(layers, own)
}

/** Where the master has the placeholder, and how its words look there: for slides whose layout has none for it. */
export function placeOnMaster(
  archive: PackageArchive,
  layoutPath: string,
  placeholder: PlaceholderRef,
): (Pick<LevelStyle, 'align' | 'fontSize' | 'color'> & { place: ElementTransform }) | undefined {
  const { masterPath = '' } = archive.resolveSlideChain(layoutPath)
  const { masterPlaceholders } = layersOf(archive, layoutPath)
  const { transform: place, textStyle } = (masterPlaceholders && ownPlaceholder(masterPlaceholders, placeholder)) ?? {}
  if (!place) return undefined
  const { other } = parseMasterTextStyles(archive.readText(masterPath) ?? '')
  const { align, fontSize, color } = { ...other?.levels[0], ...textStyle?.levels[0] }
  return { place, ...present({ align, fontSize, color }) }
}

/** The number of the layout's placeholder, by which that of a slide follows it; nothing where the layout has none for it. */
export function numberOnLayout(archive: PackageArchive, layoutPath: string, placeholder: PlaceholderRef): string | undefined {
  const { layoutPlaceholders } = layersOf(archive, layoutPath)
  return layoutPlaceholders && ownPlaceholder(layoutPlaceholders, placeholder)?.idx
}

/** The place by the texts of a layout and its master, which need not be in a package. */
export function placeByLayout(layoutXml: string, masterXml: string, placeholder: PlaceholderRef): ElementTransform | undefined {
  const [layoutPlaceholders, masterPlaceholders] = [layoutXml, masterXml].map(xml => parsePlaceholderMap(xml))
  return resolvePlaceholderTransform({ layoutPlaceholders, masterPlaceholders }, placeholder)
}

export function placeholderHint(type: string): string {
  return PH_HINT_MAP.get(type) ?? 'Click to add text'
}

function layersOf(archive: PackageArchive, layoutPath: string): PlaceholderLayers {
  const { masterPath = '' } = archive.resolveSlideChain(layoutPath)
  return {
    layoutPlaceholders: archive.derive(layoutPath, parsePlaceholderMap),
    masterPlaceholders: archive.derive(masterPath, parsePlaceholderMap),
  }
}

/** In the order of their numbers. */
function numberedParts(paths: Iterable<string>, start: string): string[] {
  return [...paths]
    .filter(path => path.startsWith(start) && /^\d+\.xml$/.test(path.slice(start.length)))
    .toSorted((a, b) => numberOf(a) - numberOf(b))
}

function numberOf(path: string): number {
  return Number(/(\d+)\.xml$/.exec(path)?.[1] ?? 0)
}

function nameOf(archive: PackageArchive, path: string): string {
  return readAttr(firstTag(archive.readText(path) ?? '', 'p:cSld'), 'name') || path.replace(/^.*\/|\.xml$/g, '')
}
