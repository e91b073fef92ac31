// Text boxes, shapes and lines of older drawings (VML), as boxes.

import { EMU_PER_PX, EMU_PER_TWIP } from '../../../office-graphics/geometry'
import { attrsOf, childrenOf, collectNodes, collectTopNodes, findChild, nameOf, type XNode } from '../../../office-graphics/xml'
import { present, tableOf, type AnchorMeta, type BuildContext, type DocTextbox, type RunContext, type SectionSettings } from '../../model'
import { emuToPx } from '../pictures/units'
import {
  isAbsolute,
  isOff,
  lengthEmu,
  vmlAnchorOf,
  vmlColorHex,
  vmlGroupScale,
  vmlLengthEmu,
  vmlShapeDimPx,
  vmlStyleOf,
  type VmlScale,
  type VmlStyle,
} from '../pictures/vml-style'
import { txbxContentParas, txbxHasStructuredContent } from './box-paragraphs'
import { applyAnchor, columnEmu, placeDrawing } from './box-placement'
import { NO_INSETS, straightLine } from './line-box'
import { extentOf, frameOf, pointEmu, type VmlExtent, type VmlFrame } from './vml-frame'
import { vmlWordArtBox } from './vml-letters'

export const TEXT_SHAPES = ['v:shape', 'v:rect', 'v:roundrect']
/**
 * `v:shape` is absent because its kind comes from the number in its type attribute.
 */
const ELEMENTS = tableOf({ 'v:oval': 'ellipse', 'v:roundrect': 'roundRect', 'v:line': 'line', 'v:rect': 'rect' })
/** What `v:shape` is, by the number of its type. Shapes with outlines of their own are left out. */
const TYPES: Partial<Record<string, string>> = {
  1: 'rect',
  2: 'roundRect',
  3: 'ellipse',
  4: 'diamond',
  5: 'triangle',
  6: 'rtTriangle',
  7: 'parallelogram',
  9: 'hexagon',
  13: 'rightArrow',
  20: 'line',
  32: 'line',
  75: 'rect',
  202: 'rect',
}
/** Every box also holds the text of those inside it. */
const MAX_BOX_DEPTH = 4
/**
 * Groups at depths 0 to 8 are opened; one at depth 9 yields nothing, which bounds the recursion of
 * shapesIn.
 */
const MAX_GROUP_DEPTH = 8
/**
 * 240 twips are 12pt, the least height onMarginAreas grants the footer.
 */
const LINE_TWIPS = 240
const BLACK = '000000'
const WHITE = 'FFFFFF'

/**
 * Boxes with text, and decorative letters, in document order; the first one has the index `firstTxbxIndex` among the paragraph's
 * contents. They stand in the line, or beside it by their own offsets.
 */
export function vmlBoxesOf(
  top: readonly XNode[],
  context: RunContext,
  firstTxbxIndex: number,
  section: SectionSettings | undefined,
): DocTextbox[] {
  const boxes: DocTextbox[] = []
  // Counts contents and not boxes, so that later indexes still match the paragraph when a shape
  // yields no box.
  let txbxIndex = firstTxbxIndex
  const walk = (nodes: readonly XNode[], scale: VmlScale | undefined, depth: number): void => {
    for (const node of nodes) {
      const name = nameOf(node)
      if (name === undefined || depth > MAX_BOX_DEPTH) continue
      if (TEXT_SHAPES.includes(name)) {
        // Only the topmost contents count here: those nested inside them take no index of their
        // own.
        const outermost = collectTopNodes(childrenOf(node), 'w:txbxContent').length
        // A shape inside another's text gets no index, which makes textBoxOf mark it read-only.
        // Without contents the shape may still be decorative letters.
        const box = outermost > 0 ? textBoxOf(node, context, scale, depth > 0 ? undefined : txbxIndex) : vmlWordArtBox(node)
        if (box) boxes.push(section && depth === 0 && !scale ? besideText(box, node, section) : box)
        // With an index of 2, a shape with one empty content gives no box, yet the next shape gets
        // 3.
        if (depth === 0) txbxIndex += outermost
      }
      // Groups do not compose: the innermost that says its size counts.
      walk(childrenOf(node), name === 'v:group' ? (vmlGroupScale(node) ?? scale) : scale, name === 'w:txbxContent' ? depth + 1 : depth)
    }
  }
  walk(top, undefined, 0)
  return boxes
}

