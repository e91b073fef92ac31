// Lines, ovals, rectangles and groups of them in the older drawings (VML), as boxes that stand where the drawing puts them.

import { EMU_PER_PX, EMU_PER_TWIP } from '../../../office-graphics/geometry'
import { attrsOf, childrenOf, collectTopNodes, findChild, nameOf, type XNode } from '../../../office-graphics/xml'
import { present, type AnchorMeta, type BuildContext, type DocTextbox, type SectionSettings } from '../../model'
import { emuToPx } from '../pictures/units'
import { isAbsolute, isOff, vmlAnchorOf, vmlColorHex, vmlLengthEmu, vmlStyleOf, type VmlStyle } from '../pictures/vml-style'
import { txbxContentParas } from './box-paragraphs'
import { applyAnchor, placeDrawing } from './box-placement'
import { NO_INSETS, straightLine } from './line-box'

/**
 * Looked up by element name before `TYPES` is tried. An element that is missing here and is no
 * `v:shape` gives no box.
 */
const ELEMENTS: Partial<Record<string, string>> = { 'v:oval': 'ellipse', 'v:roundrect': 'roundRect', 'v:line': 'line', 'v:rect': 'rect' }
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
/**
 * The outermost shape has depth 0 and the test is `depth > MAX_DEPTH`, so groups nested nine deep
 * are read and a tenth gives nothing.
 */
const MAX_DEPTH = 8
const LINE_TWIPS = 240

/** Leads from the coordinates around a shape to those of the drawing. */
interface Frame {
  /**
   * Gives EMU. Inside a group, x and y come out in the coordinates of the whole drawing, however
   * deep the group lies.
   */
  emuOf(style: VmlStyle, name: 'x' | 'y' | 'width' | 'height'): number
}

/** Nothing for drawings that stand in the line, which are older pictures and objects for the most part. */
export function vmlShapesOf(top: readonly XNode[], context: BuildContext, section: SectionSettings | undefined): DocTextbox[] {
  return collectTopNodes([...top], 'w:pict').flatMap(drawing =>
    childrenOf(drawing).flatMap(shape => {
      const style = vmlStyleOf(attrsOf(shape)['style'])
      if (!isAbsolute(style)) return []
      const boxes = shapesIn(shape, outermostFrame(shape), context, 0)
      // Without a z-index this is NaN, for which both comparisons below are false: the drawing is
      // then neither behind the text nor given a layer. The same holds for 0.
      const layer = Number.parseInt(style.get('z-index') ?? '', 10)
      const given = vmlAnchorOf(style)
      // Has to come before the alignments are looked at, as it can trade an alignment for an
      // offset.
      const anchor = section ? onMarginAreas(given, section) : given
      // Where there is an alignment, the offset is what was left behind.
      const aligned = { ...(anchor.alignH && { offsetXEmu: undefined }), ...(anchor.alignV && { offsetYEmu: undefined }) }
      const placed = placeDrawing({ ...anchor, ...aligned, noWrap: true, behind: layer < 0 || undefined }, section)
      const placement = layer > 0 ? { ...placed, layer } : placed
      // The boxes of one drawing share one placement, applied after `shapesIn` has written their
      // places within the drawing into their offsets.
      for (const box of boxes) applyAnchor(box, placement, true)
      return boxes
    }),
  )
}

/**
 * Gives a flat list. A group has no box of its own, only those of its children, read through a
 * frame that builds on the one around it.
 */
function shapesIn(shape: XNode, frame: Frame, context: BuildContext, depth: number): DocTextbox[] {
  const name = nameOf(shape) ?? ''
  const attributes = attrsOf(shape)
  const style = vmlStyleOf(attributes['style'])
  if (name === 'v:group') {
    if (depth > MAX_DEPTH) return []
    const inner = groupFrame(shape, style, frame)
    const boxes = childrenOf(shape).flatMap(child => shapesIn(child, inner, context, depth + 1))
    // Children come back in drawing coordinates, so nested groups can be mirrored from the inside
    // out, each about its own middle.
    return style.get('flip')?.includes('x') ? boxes.map(box => mirrored(box, style, frame)) : boxes
  }
  // A type that ends in `t202` gives the number 202 and so a `rect`. Without a type the lookup is
  // for an empty key, which finds nothing.
  const kind = ELEMENTS[name] ?? (name === 'v:shape' ? TYPES[/t(\d+)$/.exec(attributes['type'] ?? '')?.[1] ?? ''] : undefined)
  if (!kind) return []
  const box = kind === 'line' ? lineOf(shape, style, frame) : boxOf(shape, kind, style, frame, context)
  return [{ ...box, readOnly: true, floating: true }]
}

