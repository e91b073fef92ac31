// What somebody has drawn onto a chart: text such as sources and reservations, lines and arrows. It stands in a part of its own.

import { present } from '../../../common'
import { readDash, sidesOf, type Fill } from '../../office-graphics/paints'
import {
  at,
  attr,
  childrenOf,
  findChild,
  findChildren,
  flagAttr,
  has,
  intAttr,
  rootOf,
  textOf,
  type XNode,
} from '../../office-graphics/xml'
import type { ChartSpot, ChartUserShape, ChartWriting } from '../model'
import { decimal } from './axes'
import { colorIn, fillColorIn, type ChartTheme } from './colors'
import { pointSize, textColor } from './texts'

/**
 * Takes `line` itself and connector names with one digit at the end, such as `bentConnector3`.
 */
const LINE = /^(?:line|(?:straight|bent|curved)Connector\d)$/
/** Others than these would look like boxes that hide the chart. */
const BOX = /^(?:rect|(?:round|snip)\w*Rect|(?:wedge|border|accent)\w*Callout\d?|flowChartProcess)$/
/**
 * In EMU, 12,700 to the point, so this is 0.75 pt. It stands in where a line has no width, or one
 * of 0.
 */
const DEFAULT_LINE = 9525
/**
 * Groups at depth 0 to 16 are opened, which makes 17 levels; what lies in deeper ones is dropped.
 * This bounds the recursion between `shapesIn` and `membersOf`.
 */
const MOST_DEPTH = 16

/**
 * `x` and `y` are shares of the chart, `dx` and `dy` lengths in EMU that are added to them.
 */
interface Place {
  from: ChartSpot
  to: ChartSpot
}

/** `xml` is the text of their part. A chart that has no part of its own yet has them in its own text. Nothing where there are none. */
export function readUserShapes(chartSpace: XNode, xml: string | undefined, theme: ChartTheme | undefined): ChartUserShape[] | undefined {
  // An anchor without a readable place is dropped with its shapes. The corner elements of an
  // anchor are children too, but `shapesIn` answers nothing for them.
  const shapes = childrenOf(xml === undefined ? at(chartSpace, 'c:userShapes') : rootOf(xml)).flatMap(anchor => {
    const place = placeOf(anchor)
    return place ? childrenOf(anchor).flatMap(shape => shapesIn(shape, place, theme)) : []
  })
  return shapes.length > 0 ? shapes : undefined
}

/**
 * An anchor has either a second corner or a size. From 0.1, 0.2 with a `cx` of 914,400, `to` gets
 * the same `x` and `y` and a `dx` of 914,400, so the shape keeps its size when the chart grows.
 * With neither there is no place.
 */
function placeOf(anchor: XNode): Place | undefined {
  const share = (corner: string, axis: 'x' | 'y'): number => decimal(textOf(at(anchor, corner, `cdr:${axis}`))) ?? 0
  const from = { x: share('cdr:from', 'x'), y: share('cdr:from', 'y') }
  if (has(anchor, 'cdr:to')) return { from, to: { x: share('cdr:to', 'x'), y: share('cdr:to', 'y') } }
  const size = findChild(anchor, 'cdr:ext')
  return size && { from, to: { ...from, dx: intAttr(size, 'cx') ?? 0, dy: intAttr(size, 'cy') ?? 0 } }
}

/**
 * Answers a list, since a group gives the shapes of its members, flattened and in their order, and
 * elements that are no shapes give none.
 */
