// What somebody has drawn onto a chart stands in a part of its own, which names pictures in others. On its way to another file a chart
// has all of that in its own text: the shapes in the place of the reference to them, the pictures as data URLs.

import type { ReadonlyBytes } from '../../../common'
import { decodeXmlText } from '../../files/zip'
import { toBase64 } from '../../office-graphics/base64'
import { childTexts, editChild, findElements, rawAttr, readRoot, setAttrs, withoutElements } from '../../office-graphics/markup'
import { parseRelationships, relationshipKind, relsPathFor, resolveRelTarget, type Relationship } from '../../office-graphics/package'
import { applySplices } from '../../office-graphics/xml'
import { withUsualPrefix } from './usual-prefix'

export const USER_SHAPES_REL_TYPE = 'chartUserShapes'
/** What stands behind the looks of a chart, in this order. */
export const PARTS_ORDER = ['c:chart', 'c:spPr', 'c:txPr', 'c:externalData', 'c:printSettings', 'c:userShapes', 'c:extLst']

const USER_SHAPES = 'c:userShapes'
/** Others are seen in no editor but that of slides. */
export const PICTURE_TYPES: Readonly<Partial<Record<string, string>>> = {
  png: 'image/png',
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  gif: 'image/gif',
}
const ANCHORS = ['cdr:relSizeAnchor', 'cdr:absSizeAnchor']
/** Of all pictures together, in letters. Charts are drawn from their text again and again. */
const MOST_PICTURES = 6_000_000
const REFERENCE = /\sr:\w+="(?!data:image\/|")/

/** The text of their part, with the pictures in it. Nothing for a chart without any. */
export async function userShapesOf(
  chartPath: string,
  bytesOf: (path: string) => ReadonlyBytes | undefined | Promise<ReadonlyBytes | undefined>,
): Promise<string | undefined> {
  const related = async (path: string): Promise<(Relationship & { path: string })[]> => {
    const rels = await bytesOf(relsPathFor(path))
    const inside = rels ? parseRelationships(decodeXmlText(rels)).filter(({ external }) => !external) : []
    return inside.map(one => ({ ...one, path: resolveRelTarget(path, one.target) }))
  }
  const part = (await related(chartPath)).find(({ type }) => relationshipKind(type) === USER_SHAPES_REL_TYPE)
  const bytes = part && (await bytesOf(part.path))
  if (!bytes) return undefined
  const pictures = new Map<string, string>()
  let room = MOST_PICTURES
  for (const { id, type, path } of await related(part.path)) {
    const mediaType = relationshipKind(type) === 'image' ? PICTURE_TYPES[path.slice(path.lastIndexOf('.') + 1).toLowerCase()] : undefined
    const picture = mediaType && (await bytesOf(path))
    if (!picture || picture.length * 1.4 > room) continue
    const url = `data:${mediaType};base64,${toBase64(picture)}`
    room -= url.length
    pictures.set(id ?? '', url)
  }
  return withPictures(decodeXmlText(bytes), id => pictures.get(id))
}

/** `pictureOf` may also answer a path. Pictures that it does not know keep their names. */
export function withPictures(shapesXml: string, pictureOf: (name: string) => string | undefined): string {
  const blips = findElements(shapesXml, 'a:blip').flatMap(({ from, contentFrom }) => {
    const tag = shapesXml.slice(from, contentFrom)
    const picture = pictureOf(rawAttr(tag, 'r:embed') ?? '')
    return picture === undefined ? [] : [{ from, to: contentFrom, insert: setAttrs(tag, { 'r:embed': picture }) }]
  })
  return applySplices(shapesXml, blips)
}

/** The chart with them in its text, or with a reference to their part; without either it has none. */
export function withUserShapes(chartXml: string, shapesXml: string | undefined): string {
  const root = shapesXml === undefined ? undefined : readRoot(shapesXml)
  const shapes = root?.name === USER_SHAPES ? shapesXml!.slice(root.from, root.to) : undefined
  return editChild(chartXml, PARTS_ORDER, USER_SHAPES, () => shapes)
}

/** Takes them out of the text again; nothing where it holds none. */
export function takeUserShapes(chartXml: string): { chartXml: string; shapesXml?: string } {
  const found = childTexts(chartXml).find(({ name }) => name === USER_SHAPES)?.text
  const shapesXml = found && readRoot(found)!.children.length > 0 ? found : undefined
  return { chartXml: withUserShapes(chartXml, undefined), ...(shapesXml !== undefined && { shapesXml }) }
}

/** The text of a part that was changed, with what is drawn onto the chart as the part had it: no editor changes that. */
export function withStoredUserShapes(chartXml: string, storedXml: string): string {
  const stored = childTexts(withUsualPrefix(storedXml)).find(({ name }) => name === USER_SHAPES)?.text
  return withUserShapes(chartXml, stored)
}

/** Names that lead to another part would lead to a wrong one elsewhere. */
export function withoutBoundShapes(chartXml: string): string {
  const { shapesXml } = takeUserShapes(chartXml)
  return withUserShapes(chartXml, shapesXml && withoutElements(shapesXml, ANCHORS, anchor => REFERENCE.test(anchor)))
}
