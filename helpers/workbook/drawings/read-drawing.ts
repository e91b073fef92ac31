// The objects that float over a worksheet: charts, pictures and shapes, with the cells that they cover.

import type { ReadonlyBytes } from '../../../common'
import { userShapesOf } from '../../../main/charts/parts'
import { partPictureType } from '../../../main/office-graphics/pictures'
import { chartInfo } from '../../../main/xlsx/chart-info'
import { LAST_COLUMN, LAST_ROW, type DrawingAnchor, type VisualObject } from '../../../main/xlsx/contract'
import {
  child,
  flagAttribute,
  numberAttribute,
  numberOf,
  allText,
  readElements,
  type Element,
  type Relationship,
  type WorkbookPackage,
} from '../package'
import type { Theme } from '../styles'
import type { Frame, SheetGrid } from './grid'
import { readShape, readTurn } from './shapes'

export interface DrawingContext {
  pack: WorkbookPackage
  sheetId: string
  theme: Theme
  grid: SheetGrid
}

const CONTENTS = ['pic', 'sp', 'cxnSp', 'graphicFrame', 'grpSp']
const ANCHORS = ['twoCellAnchor', 'oneCellAnchor', 'absoluteAnchor']
/** Among the ways in which an object may follow its cells. */
const KEEPING_SIZE = ['oneCell', 'absolute']
const LAST_INDEX = 10_000
/** The largest value of a coordinate, in EMU. */
const LARGEST = 27_273_042_316_900
const MAX_GROUP_DEPTH = 20
const DRAWING_PATH = /^xl\/drawings\/[\w./-]+\.xml$/

/** An object is found again by the place of its anchor; members of a group have none of their own. */
export async function readDrawing(path: string, context: DrawingContext): Promise<VisualObject[]> {
  const anchors = (await context.pack.parsed(path, xml => readElements(xml, ANCHORS))) ?? []
  const relationships = await context.pack.relationships(path)
  const visuals: VisualObject[] = []
  for (const [index, { element, isFallback }] of anchors.entries()) {
    const anchor = isFallback ? undefined : readAnchor(element, context.grid)
    const content = element.children.find(({ name }) => CONTENTS.includes(name))
    if (!anchor || !content) continue
    const found = await readContent(content, anchor, `${path}#${index}`, { ...context, relationships })
    const isWhole = found.length === 1 && found[0]!.id === `${path}#${index}`
    const place = isWhole && index <= LAST_INDEX && DRAWING_PATH.test(path)
    const keepsSize = element.name !== 'twoCellAnchor' || KEEPING_SIZE.includes(element.attributes['editAs'] ?? '')
    visuals.push(...(place ? [{ ...found[0]!, ...(keepsSize && { keepsSize }), drawingPath: path, drawingIndex: index }] : found))
  }
  return visuals
}

export function mediaTypeOf(path: string, bytes?: ReadonlyBytes): string {
  return partPictureType(path, bytes) ?? 'image/octet-stream'
}

type ContentContext = DrawingContext & { relationships: readonly Relationship[] }

async function readContent(
  content: Element,
  anchor: DrawingAnchor,
  id: string,
  context: ContentContext,
  depth = 0,
): Promise<VisualObject[]> {
  const properties = child(
    content.children.find(one => one.name.startsWith('nv')),
    'cNvPr',
  )
  if (flagAttribute(properties, 'hidden')) return []
  const name = properties?.attributes['name']
  const base = { id, sheetId: context.sheetId, anchor, ...(name && { name }) }
  if (content.name === 'grpSp') return depth > MAX_GROUP_DEPTH ? [] : readGroup(content, anchor, id, context, depth)
  if (content.name === 'graphicFrame') {
    const data = child(content, 'graphic', 'graphicData')
    const diagram = child(data, 'relIds')?.attributes[':dm']
    if (diagram !== undefined) return depth > MAX_GROUP_DEPTH ? [] : readDiagram(diagram, anchor, id, context, depth)
    const reference = child(data, 'chart')?.attributes[':id']
    const chartPath = targetOf(reference, context)
    const read = (chartXml: string) => ({ chartXml, chart: chartInfo(chartXml, context.theme) })
    const { chart, chartXml } = (chartPath === undefined ? undefined : await context.pack.parsed(chartPath, read)) ?? {}
    if (!chart) return []
    const chartShapes = await userShapesOf(chartPath!, path => context.pack.bytes(path))
    return [{ ...base, kind: 'chart', chart, chartPath, chartXml, ...(chartShapes !== undefined && { chartShapes }) }]
  }
  const frame = child(content, 'spPr', 'xfrm')
  const turned = { ...readTurn(frame), ...frameSize(frame) }
  const blip = child(content, 'blipFill', 'blip') ?? child(content, 'spPr', 'blipFill', 'blip')
  const mediaPath = targetOf(blip?.attributes[':embed'], context)
  if (content.name === 'pic') {
    const alpha = numberAttribute(child(blip, 'alphaModFix'), 'amt')
    const media = mediaPath === undefined ? {} : { mediaPath, mediaType: mediaTypeOf(mediaPath) }
    return [
      { ...base, kind: 'image', ...media, ...(alpha !== undefined && { opacity: Math.min(1, Math.max(0, alpha / 100_000)) }), ...turned },
    ]
  }
  const fill = mediaPath === undefined ? {} : { fillMediaPath: mediaPath, fillMediaType: mediaTypeOf(mediaPath) }
  return [{ ...base, kind: 'shape', ...readShape(content, context.theme), ...turned, ...fill }]
}