/** Where text flows around the box, or above and below it, as it does with newer ones. */
function besideText(box: DocTextbox, shape: XNode, section: SectionSettings): DocTextbox {
  // Without a wrap element the type is `none`, and the box keeps the offsets it came with.
  const { type = 'none', side = 'both' } = attrsOf(findChild(shape, 'w10:wrap') ?? {})
  const style = vmlStyleOf(attrsOf(shape)['style'])
  if (type === 'none' || !isAbsolute(style)) return box
  // The offsets textBoxOf took from the style's margins come off first, so that none of them
  // lingers beside the placement applied below.
  const { floating: _, offsetXEmu: _x, offsetYEmu: _y, ...placed } = box
  const topBottom = type === 'topAndBottom'
  // Only `both` needs another name; any other side is passed on as it is.
  const textAt = topBottom ? undefined : side === 'both' ? 'bothSides' : side
  applyAnchor(placed, { ...placeDrawing({ ...vmlAnchorOf(style), topBottom }, section), textAt, widthEmu: columnEmu(section) }, false)
  return placed
}

/**
 * Groups, and shapes with or without text, where the drawing puts them. Nothing for drawings that stand in the line, which are older
 * pictures and objects for the most part.
 */
export function vmlShapesOf(top: readonly XNode[], context: BuildContext, section: SectionSettings | undefined): DocTextbox[] {
  // Each direct child of a w:pict has a style, and so an anchor, of its own.
  return collectTopNodes([...top], 'w:pict').flatMap(drawing =>
    childrenOf(drawing).flatMap(shape => {
      const style = vmlStyleOf(attrsOf(shape)['style'])
      if (!isAbsolute(style)) return []
      // No frame is passed, so the offsets of these boxes count from the corner of the drawing,
      // and the anchor is added afterwards.
      const boxes = shapesIn(shape, undefined, context, 0)
      // Without a z-index this is NaN, which is neither below nor above 0: the drawing then gets
      // neither `behind` nor `layer`. A negative number only sets `behind`.
      const layer = Number.parseInt(style.get('z-index') ?? '', 10)
      const given = vmlAnchorOf(style)
      // This has to come before the alignment step: for the bottom margin area it clears alignV,
      // and so the offset it works out is not dropped there.
      const anchor = section ? onMarginAreas(given, section) : given
      // Where there is an alignment, the offset is what was left behind.
      const aligned = { ...(anchor.alignH && { offsetXEmu: undefined }), ...(anchor.alignV && { offsetYEmu: undefined }) }
      const placed = placeDrawing({ ...anchor, ...aligned, noWrap: true, behind: layer < 0 || undefined }, section)
      const placement = layer > 0 ? { ...placed, layer } : placed
      // One placement serves all boxes of the drawing, which keeps the parts of a group in their
      // places to each other.
      for (const box of boxes) applyAnchor(box, placement, true)
      return boxes
    }),
  )
}

function textBoxOf(shape: XNode, context: RunContext, scale: VmlScale | undefined, txbxIndex: number | undefined): DocTextbox | undefined {
  // Takes nested contents too, so an outer box repeats the text of the boxes inside it.
  const contents = collectNodes(childrenOf(shape), 'w:txbxContent')
  const paras = contents.flatMap(content => txbxContentParas(content, context))
  // Paragraphs without a single run make no box, though vmlBoxesOf still moves its index on.
  if (!paras.some(({ runs }) => runs.length > 0)) return undefined
  const style = vmlStyleOf(attrsOf(shape)['style'])
  const hasNestedBoxes = contents.length > collectTopNodes(childrenOf(shape), 'w:txbxContent').length
  // In a scaled group the place is in the group's coordinates, so the margins are not read as
  // offsets.
  const isFloating = !scale && isAbsolute(style)
  // Read-only holds without an index, with nested boxes or with structured content. Black is the
  // fallback outline inside a scaled group only; elsewhere an unnamed line colour leaves the box
  // without a border.
  return present<DocTextbox>({
    paras,
    txbxIndex,
    readOnly: txbxIndex === undefined || hasNestedBoxes || contents.some(txbxHasStructuredContent) || undefined,
    ...areaOf(shape, style, scale, { line: scale && BLACK }),
    ...(isFloating && { floating: true, offsetXEmu: vmlLengthEmu(style, 'margin-left'), offsetYEmu: vmlLengthEmu(style, 'margin-top') }),
  })
}