function boxOf(shape: XNode, kind: string, style: VmlStyle, frame: Frame, context: BuildContext): DocTextbox {
  const { filled, fillcolor, stroked } = attrsOf(shape)
  // An image takes the place of both fill and stroke. Without one, the shape is white where no
  // colour can be read, unless `filled` is off, and has a stroke unless `stroked` is off.
  const image = context.mediaByRid.get(attrsOf(findChild(shape, 'v:imagedata') ?? {})['r:id'] ?? '')
  const content = findChild(findChild(shape, 'v:textbox') ?? {}, 'w:txbxContent')
  const heightPx = emuToPx(frame.emuOf(style, 'height'))
  return present<DocTextbox>({
    paras: content ? txbxContentParas(content, context) : [],
    prst: kind === 'rect' ? undefined : kind,
    fill: image || isOff(filled) ? undefined : (vmlColorHex(fillcolor) ?? 'FFFFFF'),
    fillImageDataUrl: image,
    ...(!image && !isOff(stroked) && strokeOf(shape)),
    widthPx: emuToPx(frame.emuOf(style, 'width')),
    heightPx,
    minHeightPx: heightPx,
    offsetXEmu: frame.emuOf(style, 'x'),
    offsetYEmu: frame.emuOf(style, 'y'),
    vAlign: style.get('v-text-anchor') === 'middle' ? 'center' : undefined,
  })
}

function lineOf(shape: XNode, style: VmlStyle, frame: Frame): DocTextbox {
  const { from, to } = attrsOf(shape)
  // Both ends are needed. If either is missing, the box and the `flip` of the style are used
  // instead.
  const [start, end] = [from, to].map(point => point && pointOf(point, frame))
  const flip = style.get('flip') ?? ''
  // A line from 300,100 to 100,400 becomes a box at 100,100 that is 200 wide and 300 high. That it
  // runs leftwards is kept in `flipH`, as 300 > 100.
  const [x, y, width, height] =
    start && end
      ? [Math.min(start[0], end[0]), Math.min(start[1], end[1]), Math.abs(end[0] - start[0]), Math.abs(end[1] - start[1])]
      : (['x', 'y', 'width', 'height'] as const).map(name => frame.emuOf(style, name))
  const stroke = attrsOf(findChild(shape, 'v:stroke') ?? {})
  const hasArrow = (name: string): boolean => (stroke[name] ?? 'none') !== 'none'
  // An arrow at the start alone reverses both flips, so that the line is described from its other
  // end. From x 100 to x 300, `flipH` would be unset; with such an arrow it is true.
  const isTurned = hasArrow('startarrow') && !hasArrow('endarrow')
  const isFlipped = (axis: 0 | 1, letter: string): boolean => (start && end ? start[axis] > end[axis] : flip.includes(letter)) !== isTurned
  const heightPx = emuToPx(height!)
  return present<DocTextbox>({
    paras: [],
    prst: straightLine(hasArrow('startarrow'), hasArrow('endarrow')),
    ...strokeOf(shape),
    widthPx: emuToPx(width!),
    heightPx,
    minHeightPx: heightPx,
    lineDiag: heightPx > 0 || undefined,
    flipH: isFlipped(0, 'x') || undefined,
    flipV: isFlipped(1, 'y') || undefined,
    offsetXEmu: x,
    offsetYEmu: y,
    ...NO_INSETS,
  })
}

function strokeOf(shape: XNode): Pick<DocTextbox, 'borderColor' | 'borderWidthPx'> {
  const { strokecolor, strokeweight } = attrsOf(shape)
  // The weight is wrapped in a style of one entry so that `vmlLengthEmu` can read it. A missing or
  // zero weight leaves the width unset.
  const weight = vmlLengthEmu(new Map([['weight', strokeweight ?? '']]), 'weight')
  return present({ borderColor: vmlColorHex(strokecolor) ?? '000000', borderWidthPx: weight ? weight / EMU_PER_PX : undefined })
}