/** Members stand in the group's own measures, which its frame stretches. */
async function readGroup(
  group: Element,
  anchor: DrawingAnchor,
  id: string,
  context: ContentContext,
  depth: number,
): Promise<VisualObject[]> {
  const outer = context.grid.frameOf(anchor)
  const transform = child(group, 'grpSpPr', 'xfrm')
  const inner = frameOf(child(transform, 'chOff'), child(transform, 'chExt')) ?? frameOf(child(transform, 'off'), child(transform, 'ext'))
  return inner ? readMembers(group, { outer, inner }, id, context, depth) : []
}

/** Whoever has made a diagram has also drawn it, in a part that its data name. Without that it is not shown. */
async function readDiagram(
  reference: string,
  anchor: DrawingAnchor,
  id: string,
  context: ContentContext,
  depth: number,
): Promise<VisualObject[]> {
  const { pack, grid } = context
  const dataPath = targetOf(reference, context)
  const readDrawn = (xml: string) => readElements(xml, ['dataModelExt'])[0]?.element.attributes['relId']
  const path = targetOf(dataPath === undefined ? undefined : await pack.parsed(dataPath, readDrawn), context)
  const tree = path === undefined ? undefined : await pack.parsed(path, xml => readElements(xml, ['spTree'])[0]?.element)
  if (path === undefined || !tree) return []
  const outer = grid.frameOf(anchor)
  const relationships = await pack.relationships(path)
  return readMembers(tree, { outer, inner: { ...outer, x: 0, y: 0 } }, id, { ...context, relationships }, depth)
}

async function readMembers(
  group: Element,
  { outer, inner }: { outer: Frame; inner: Frame },
  id: string,
  context: ContentContext,
  depth: number,
): Promise<VisualObject[]> {
  const members: VisualObject[] = []
  for (const [index, member] of group.children.filter(({ name }) => CONTENTS.includes(name)).entries()) {
    const own = child(member, 'grpSpPr', 'xfrm') ?? child(member, 'spPr', 'xfrm') ?? child(member, 'xfrm')
    const frame = frameOf(child(own, 'off'), child(own, 'ext'))
    if (!frame || inner.width === 0 || inner.height === 0) continue
    const [stretchX, stretchY] = [outer.width / inner.width, outer.height / inner.height]
    const place = context.grid.anchorOf({
      x: outer.x + (frame.x - inner.x) * stretchX,
      y: outer.y + (frame.y - inner.y) * stretchY,
      width: frame.width * stretchX,
      height: frame.height * stretchY,
    })
    members.push(...(await readContent(member, place, `${id}.${index}`, context, depth + 1)))
  }
  return members
}

function readAnchor(anchor: Element, grid: SheetGrid): DrawingAnchor | undefined {
  const from = child(anchor, 'from')
  const to = child(anchor, 'to')
  const size = frameOf(child(anchor, 'pos'), child(anchor, 'ext'))
  if (!from) return size && grid.anchorOf(size)
  const start = readMarker(from)
  if (to) {
    const end = readMarker(to)
    return {
      fromRow: start.row,
      fromColumn: start.column,
      fromRowOffset: start.rowOffset,
      fromColumnOffset: start.columnOffset,
      toRow: end.row,
      toColumn: end.column,
      toRowOffset: end.rowOffset,
      toColumnOffset: end.columnOffset,
      explicitTo: true,
    }
  }
  const first = { fromRow: start.row, fromColumn: start.column, fromRowOffset: start.rowOffset, fromColumnOffset: start.columnOffset }
  const corner = grid.frameOf({ ...first, toRow: start.row, toColumn: start.column, toRowOffset: 0, toColumnOffset: 0 })
  return size && { ...grid.anchorOf({ ...size, x: corner.x, y: corner.y }), ...first }
}

function readMarker(marker: Element): { row: number; column: number; rowOffset: number; columnOffset: number } {
  const number = (name: string, least: number, most: number): number =>
    between(least, Math.trunc(numberOf(allText(child(marker, name))) ?? 0), most)
  return {
    row: number('row', 0, LAST_ROW),
    column: number('col', 0, LAST_COLUMN),
    rowOffset: number('rowOff', -LARGEST, LARGEST),
    columnOffset: number('colOff', -LARGEST, LARGEST),
  }
}

function frameOf(place: Element | undefined, size: Element | undefined): Frame | undefined {
  const number = (element: Element | undefined, name: string): number | undefined => {
    const found = numberAttribute(element, name)
    return found === undefined ? undefined : boundedEmu(found)
  }
  const [width, height] = [number(size, 'cx'), number(size, 'cy')]
  if (width === undefined || height === undefined) return undefined
  return { x: number(place, 'x') ?? 0, y: number(place, 'y') ?? 0, width, height }
}

export function boundedEmu(emu: number): number {
  return between(-LARGEST, emu, LARGEST)
}

function between(least: number, number: number, most: number): number {
  return Math.min(most, Math.max(least, number))
}

/** The anchor of a turned shape holds the box around it. */
function frameSize(frame: Element | undefined): Pick<VisualObject, 'frameWidth' | 'frameHeight'> {
  const size = numberAttribute(frame, 'rot') ? frameOf(undefined, child(frame, 'ext')) : undefined
  // A turned line has no width.
  return size && size.width + size.height > 0 ? { frameWidth: size.width, frameHeight: size.height } : {}
}

/** Parts of the package only: nothing is ever loaded from an address outside. */
function targetOf(id: string | undefined, { relationships, pack }: ContentContext): string | undefined {
  const relationship = relationships.find(one => one.id === id)
  return relationship && !relationship.external ? pack.nameOf(relationship.target) : undefined
}