/**
 * One box for a shape of a known kind, those of all descendants for a group, and an empty list for
 * anything else, text nodes included. `frame` is the inside of the enclosing group, or undefined
 * at the top, where lengths carry units.
 */
function shapesIn(shape: XNode, frame: VmlFrame | undefined, context: BuildContext, depth: number): DocTextbox[] {
  const name = nameOf(shape) ?? ''
  const attributes = attrsOf(shape)
  const style = vmlStyleOf(attributes['style'])
  const extent = extentOf(style, frame)
  if (name === 'v:group') {
    if (depth > MAX_GROUP_DEPTH) return []
    // A group without a size hands on the outer frame, so its children are measured as if it were
    // not there.
    const inner = frameOf(shape, frame)
    const boxes = childrenOf(shape).flatMap(child => shapesIn(child, inner, context, depth + 1))
    // Children come back already mirrored by their own groups, so nested flips apply from the
    // inside out.
    return style.get('flip')?.includes('x') ? boxes.map(box => mirrored(box, extent)) : boxes
  }
  // The digits after the last `t` choose the kind: `#_x0000_t32` gives 32, a line. A `v:shape`
  // without such a type has no kind and is left out.
  const kind = ELEMENTS[name] ?? (name === 'v:shape' ? TYPES[/t(\d+)$/.exec(attributes['type'] ?? '')?.[1] ?? ''] : undefined)
  if (!kind) return []
  const box = kind === 'line' ? lineOf(shape, style, extent, frame) : shapeOf(shape, kind, style, extent, frame, context)
  return [{ ...box, readOnly: true, floating: true }]
}

function shapeOf(
  shape: XNode,
  kind: string,
  style: VmlStyle,
  { cornerEmu: [offsetXEmu, offsetYEmu] }: VmlExtent,
  frame: VmlFrame | undefined,
  context: BuildContext,
): DocTextbox {
  // A picture takes the place of fill and border together; they are set only where the id finds no
  // media.
  const image = context.mediaByRid.get(attrsOf(findChild(shape, 'v:imagedata') ?? {})['r:id'] ?? '')
  const content = findChild(findChild(shape, 'v:textbox') ?? {}, 'w:txbxContent')
  // Unlike in textBoxOf, a shape that names no colours is white with a black outline.
  const { fill, borderColor, ...size } = areaOf(shape, style, frame?.scale, { fill: WHITE, line: BLACK })
  // A plain rectangle is expressed by leaving `prst` out.
  return present<DocTextbox>({
    paras: content ? txbxContentParas(content, context) : [],
    prst: kind === 'rect' ? undefined : kind,
    ...size,
    ...(image ? { fillImageDataUrl: image } : { fill, borderColor, borderWidthPx: borderColor ? strokeWidthPx(shape) : undefined }),
    offsetXEmu,
    offsetYEmu,
    vAlign: style.get('v-text-anchor') === 'middle' ? 'center' : undefined,
  })
}

/** `otherwise` holds where the shape names no colours. */
function areaOf(
  shape: XNode,
  style: VmlStyle,
  scale: VmlScale | undefined,
  otherwise: { fill?: string; line?: string },
): Pick<DocTextbox, 'widthPx' | 'heightPx' | 'minHeightPx' | 'fill' | 'borderColor'> {
  const { filled, fillcolor, stroked, strokecolor } = attrsOf(shape)
  const heightPx = vmlShapeDimPx(style, 'height', scale)
  // A switch that is off wins over a named colour and over the fallback.
  return {
    widthPx: vmlShapeDimPx(style, 'width', scale),
    heightPx,
    minHeightPx: heightPx,
    fill: isOff(filled) ? undefined : (vmlColorHex(fillcolor) ?? otherwise.fill),
    borderColor: isOff(stroked) ? undefined : (vmlColorHex(strokecolor) ?? otherwise.line),
  }
}