/** Its place is that of the drawing, which counts from the anchor. */
function outermostFrame(shape: XNode): Frame {
  // A `v:line` keeps its x and y, since `lineOf` needs the real ends to find the box and its
  // direction.
  const isLine = nameOf(shape) === 'v:line'
  return { emuOf: (style, name) => (!isLine && (name === 'x' || name === 'y') ? 0 : (vmlLengthEmu(style, name) ?? 0)) }
}

function groupFrame(group: XNode, style: VmlStyle, outer: Frame): Frame {
  const pair = (name: string, otherwise: number): [number, number] => {
    const [x, y] = (attrsOf(group)[name] ?? '').split(/[,\s]+/).map(text => Number.parseInt(text, 10))
    // `||` catches NaN as well as 0, so a `coordsize` of 0 becomes 1000 and the divisions below do
    // not meet a zero.
    return [x || otherwise, y || otherwise]
  }
  const [columns, rows] = pair('coordsize', 1000)
  const [left, top] = pair('coordorigin', 0)
  const [scaleX, scaleY] = [outer.emuOf(style, 'width') / columns, outer.emuOf(style, 'height') / rows]
  const [x, y] = [outer.emuOf(style, 'x'), outer.emuOf(style, 'y')]
  // Lengths in a group count in its own units, so just the leading number is read. A missing one
  // is 0.
  const number = (own: VmlStyle, name: string): number => Number.parseFloat(own.get(name) ?? '') || 0
  return {
    emuOf(own, name) {
      // For a group at 0 that is 2,000,000 EMU wide with 1000 columns, `scaleX` is 2000. A child
      // with left 600 and an origin of 500 then stands at 100 * 2000 = 200,000.
      if (name === 'x') return Math.round(x + (number(own, 'left') - left) * scaleX)
      if (name === 'y') return Math.round(y + (number(own, 'top') - top) * scaleY)
      return Math.round(number(own, name) * (name === 'width' ? scaleX : scaleY))
    },
  }
}

/** Of a `v:line`: two lengths, or two coordinates of its group. */
function pointOf(point: string, frame: Frame): [number, number] {
  const [left = '', top = ''] = point.split(',')
  // Each coordinate goes under two names because a group's frame reads `left` and `top`, while the
  // outermost frame asks for `x` and `y`.
  const style = new Map([
    ['left', left],
    ['top', top],
    ['x', left],
    ['y', top],
  ])
  return [frame.emuOf(style, 'x'), frame.emuOf(style, 'y')]
}

function mirrored(box: DocTextbox, group: VmlStyle, frame: Frame): DocTextbox {
  // With a group from 0 to 900,000, a box at 100,000 that is 200,000 wide moves to 900,000 -
  // 100,000 - 200,000 = 600,000. Its gap to the right edge is now what its gap to the left was.
  const left = frame.emuOf(group, 'x')
  const right = left + frame.emuOf(group, 'width')
  const isLine = box.prst?.startsWith('line')
  return {
    ...box,
    offsetXEmu: left + right - (box.offsetXEmu ?? 0) - (box.widthPx ?? 0) * EMU_PER_PX,
    ...(isLine && { flipH: !box.flipH }),
  }
}

/** Places that count from a margin's own area, as offsets from the page. The footer has a line at least. */
function onMarginAreas(anchor: AnchorMeta, { pageHeight, marginBottom, footerDist = 0 }: SectionSettings): AnchorMeta {
  // This area starts at the top of the page, so the offset can stay as it is.
  if (anchor.relV === 'top-margin-area') return { ...anchor, relV: 'page' }
  if (anchor.relV !== 'bottom-margin-area') return anchor
  // With a page of 15840 twips, a bottom margin of 1440 and a footer distance of 708, the larger
  // of 1440 and 948 counts and the area starts at 14400 twips.
  const top = (pageHeight - Math.max(marginBottom, footerDist + LINE_TWIPS)) * EMU_PER_TWIP
  // The alignment has to go, or `vmlShapesOf` would drop the offset computed here.
  return { ...anchor, relV: 'page', alignV: undefined, offsetYEmu: top + (anchor.offsetYEmu ?? 0) }
}
