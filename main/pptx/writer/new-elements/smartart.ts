// Simple diagrams: plain groups of shapes, so that every program shows them and each shape can be edited.

import { element } from '../../../office-graphics/markup'
import { escapeXmlText } from '../../../office-graphics/xml'
import type { Offset, OpenedDeck, Slide } from '../../model'
import { creationIdXml } from '../creation-id'
import { appendRawElements } from '../materialize'
import { nextCNvPrId } from '../shape-ids'

export interface SmartArtOptions {
  /** "list", "process", "cycle", "pyramid", "matrix" or "venn"; anything else is one box above the others. */
  layout: string
  items: readonly string[]
  offset: Offset
}

interface DiagramShape {
  prst: string
  /** From the group's upper left corner. */
  box: Offset
  text?: string
  color: string
  sizePt?: number
  alpha?: number
}

/**
 * A layout gets at least one and at most `MAX_ITEMS` items, and answers boxes measured from the
 * group's corner. Later shapes in the list are drawn above earlier ones.
 */
type Layout = (items: readonly string[], width: number, height: number) => DiagramShape[]

const SMARTART_PALETTE = ['4472C4', 'ED7D31', 'A5A5A5', 'FFC000', '5B9BD5', '70AD47', '264478', '9E480E'] as const
const MAX_ITEMS = 8
const HAIRLINE = 9525

const LAYOUTS = new Map<string, Layout>([
  ['list', listShapes],
  ['process', processShapes],
  ['cycle', cycleShapes],
  ['pyramid', pyramidShapes],
  ['matrix', matrixShapes],
  ['venn', vennShapes],
])

/** Nothing without a slide or items. Of more than eight items the first eight are shown. */
export function addSmartArt(opened: OpenedDeck, slideIndex: number, options: SmartArtOptions): { slide: Slide; elementId: string } | null {
  // An index outside of the deck gives undefined here and ends in null.
  const slide = opened.deck.slides[slideIndex]
  if (!slide || options.items.length === 0) return null
  const added = appendRawElements(opened, slideIndex, [buildSmartArtXml(slide, options)])
  // One group was handed over, so the last id is that of the group and not of a shape within it.
  return added && { slide: added.slide, elementId: added.elementIds.at(-1)! }
}

function buildSmartArtXml(slide: Slide, { layout, items, offset }: SmartArtOptions): string {
  // The slide does not hold the group yet, so the ids of its shapes are counted on from here: a
  // group with id 7 has shapes 8, 9, 10 and so on. Asking `nextCNvPrId` for each would not see
  // those already given out.
  const id = nextCNvPrId(slide)
  const { cx, cy } = offset
  const shapes = (LAYOUTS.get(layout) ?? hierarchyShapes)(items.slice(0, MAX_ITEMS), cx, cy)
  const nonVisual = `${element('p:cNvPr', { id, name: `SmartArt ${id}` }, creationIdXml())}<p:cNvGrpSpPr/><p:nvPr/>`
  // The inner coordinates begin at 0, 0 and have the size of the group itself. One unit inside is
  // thus one unit on the slide, and the layouts need not know where the group stands.
  const xfrm = boxXml(offset) + element('a:chOff', { x: 0, y: 0 }) + element('a:chExt', { cx, cy })
  const properties = element('p:nvGrpSpPr', {}, nonVisual) + element('p:grpSpPr', {}, element('a:xfrm', {}, xfrm))
  return element('p:grpSp', {}, properties + shapes.map((shape, index) => shapeXml(id + 1 + index, shape)).join(''))
}

