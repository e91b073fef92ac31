// Elements on their way to another place or presentation, with everything that they show.

import {
  TagCursor,
  editChild,
  editFirst,
  findElements,
  firstTag,
  firstTagAttr,
  hasTag,
  intAttr,
  rawAttr,
  rawAttrs,
  setAttrs,
  startTags,
  withoutElements,
} from '../../../office-graphics/markup'
import { applySplices, type Splice } from '../../../office-graphics/xml'
import { relationshipKind, relativeTarget, relsPathFor, resolveRelTarget } from '../../../office-graphics/package'
import { PRESENTATION_PATH, type Offset, type OpenedDeck, type PackageArchive, type Slide, type SlideElement } from '../../model'
import {
  addNumberedPart,
  addRelationship,
  appendRawElements,
  bringTableStyles,
  collectPart,
  defaultTextStyle,
  editShapePart,
  editShapeProperty,
  hasOwnPlace,
  importClipboardParts,
  newGuid,
  nextCNvPrId,
  packageRelationshipGraph,
  patchElementXfrm,
  patchedElementXml,
  pictureXml,
  tableStylesOf,
  withStatedStyle,
  withoutLinks,
  type PartBundle,
} from '../../writer'
import { editTags } from './edit-tags'
import { withNamespaces } from './namespaces'

/** Plain data, which outlives its presentation. */
export interface ElementClipboardItem extends Partial<PartBundle> {
  xml: string
  rels: ClipboardRelationship[]
  /** What the styles of its tables look like. */
  tableStyles?: string[]
  /** Of the presentation that the element comes from, whose texts look so where they say nothing else. */
  defaultTextStyle?: string
  /** The id of the package that the element comes from. */
  deckId?: string
}

export interface ClipboardRelationship {
  rid: string
  type: string
  /** An address outside of the package, or the whole path of a part. */
  target: string
  external?: true
}

const OBJECT_ORDER = ['p:embed', 'p:link', 'p:pic']
/** What copied objects call their picture on the way. */
const PREVIEW_ID = 'preview'
const DIAGRAM_DATA_TYPE = 'application/vnd.openxmlformats-officedocument.drawingml.diagramData+xml'

export function copyElementData({ archive }: OpenedDeck, slide: Slide, element: SlideElement): ElementClipboardItem {
  const own = withoutOldForms(patchedElementXml(element))
  // The layout tells where a placeholder stands, and another one may not know it.
  const placed = hasTag(own, 'p:ph') && !hasOwnPlace(own) ? patchElementXfrm(element, own) : own
  const preview = drawnPreview(element, own)
  const shown = preview ? withPreview(placed, element.transform.offset) : placed
  const xml = withNamespaces(shown, startTags(slide.bodyPrefix, 'p:sld')[0] ?? '')
  const known = archive.readRels(slide.path)
  const bundle: PartBundle = { parts: {}, contentTypes: {} }
  const ids = referencesIn(xml)
  // The picture of a diagram is named only in the diagram's data.
  for (const id of ids) {
    const { type, target } = known.get(id) ?? {}
    const drawing = relationshipKind(type ?? '') === 'diagramData' && drawingIdOf(archive, resolveRelTarget(slide.path, target!))
    if (drawing) ids.add(drawing)
  }
  const rels = Array.from(ids).flatMap((rid): ClipboardRelationship | [] => {
    const relationship = known.get(rid)
    if (!relationship) return []
    const { type, target, external } = relationship
    if (external) return { rid, type, target, external }
    const path = resolveRelTarget(slide.path, target)
    if (relationshipKind(type) !== 'slide') collectPart(archive, path, bundle)
    return { rid, type, target: path }
  })
  if (preview !== undefined) {
    collectPart(archive, preview, bundle)
    rels.push({ rid: PREVIEW_ID, type: 'image', target: preview })
  }
  const tableStyles = tableStylesOf(archive, xml)
  const hasParts = Object.keys(bundle.parts).length > 0
  const textStyle = defaultTextStyle(archive.readText(PRESENTATION_PATH) ?? '')
  return {
    xml,
    rels,
    deckId: archive.id,
    ...(textStyle && { defaultTextStyle: textStyle }),
    ...(tableStyles.length > 0 && { tableStyles }),
    ...(hasParts && bundle),
  }
}