function shapesIn(shape: XNode, place: Place, theme: ChartTheme | undefined, depth = 0): ChartUserShape[] {
  if ('cdr:grpSp' in shape) return depth > MOST_DEPTH ? [] : membersOf(shape, place, theme, depth)
  if (!('cdr:sp' in shape) && !('cdr:cxnSp' in shape) && !('cdr:pic' in shape)) return []
  const spPr = at(shape, 'cdr:spPr')
  const style = at(shape, 'cdr:style')
  const preset = attr(at(spPr, 'a:prstGeom'), 'prst') ?? ''
  const frame = at(spPr, 'a:xfrm')
  const isLine = 'cdr:cxnSp' in shape || LINE.test(preset)
  const picture = pictureIn(at(shape, 'cdr:blipFill'))
  // Other presets, and shapes without one, keep their text and picture but get neither fill nor
  // line. For those that are seen, the shape's own fill comes first; `a:noFill` keeps the colour
  // of the style from coming back.
  const isSeen = isLine || preset === 'ellipse' || BOX.test(preset)
  // In 60,000ths of a degree: 5,400,000 becomes 90. No turn and a turn of 0 both end as undefined.
  const turn = intAttr(frame, 'rot')
  return [
    present<ChartUserShape>({
      ...place,
      kind: isLine ? 'line' : preset === 'ellipse' ? 'ellipse' : 'box',
      flipX: flagAttr(frame, 'flipH') || undefined,
      flipY: flagAttr(frame, 'flipV') || undefined,
      turnDeg: turn ? turn / 60_000 : undefined,
      fill:
        isSeen && !isLine
          ? (fillColorIn(spPr, theme) ?? (has(spPr, 'a:noFill') ? undefined : styled(style, 'a:fillRef', theme)))
          : undefined,
      line: isSeen ? lineOf(at(spPr, 'a:ln'), styled(style, 'a:lnRef', theme), theme) : undefined,
      picture,
      text: textIn(at(shape, 'cdr:txBody'), styled(style, 'a:fontRef', theme), theme),
    }),
  ]
}

/** What is cut off of it lies outside of its box. */
function pictureIn(fill: XNode): Fill | undefined {
  const mediaRef = attr(at(fill, 'a:blip'), 'r:embed')
  if (!mediaRef) return undefined
  const { l, t, r, b } = sidesOf(at(fill, 'a:srcRect'))
  // What is left of the picture after cutting, as shares of it. Where nothing is left there is no
  // picture, which also keeps the divisions below from a zero or negative divisor.
  const [across, down] = [1 - l - r, 1 - t - b]
  if (across <= 0 || down <= 0) return undefined
  const isCut = [l, t, r, b].some(side => side !== 0)
  // The cuts become negative insets, measured by the box instead of the picture. With `l` and `r`
  // of 0.25, `across` is 0.5 and both insets are -0.5: the picture is drawn twice as wide as the
  // box, and half a box width hangs out on either side.
  return {
    type: 'image',
    mediaRef,
    mode: 'stretch',
    ...(isCut && { fillRect: { l: -l / across, t: -t / down, r: -r / across, b: -b / down } }),
  }
}

/** The members of a group: they stand in its own measures. */
function membersOf(group: XNode, place: Place, theme: ChartTheme | undefined, depth: number): ChartUserShape[] {
  const frame = at(group, 'cdr:grpSpPr', 'a:xfrm')
  const number = (holder: XNode, name: string): number => intAttr(holder, name) ?? 0
  const [offset, extent] = [at(frame, 'a:chOff'), at(frame, 'a:chExt')]
  // Turns a point in the group's measures into a spot on the chart. With an offset of 1,000 and an
  // extent of 4,000, an `x` of 2,000 is a share of 0.25; in a group from 0.2 to 0.6 that gives
  // 0.3.
  const spot = (x: number, y: number): ChartSpot => {
    // A missing or zero extent counts as 1, so that nothing is divided by zero.
    const [right, down] = [(x - number(offset, 'x')) / (number(extent, 'cx') || 1), (y - number(offset, 'y')) / (number(extent, 'cy') || 1)]
    // Shares and EMU lengths are blended separately, so this works for anchors of both kinds; a
    // missing `dx` or `dy` counts as 0.
    const between = (name: keyof ChartSpot, share: number): number => {
      const [start = 0, end = 0] = [place.from[name], place.to[name]]
      return start + (end - start) * share
    }
    return { x: between('x', right), y: between('y', down), dx: between('dx', right), dy: between('dy', down) }
  }
  return childrenOf(group).flatMap(member => {
    // Shapes have their frame in `cdr:spPr`, nested groups in `cdr:grpSpPr`.
    const own = ['cdr:spPr', 'cdr:grpSpPr'].map(name => at(member, name, 'a:xfrm')).find(found => has(found, 'a:off')) ?? {}
    const [x, y] = ['x', 'y'].map(name => number(at(own, 'a:off'), name)) as [number, number]
    const [cx, cy] = ['cx', 'cy'].map(name => number(at(own, 'a:ext'), name)) as [number, number]
    // A nested group gets this as its place and maps its own members into it, so the measures
    // chain from level to level.
    return shapesIn(member, { from: spot(x, y), to: spot(x + cx, y + cy) }, theme, depth + 1)
  })
}

