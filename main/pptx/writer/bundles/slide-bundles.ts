// Slides on their way to another place or presentation, with everything that they show.

import type { ReadonlyBytes } from '../../../../common'
import {
  appendChildren,
  editChild,
  element,
  findElements,
  firstTag,
  rawAttr,
  readAttr,
  setAttrs,
  startTags,
  withoutElements,
} from '../../../office-graphics/markup'
import { newRelationshipsPart, relationshipKind, relsPathFor, resolveRelTarget, type Relationship } from '../../../office-graphics/package'
import { applySplices } from '../../../office-graphics/xml'
import {
  LAYOUTS_FOLDER,
  MASTERS_FOLDER,
  PRESENTATION_PATH,
  type ElementTransform,
  type OpenedDeck,
  type PackageArchive,
  type SlideSize,
} from '../../model'
import { placeByLayout, type PlaceholderRef } from '../../reader'
import { copyComments, type CopiedComments } from '../comments'
import { getSlideNotes } from '../notes'
import { relatePart } from '../parts'
import { PRESENTATION_ORDER, editPresentation, freeMasterIds, masterIds } from '../presentation'
import { patchSlideXml } from '../save-pptx'
import { BELONGINGS, LINK_TAGS, rememberLinks } from '../slides/gone-slides'
import { defaultTextStyle } from '../text/default-style'
import { bringTableStyles, tableStylesOf } from '../tables/style-list'
import { collectPart, retargeted, textIn, writeParts, type PartBundle } from './part-bundles'

/** Plain data. */
export interface SlideBundle extends PartBundle {
  slideXml: string
  /** Targets inside the package are whole paths. */
  rels: Relationship[]
  layoutName?: string
  slideSize: SlideSize
  /** How its presentation wants texts to look that are no placeholders. */
  defaultTextStyle?: string
  /** What the styles of its tables look like. */
  tableStyles?: string[]
  /** The words of its notes. */
  notes?: string
  comments?: CopiedComments
  /** The id of the package that the slide comes from. */
  deckId: string
  /** The path of the slide's part there. */
  path: string
  /** The slide's layout with its master, for who wants to keep the look. */
  chain?: PartBundle & { layoutPath: string; masterPath: string; themePath?: string }
}

/** Layouts and masters that were fitted to another page, as they were before: the next slide that follows them needs no others. */
const originals = new WeakMap<ReadonlyBytes, string>()

/** Which placeholders tell nothing about what a layout is for. */
const FURNITURE = new Set(['dt', 'ftr', 'sldNum'])

/** Nothing without a slide. */
export function copySlide({ deck, archive }: OpenedDeck, sourceIndex: number): SlideBundle | null {
  const slide = deck.slides[sourceIndex]
  if (!slide) return null
  const bundle: SlideBundle = {
    slideXml: patchSlideXml(slide),
    rels: [],
    parts: {},
    contentTypes: {},
    slideSize: { ...deck.size },
    deckId: archive.id,
    path: slide.path,
  }
  const textStyle = defaultTextStyle(archive.readText(PRESENTATION_PATH) ?? '')
  if (textStyle) bundle.defaultTextStyle = textStyle
  const tableStyles = tableStylesOf(archive, bundle.slideXml)
  if (tableStyles.length > 0) bundle.tableStyles = tableStyles
  const notes = getSlideNotes(archive, slide.path)
  if (notes) bundle.notes = notes
  const comments = copyComments(archive, slide.path)
  if (comments) bundle.comments = comments
  for (const relationship of archive.readRels(slide.path).values()) {
    const kind = relationshipKind(relationship.type)
    if (BELONGINGS.includes(kind)) continue
    const target = relationship.external ? relationship.target : resolveRelTarget(slide.path, relationship.target)
    bundle.rels.push({ ...relationship, target })
    if (!relationship.external && kind !== 'slideLayout' && kind !== 'slide') collectPart(archive, target, bundle)
  }
  const { layoutPath, masterPath, themePath } = archive.resolveSlideChain(slide.path)
  const layoutName = layoutPath && layoutNameOf(archive, layoutPath)
  if (layoutName) bundle.layoutName = layoutName
  if (layoutPath && masterPath) {
    bundle.chain = { layoutPath, masterPath, ...(themePath && { themePath }), parts: {}, contentTypes: {} }
    collectPart(archive, layoutPath, bundle.chain)
  }
  return bundle
}