function shapeXml(id: number, { prst, box, text, color, sizePt = 12, alpha = 1 }: DiagramShape): string {
  // Opacity is written in thousandths of a percent, so 0.55 becomes 55000. Full opacity needs no
  // element.
  const fill = element('a:srgbClr', { val: color }, alpha < 1 ? element('a:alpha', { val: Math.round(alpha * 100_000) }) : '')
  // Font sizes are in hundredths of a point: 12 becomes 1200.
  const look = element('a:rPr', { sz: sizePt * 100, b: 1 }, '<a:solidFill><a:srgbClr val="FFFFFF"/></a:solidFill>')
  // Connecting lines and empty items still get an empty paragraph, which a text body must have.
  // Item text comes from the caller and is escaped, or a "<" in it would break the slide's XML.
  const paragraph = text ? `<a:p><a:pPr algn="ctr"/><a:r>${look}<a:t>${escapeXmlText(text)}</a:t></a:r></a:p>` : '<a:p/>'
  return (
    `<p:sp><p:nvSpPr>${element('p:cNvPr', { id, name: `SmartShape ${id}` })}<p:cNvSpPr/><p:nvPr/></p:nvSpPr>` +
    `<p:spPr><a:xfrm>${boxXml(box)}</a:xfrm><a:prstGeom prst="${prst}"><a:avLst/></a:prstGeom><a:solidFill>${fill}</a:solidFill></p:spPr>` +
    `<p:txBody><a:bodyPr wrap="square" anchor="ctr" rtlCol="0"><a:normAutofit/></a:bodyPr><a:lstStyle/>${paragraph}</p:txBody></p:sp>`
  )
}

function boxXml({ x, y, cx, cy }: Offset): string {
  return element('a:off', { x, y }) + element('a:ext', { cx, cy })
}

function listShapes(items: readonly string[], width: number, height: number): DiagramShape[] {
  const gap = Math.round(0.04 * height)
  // The gaps are taken off before the height is shared out. Four items in a height of 1000 have
  // gaps of 40 and boxes of 220, with tops at 0, 260, 520 and 780.
  const cy = Math.round((height - gap * (items.length - 1)) / items.length)
  return items.map((text, index) => ({
    prst: 'roundRect',
    box: { x: 0, y: index * (cy + gap), cx: width, cy },
    text,
    color: colorAt(index),
    sizePt: 14,
  }))
}

/** Each arrow reaches a quarter of its width into the one before. */
function processShapes(items: readonly string[], width: number, height: number): DiagramShape[] {
  const overlap = 0.25
  // Each arrow after the first adds three quarters of its width. Four arrows in a width of 1300
  // count as 3.25 widths, so each is 400 wide, they begin at 0, 300, 600 and 900, and the last
  // ends at 1300.
  const cx = Math.round(width / (items.length - (items.length - 1) * overlap))
  const cy = Math.round(0.6 * height)
  return items.map((text, index) => ({
    prst: index === 0 ? 'homePlate' : 'chevron',
    box: { x: Math.round(index * cx * (1 - overlap)), y: Math.round((height - cy) / 2), cx, cy },
    text,
    color: colorAt(index),
  }))
}

function cycleShapes(items: readonly string[], width: number, height: number): DiagramShape[] {
  const cx = Math.round(0.3 * width)
  const cy = Math.round(0.26 * height)
  return items.map((text, index) => {
    // The first item stands at the top, as y grows downwards. The centres run on an ellipse that
    // is smaller than the group by one box, so the outermost boxes touch its edges without leaving
    // it. At 1000 by 1000 the first box of four is at x 350, y 0 and the second ends at x 1000.
    const angle = angleAt(index, items.length, -90)
    const x = Math.round(width / 2 - cx / 2 + (Math.cos(angle) * (width - cx)) / 2)
    const y = Math.round(height / 2 - cy / 2 + (Math.sin(angle) * (height - cy)) / 2)
    return { prst: 'ellipse', box: { x, y, cx, cy }, text, color: colorAt(index) }
  })
}

function pyramidShapes(items: readonly string[], width: number, height: number): DiagramShape[] {
  const cy = Math.round(height / items.length)
  return items.map((text, index) => {
    // The widths grow by equal steps down to the full width: three items in 900 are 300, 600 and
    // 900 wide, beginning at 300, 150 and 0.
    const cx = Math.round((width * (index + 1)) / items.length)
    const box = { x: Math.round((width - cx) / 2), y: index * cy, cx, cy }
    return { prst: index === 0 ? 'triangle' : 'trapezoid', box, text, color: colorAt(index) }
  })
}