/** The colour that a style of the theme is given; the first of each kind draws nothing. */
function styled(style: XNode, name: string, theme: ChartTheme | undefined): string | undefined {
  const reference = findChild(style, name)
  return reference && attr(reference, 'idx') !== '0' ? colorIn(reference, theme) : undefined
}

function lineOf(line: XNode, styledColor: string | undefined, theme: ChartTheme | undefined): ChartUserShape['line'] {
  // An explicit `a:noFill` wins over the style. Without any colour there is no line at all,
  // whatever its width.
  const color = has(line, 'a:noFill') ? undefined : (colorIn(findChild(line, 'a:solidFill'), theme) ?? styledColor)
  if (!color) return undefined
  const dash = readDash(line)
  // The head is where the line starts and the tail where it ends. A missing element or type counts
  // as `none`.
  const hasHead = (name: string): true | undefined => (attr(at(line, name), 'type') ?? 'none') !== 'none' || undefined
  return present({
    color,
    widthEmu: intAttr(line, 'w') || DEFAULT_LINE,
    dash: dash === 'solid' ? undefined : dash,
    startsWithArrow: hasHead('a:headEnd'),
    endsWithArrow: hasHead('a:tailEnd'),
  })
}

function textIn(body: XNode, color: string | undefined, theme: ChartTheme | undefined): ChartWriting | undefined {
  const paragraphs = findChildren(body, 'a:p').map(paragraph => {
    const usual = at(paragraph, 'a:pPr', 'a:defRPr')
    return present<ChartWriting['paragraphs'][number]>({
      align: (['ctr', 'r'] as const).find(align => align === attr(at(paragraph, 'a:pPr'), 'algn')),
      runs: childrenOf(paragraph).flatMap(run => {
        // Fields give the text stored with them. Paragraph properties and other children come out
        // empty and are left out below.
        const text = 'a:br' in run ? '\n' : 'a:r' in run || 'a:fld' in run ? textOf(at(run, 'a:t')) : ''
        const look = at(run, 'a:rPr')
        if (text === '') return []
        return present<ChartWriting['paragraphs'][number]['runs'][number]>({
          text,
          sizePt: pointSize(look) ?? pointSize(usual),
          bold: flagAttr(look, 'b') || undefined,
          italic: flagAttr(look, 'i') || undefined,
          color: textColor(look, theme) ?? color,
        })
      }),
    })
  })
  // Empty paragraphs between others are kept as blank lines; only a body without any run counts as
  // no text.
  if (!paragraphs.some(({ runs }) => runs.length > 0)) return undefined
  const box = at(body, 'a:bodyPr')
  // Insets that are not given are 0.1 inch at the sides and 0.05 inch above and below, in EMU. An
  // explicit 0 stays 0.
  return present<ChartWriting>({
    paragraphs,
    anchor: (['ctr', 'b'] as const).find(anchor => anchor === attr(box, 'anchor')),
    isOneLine: attr(box, 'wrap') === 'none' || undefined,
    insetsEmu: [
      intAttr(box, 'lIns') ?? 91_440,
      intAttr(box, 'tIns') ?? 45_720,
      intAttr(box, 'rIns') ?? 91_440,
      intAttr(box, 'bIns') ?? 45_720,
    ],
  })
}