/** Embedded objects have a form for older programs, which looks for its picture in a drawing that stays with the slide. */
function withoutOldForms(xml: string): string {
  const splices = findElements(xml, 'mc:AlternateContent').flatMap(({ from, to }): Splice[] => {
    const forms = xml.slice(from, to)
    const [newer] = findElements(forms, 'mc:Fallback')
    const object = newer && forms.slice(newer.contentFrom, newer.contentTo)
    const isOld = rawAttr(firstTag(forms, 'mc:Choice'), 'Requires') === 'v'
    return isOld && object && hasTag(object, 'p:pic') ? [{ from, to, insert: object }] : []
  })
  return applySplices(xml, splices)
}

/** The picture of an embedded object, where older programs have put it into a drawing that belongs to the whole slide. */
function drawnPreview(element: SlideElement, xml: string): string | undefined {
  const isDrawn = element.type === 'passthrough' && element.kind === 'ole' && !hasTag(xml, 'p:pic')
  return isDrawn ? element.previewPicture?.mediaRef : undefined
}

function withPreview(xml: string, offset: Offset): string {
  const picture = pictureXml('<p:cNvPr id="0" name=""/><p:cNvPicPr/><p:nvPr/>', PREVIEW_ID, offset)
  return editFirst(xml, 'p:oleObj', object => editChild(setAttrs(object, { spid: null }), OBJECT_ORDER, 'p:pic', () => picture))
}

/** Above everything else. Parts that the presentation has already are not written again. Nothing without a slide or items. */
export function pasteElements(
  opened: OpenedDeck,
  slideIndex: number,
  items: readonly ElementClipboardItem[],
  { dx, dy }: { dx: number; dy: number },
): { slide: Slide; elementIds: string[] } | null {
  const slide = opened.deck.slides[slideIndex]
  if (!slide || items.length === 0) return null
  const parts = Object.assign({}, ...items.map(item => item.parts)) as PartBundle['parts']
  const contentTypes = Object.assign({}, ...items.map(item => item.contentTypes)) as PartBundle['contentTypes']
  const landed = importClipboardParts(opened.archive, { parts, contentTypes })
  let nextId = nextCNvPrId(slide)
  const shapeIds = items.map(({ xml }) => startTags(xml, 'p:cNvPr').map(tag => ({ old: rawAttr(tag, 'id') ?? '', id: nextId++ })))
  // Shapes of all items count together: a connector may be glued to one that comes with it.
  const glued = new Map(
    shapeIds
      .flat()
      .toReversed()
      .map(({ old, id }) => [old, id]),
  )
  const ownStyle = defaultTextStyle(opened.archive.readText(PRESENTATION_PATH) ?? '')
  const xmls = items.map((item, index) => {
    const { xml, defaultTextStyle: style = ownStyle } = item
    bringTableStyles(opened.archive, item.xml, item.tableStyles)
    const ids = { relIds: relate(opened.archive, slide.path, item, landed), shapeIds: shapeIds[index]!.map(({ id }) => id), glued }
    return moved(withNewIds(style === ownStyle ? xml : withStatedStyle(xml, style, 'places'), ids), dx, dy)
  })
  return appendRawElements(opened, slideIndex, xmls)
}