function matrixShapes(items: readonly string[], width: number, height: number): DiagramShape[] {
  const gap = Math.round(0.03 * Math.min(width, height))
  // Two columns, filled row by row. Five items need three rows, the last of them with its right
  // place empty.
  const rows = Math.ceil(items.length / 2)
  const cx = Math.round((width - gap) / 2)
  const cy = Math.round((height - gap * (rows - 1)) / rows)
  return items.map((text, index) => ({
    prst: 'roundRect',
    box: { x: (index % 2) * (cx + gap), y: Math.floor(index / 2) * (cy + gap), cx, cy },
    text,
    color: colorAt(index),
  }))
}

/** More than four circles would hide each other. */
function vennShapes(items: readonly string[], width: number, height: number): DiagramShape[] {
  const shown = items.slice(0, 4)
  const side = Math.min(width, height)
  const diameter = Math.round(0.6 * side)
  const distance = Math.round(0.2 * side)
  return shown.map((text, index) => {
    // Two circles lie side by side, the first on the right; other counts begin at the top. With a
    // side of 1000 the circles are 600 wide and 200 off the middle, so two of them share a strip
    // of 200.
    const angle = angleAt(index, shown.length, shown.length === 2 ? 0 : -90)
    const x = Math.round(width / 2 - diameter / 2 + Math.cos(angle) * distance)
    const y = Math.round(height / 2 - diameter / 2 + Math.sin(angle) * distance)
    // Partly transparent, so that the overlaps can be seen.
    return { prst: 'ellipse', box: { x, y, cx: diameter, cy: diameter }, text, color: colorAt(index), alpha: 0.55 }
  })
}

function hierarchyShapes(items: readonly string[], width: number, height: number): DiagramShape[] {
  const [top = '', ...children] = items
  const topWidth = Math.round(0.36 * width)
  const topHeight = Math.round(0.32 * height)
  const gap = Math.round(0.03 * width)
  // Without children this divides by zero, but the result is then unused: the lines below are left
  // out and the lists of children are empty.
  const cx = Math.round((width - gap * (children.length - 1)) / children.length)
  // The least width takes over in groups narrower than 2,381,250, where 0.004 of the width falls
  // below 9525.
  const line = Math.max(Math.round(0.004 * width), HAIRLINE)
  const childrenTop = Math.round(0.5 * height)
  // Puts the bar halfway between the top box and the children, with its own thickness taken into
  // account.
  const barTop = Math.round((topHeight + childrenTop - line) / 2)
  const middleOf = (index: number): number => index * (cx + gap) + cx / 2
  // `x` is the middle of an upright line. The added thickness lets the bar reach over the outer
  // edges of the first and last upright, so the corners close.
  const lineShape = (x: number, y: number, across: number, down: number): DiagramShape => ({
    prst: 'rect',
    box: { x: Math.round(x - line / 2), y, cx: Math.round(across) + line, cy: down },
    color: 'A5A5A5',
  })
  return [
    {
      prst: 'roundRect',
      box: { x: Math.round((width - topWidth) / 2), y: 0, cx: topWidth, cy: topHeight },
      text: top,
      color: colorAt(0),
      sizePt: 14,
    },
    // One line down, a bar over all that stand below, and from it one to each of them.
    ...(children.length > 0
      ? [
          lineShape(width / 2, topHeight, 0, barTop - topHeight + line),
          lineShape(middleOf(0), barTop, middleOf(children.length - 1) - middleOf(0), line),
        ]
      : []),
    ...children.map((_, index) => lineShape(middleOf(index), barTop, 0, childrenTop - barTop)),
    ...children.map((text, index) => ({
      prst: 'roundRect',
      box: { x: index * (cx + gap), y: childrenTop, cx, cy: height - childrenTop },
      text,
      color: colorAt(index + 1),
    })),
  ]
}

function colorAt(index: number): string {
  // The palette has as many colours as `MAX_ITEMS` allows items, so none repeats within a diagram.
  // The remainder matters if that limit is raised.
  return SMARTART_PALETTE[index % SMARTART_PALETTE.length]!
}

/** Clockwise around the middle. */
function angleAt(index: number, count: number, startDegrees: number): number {
  return ((startDegrees + (index * 360) / count) * Math.PI) / 180
}