/** Writes the slide and its parts into the package. It is no slide of the presentation yet. */
export function materializeSlideBundle(archive: PackageArchive, bundle: SlideBundle, slidePath: string, layoutPath: string): void {
  const written = writeParts(archive, bundle)
  const isLost = ({ type, target }: Relationship): boolean =>
    relationshipKind(type) === 'slide' && (bundle.deckId !== archive.id || !archive.has(target))
  const rels = bundle.rels
    .filter(relationship => !isLost(relationship))
    .map(relationship => (relationshipKind(relationship.type) === 'slideLayout' ? { ...relationship, target: layoutPath } : relationship))
  const lost = new Set(bundle.rels.filter(isLost).map(({ id }) => id))
  if (bundle.deckId === archive.id) {
    for (const { id, target } of bundle.rels.filter(isLost)) rememberLinks(archive, target, slidePath, bundle.slideXml, new Set([id!]))
  }
  archive.writeText(slidePath, withoutLinks(bundle.slideXml, lost))
  bringTableStyles(archive, bundle.slideXml, bundle.tableStyles)
  // Whole paths count from the top of the package.
  archive.writeText(
    relsPathFor(slidePath),
    newRelationshipsPart(rels.map(relationship => retargeted(relationship, '', slidePath, written))),
  )
}

/** What the slide's layout is for, such as "obj" for a title with content. Other languages have other names for the same. */
export function sourceLayoutType({ chain }: SlideBundle): string | undefined {
  const type = chain && layoutTypeIn(textIn(chain.parts, chain.layoutPath))
  return type === 'cust' ? undefined : type
}

function layoutTypeIn(layoutXml: string | null | undefined): string | undefined {
  return readAttr(firstTag(layoutXml ?? '', 'p:sldLayout'), 'type')
}

/** What a layout has room for, such as a title and a text. */
function placesIn(layoutXml: string | null | undefined): string {
  const kinds = startTags(layoutXml ?? '', 'p:ph').map(tag => rawAttr(tag, 'type') ?? 'obj')
  return kinds
    .filter(kind => !FURNITURE.has(kind))
    .map(kind => (kind === 'body' ? 'obj' : kind === 'ctrTitle' ? 'title' : kind))
    .toSorted()
    .join(' ')
}

/**
 * The slide's own layout where the presentation has it, else one of the same name, for the same, or with the same places, which the
 * neighbour's master has before others, else that of the neighbour, else the first.
 */
export function chooseLayout(archive: PackageArchive, bundle: SlideBundle, neighbourSlidePath?: string): string | null {
  const { layoutName, chain, deckId } = bundle
  const layouts = archive.partsIn(LAYOUTS_FOLDER)
  if (chain && deckId === archive.id && layouts.includes(chain.layoutPath)) return chain.layoutPath
  const own = chain && findIdenticalLayout(archive, chain)
  if (own) return own
  const neighbour = neighbourSlidePath === undefined ? {} : archive.resolveSlideChain(neighbourSlidePath)
  const type = sourceLayoutType(bundle)
  const places = placesIn(chain && textIn(chain.parts, chain.layoutPath))
  const alike = [
    (path: string) => layoutName !== undefined && layoutNameOf(archive, path) === layoutName,
    (path: string) => type !== undefined && layoutTypeIn(archive.readText(path)) === type,
    (path: string) => places !== '' && placesIn(archive.readText(path)) === places,
  ].reduce<string[]>((found, isAlike) => (found.length > 0 ? found : layouts.filter(isAlike)), [])
  const besideNeighbour = alike.find(path => archive.resolveSlideChain(path).masterPath === neighbour.masterPath)
  return besideNeighbour ?? alike[0] ?? neighbour.layoutPath ?? layouts[0] ?? null
}