/** From one point to another, or from corner to corner of its extent. */
function lineOf(shape: XNode, style: VmlStyle, extent: VmlExtent, frame: VmlFrame | undefined): DocTextbox {
  const { from, to, strokecolor } = attrsOf(shape)
  // Both points are needed: if one is missing, the extent from the style is used instead.
  const [start, end] = [from, to].map(point => point && pointEmu(point.split(','), frame))
  const flip = style.get('flip') ?? ''
  // From -9pt,12pt to 441pt,12pt the corner is -9pt,12pt, the width 450pt and the height 0. The
  // direction is lost here and comes back through the flips.
  const { cornerEmu, widthEmu, heightEmu } =
    start && end
      ? {
          cornerEmu: [Math.min(start[0], end[0]), Math.min(start[1], end[1])],
          widthEmu: Math.abs(end[0] - start[0]),
          heightEmu: Math.abs(end[1] - start[1]),
        }
      : extent
  const heightPx = emuToPx(heightEmu)
  const stroke = attrsOf(findChild(shape, 'v:stroke') ?? {})
  const hasArrow = (name: string): boolean => (stroke[name] ?? 'none') !== 'none'
  // An arrow at the start alone is drawn by swapping the ends of the line, which means inverting
  // both flips.
  const isTurned = hasArrow('startarrow') && !hasArrow('endarrow')
  // From 0,0 to 10,10 neither axis is flipped; with only a start arrow both are.
  const isFlipped = (axis: 0 | 1, letter: string): boolean => (start && end ? start[axis] > end[axis] : flip.includes(letter)) !== isTurned
  return present<DocTextbox>({
    paras: [],
    prst: straightLine(hasArrow('startarrow'), hasArrow('endarrow')),
    borderColor: vmlColorHex(strokecolor) ?? BLACK,
    borderWidthPx: strokeWidthPx(shape),
    widthPx: emuToPx(widthEmu),
    heightPx,
    minHeightPx: heightPx,
    lineDiag: heightPx > 0 || undefined,
    flipH: isFlipped(0, 'x') || undefined,
    flipV: isFlipped(1, 'y') || undefined,
    offsetXEmu: cornerEmu[0],
    offsetYEmu: cornerEmu[1],
    ...NO_INSETS,
  })
}

/**
 * A missing or zero weight gives undefined and not a width of 0.
 */
function strokeWidthPx(shape: XNode): number | undefined {
  const weight = lengthEmu(attrsOf(shape)['strokeweight'])
  return weight ? weight / EMU_PER_PX : undefined
}

/**
 * Reflects the box about the middle of the group. In a group 200 px wide at 0, a box of 100 px at
 * 100 moves to 200 - 100 - 100 = 0. Lines also change direction; other shapes keep their look.
 */
function mirrored(box: DocTextbox, { cornerEmu: [left], widthEmu }: VmlExtent): DocTextbox {
  const isLine = box.prst?.startsWith('line')
  return {
    ...box,
    offsetXEmu: Math.round(2 * left + widthEmu - (box.widthPx ?? 0) * EMU_PER_PX) - (box.offsetXEmu ?? 0),
    ...(isLine && { flipH: !box.flipH }),
  }
}

/** Places that count from a margin's own area, as offsets from the page. The footer has a line at least. */
function onMarginAreas(anchor: AnchorMeta, { pageHeight, marginBottom, footerDist = 0 }: SectionSettings): AnchorMeta {
  // This area begins at the top edge of the page, so offset and alignment stay valid as they are.
  if (anchor.relV === 'top-margin-area') return { ...anchor, relV: 'page' }
  if (anchor.relV !== 'bottom-margin-area') return anchor
  // With a page of 16000 and a bottom margin of 1000 the area starts at 15000 twips. A footer
  // distance of 900 needs 900 + 240 = 1140, more than the margin, and moves it up to 14860.
  const top = (pageHeight - Math.max(marginBottom, footerDist + LINE_TWIPS)) * EMU_PER_TWIP
  return { ...anchor, relV: 'page', alignV: undefined, offsetYEmu: top + (anchor.offsetYEmu ?? 0) }
}