/** Gives the slide what the item refers to. Answers the ids by those that the item has for them. */
function relate(
  archive: PackageArchive,
  slidePath: string,
  { rels, deckId }: ElementClipboardItem,
  landed: ReadonlyMap<string, string>,
): Map<string, string> {
  const ids = new Map<string, string>()
  const isData = ({ type }: ClipboardRelationship): boolean => relationshipKind(type) === 'diagramData'
  for (const relationship of rels.toSorted((a, b) => Number(isData(a)) - Number(isData(b)))) {
    const { rid, type, target, external } = relationship
    // Slides of another presentation have the same paths.
    const isLost = !external && !landed.has(target) && (deckId !== archive.id || !archive.has(target))
    if (isLost) continue
    const path = landed.get(target) ?? target
    const wanted = isData(relationship) ? dataWithDrawing(archive, path, ids) : path
    const existing = Array.from(archive.readRels(slidePath)).find(
      ([, other]) =>
        other.type === type &&
        (external ? other.external && other.target === target : resolveRelTarget(slidePath, other.target) === wanted),
    )
    const isExternal = external === true
    const added = { kind: type, target: isExternal ? target : relativeTarget(slidePath, wanted), isExternal }
    ids.set(rid, existing?.[0] ?? addRelationship(archive, slidePath, added))
  }
  return ids
}

/** The data of a diagram names its picture by an id of the slide. Where that is taken, the diagram gets data of its own. */
function dataWithDrawing(archive: PackageArchive, path: string, ids: ReadonlyMap<string, string>): string {
  const id = drawingIdOf(archive, path)
  const relId = ids.get(id ?? '')
  if (relId === undefined || relId === id) return path
  const data = editTags(archive.readText(path)!, name => (name === 'dsp:dataModelExt' ? { relId } : undefined))
  if (!packageRelationshipGraph(archive).incoming.has(path)) {
    archive.writeText(path, data)
    return path
  }
  const copy = addNumberedPart(archive, 'ppt/diagrams/data', '.xml', data, DIAGRAM_DATA_TYPE)
  const rels = archive.readBytes(relsPathFor(path))
  if (rels) archive.entries.set(relsPathFor(copy), rels)
  return copy
}

function drawingIdOf(archive: PackageArchive, dataPath: string): string | undefined {
  return firstTagAttr(archive.readText(dataPath) ?? '', 'dsp:dataModelExt', 'relId')
}

interface NewIds {
  relIds: ReadonlyMap<string, string>
  /** In the order of the shapes. */
  shapeIds: number[]
  glued: ReadonlyMap<string, number>
}

function withNewIds(xml: string, { relIds, shapeIds, glued }: NewIds): string {
  const lostLinks = new Set(Array.from(referencesIn(xml)).filter(id => !relIds.has(id)))
  const isLost = (glue: string): boolean => !glued.has(rawAttr(glue, 'id') ?? '')
  const kept = withoutElements(xml, ['a:stCxn', 'a:endCxn'], isLost)
  return editTags(withoutLinks(kept, lostLinks), (name, tag) => {
    const references = Array.from(rawAttrs(tag)).filter(([attribute, id]) => isReference(attribute) && id !== '')
    const changes: Record<string, string | number | undefined> = Object.fromEntries(
      references.map(([attribute, id]) => [attribute, relIds.get(id) ?? '']),
    )
    if (name === 'p:cNvPr') changes.id = shapeIds.shift()
    if (name === 'a:stCxn' || name === 'a:endCxn') changes.id = glued.get(rawAttr(tag, 'id') ?? '')
    if (name === 'a16:creationId') changes.id = newGuid()
    return Object.keys(changes).length > 0 ? changes : undefined
  })
}

function referencesIn(xml: string): Set<string> {
  const ids = new Set<string>()
  const tags = new TagCursor(xml)
  while (tags.next()) {
    if (tags.kind !== 'close') for (const [name, value] of rawAttrs(tags.text)) if (isReference(name) && value !== '') ids.add(value)
  }
  return ids
}

function isReference(attribute: string): boolean {
  return attribute.startsWith('r:')
}

function moved(xml: string, dx: number, dy: number): string {
  const move = (frame: string | undefined): string | undefined =>
    frame &&
    editFirst(frame, 'a:off', place =>
      setAttrs(place, { x: (intAttr(place, 'x') ?? 0) + Math.round(dx), y: (intAttr(place, 'y') ?? 0) + Math.round(dy) }),
    )
  return editShapeProperty(editShapePart(xml, 'p:xfrm', move), 'a:xfrm', move)
}