/** Where a placeholder stood on the layout that the slide comes from. */
export function sourcePlace({ chain }: SlideBundle, placeholder: PlaceholderRef): ElementTransform | undefined {
  const [layout = '', master = ''] = [chain?.layoutPath, chain?.masterPath].map(path => textIn(chain?.parts ?? {}, path))
  return placeByLayout(layout, master, placeholder)
}

/** The slide's own layout, brought along with its master unless the presentation has them. Nothing when the bundle lacks them. */
export function importSourceLayout(archive: PackageArchive, { chain }: SlideBundle): string | null {
  const master = textIn(chain?.parts ?? {}, chain?.masterPath)
  if (!chain || master === undefined || !archive.readText(PRESENTATION_PATH)?.includes('<p:sldMasterIdLst')) return null
  const identical = findIdenticalLayout(archive, chain)
  if (identical) return identical
  const written = writeParts(archive, chain)
  registerMaster(archive, written.get(chain.masterPath)!)
  return written.get(chain.layoutPath) ?? null
}

/** Replaces a layout or master, which is still known when slides come that follow the old one. */
export function writeFitted(archive: PackageArchive, path: string, fitted: string): void {
  const original = archive.readText(path)!
  archive.writeText(path, fitted)
  originals.set(archive.readBytes(path)!, original)
}

function findIdenticalLayout(
  archive: PackageArchive,
  { parts, layoutPath, masterPath, themePath }: NonNullable<SlideBundle['chain']>,
): string | undefined {
  const [layout, master, theme] = [layoutPath, masterPath, themePath].map(path => textIn(parts, path))
  const cameAs = (path: string): string => originals.get(archive.readBytes(path)!) ?? archive.readText(path)!
  const masters = archive.partsIn(MASTERS_FOLDER)
  const same = masters.filter(path => {
    const ownTheme = archive.resolveSlideChain(path).themePath
    const isSameTheme = theme === undefined || (ownTheme !== undefined && archive.readText(ownTheme) === theme)
    return isSameTheme && withoutLayoutIds(cameAs(path)) === withoutLayoutIds(master!)
  })
  const layouts = same.flatMap(path =>
    Array.from(archive.readRels(path).values()).flatMap(({ type, target }) =>
      relationshipKind(type) === 'slideLayout' ? resolveRelTarget(path, target) : [],
    ),
  )
  return layouts.find(path => archive.has(path) && cameAs(path) === layout)
}

function registerMaster(archive: PackageArchive, masterPath: string): void {
  const nextId = freeMasterIds(archive, masterIds(archive.readText(PRESENTATION_PATH)!, 'p:sldMasterId'))
  const id = nextId()
  const rId = relatePart(archive, PRESENTATION_PATH, 'slideMaster', masterPath)
  editPresentation(archive, xml =>
    editChild(xml, PRESENTATION_ORDER, 'p:sldMasterIdLst', list => appendChildren(list!, element('p:sldMasterId', { id, 'r:id': rId }))),
  )
  archive.writeText(masterPath, editLayoutIds(archive.readText(masterPath)!, nextId))
}

/** A master that was brought along once has other ids for its layouts than at home. */
function withoutLayoutIds(masterXml: string): string {
  return editLayoutIds(masterXml, () => 0)
}

function editLayoutIds(masterXml: string, idOf: () => number): string {
  const splices = findElements(masterXml, 'p:sldLayoutId').map(({ from, to }) => ({
    from,
    to,
    insert: setAttrs(masterXml.slice(from, to), { id: idOf() }),
  }))
  return applySplices(masterXml, splices)
}

function layoutNameOf(archive: PackageArchive, path: string): string | undefined {
  return readAttr(firstTag(archive.readText(path) ?? '', 'p:cSld'), 'name')
}

export function withoutLinks(xml: string, ids: ReadonlySet<string | undefined>): string {
  return ids.size === 0 ? xml : withoutElements(xml, LINK_TAGS, link => ids.has(rawAttr(link, 'r:id')))
}
