// A drawing as the saved page will show it, in points.

import { arrowHead } from '../../../main/pdf/edit/channels'
import type { Box, PageShape } from '../engine/messages'
import { inverse, turnedView } from '../engine/places'
import { TEXT_ASCENT, TEXT_LEADING, pointIn, type DrawingLook } from '../marking/drawings'
import { cssColor } from '../desk/css-color'

/** Thin lines are hit beside them, too. */
const HIT_PT = 10

/** Brings what was put on the page after `turns` to its place on the page as the file shows it. */
export function onSheet(shape: PageShape, turns = 0): string | undefined {
  // Without turns the attribute is left off altogether. Otherwise the six numbers of the inverse
  // matrix carry whatever is inside the group back from the turned page, so boxes and outlines can
  // stay in the coordinates they were drawn in.
  return turns === 0 ? undefined : `matrix(${inverse(turnedView(shape, turns)).join(' ')})`
}

/**
 * Expects a box as left, top, right, bottom with y growing downward, in the coordinates of the
 * page after the drawing's turns; the caller's group has to carry the transform from onSheet.
 */
export function DrawnLook({ look, box }: { look: DrawingLook; box: Box }) {
  const [left, top, right, bottom] = box
  const place = { x: left, y: top, width: right - left, height: bottom - top }
  switch (look.kind) {
    case 'ink':
    case 'line':
    case 'arrow':
    case 'rect':
    case 'ellipse': {
      // Both paths share one outline, so what is hit cannot drift from what is seen. A line of 1
      // pt is hit over a width of 10, one of 14 pt over its own 14.
      const line = { d: outlineOf(look, box), fill: 'none', strokeLinecap: 'round', strokeLinejoin: 'round' } as const
      return (
        <>
          <path {...line} className="pdf-hit-area" strokeWidth={Math.max(HIT_PT, look.widthPt)} />
          <path {...line} stroke={cssColor(look.color)} strokeWidth={look.widthPt} />
        </>
      )
    }
    // The picture fills the box whatever its own proportions are, so sizing the box stretches it.
    case 'signature':
      return <image {...place} href={look.picture} preserveAspectRatio="none" />
    case 'picture':
      return <image {...place} href={look.picture} preserveAspectRatio="none" opacity={look.opacity} />
    // The wrapped lines in `shown` come first, and the plain text stands in while there are none,
    // as in a new sketch. At 10 pt, the third line has its baseline 20 × TEXT_LEADING below the
    // first.
    case 'text':
      return (
        <>
          <rect {...place} className="pdf-hit-area" />
          <text className="pdf-drawn-text" fontSize={look.sizePt} fill={cssColor(look.color)}>
            {(look.shown ?? look.text).split('\n').map((line, index) => (
              <tspan key={index} x={left} y={top + look.sizePt * (TEXT_ASCENT + index * TEXT_LEADING)}>
                {line}
              </tspan>
            ))}
          </text>
        </>
      )
    case 'note':
      return <NoteIcon x={left} y={top} color={look.color} />
  }
}

/** The icon of a comment: 20 by 18 points, as other readers draw it. */
export function NoteIcon({ x, y, color }: { x: number; y: number; color: readonly number[] }) {
  return (
    <g transform={`translate(${x} ${y})`}>
      <rect width={18} height={16} rx={2.5} fill={cssColor(color)} stroke="#00000059" strokeWidth={0.7} />
      <path d="M4 5h10M4 8h10M4 11h6" stroke="#000000a6" strokeWidth={1} strokeLinecap="round" />
    </g>
  )
}

type Outlined = Exclude<DrawingLook, { kind: 'signature' | 'picture' | 'text' | 'note' }>

/**
 * Ink and ends are kept as shares of the box, and pointIn turns them into points of the page.
 * Moving or sizing the box therefore carries the outline along, with no change to the shares.
 */
function outlineOf(look: Outlined, box: Box): string {
  const [left, top, right, bottom] = box
  const point = (x: number, y: number): string => pointIn(box, x, y).join(' ')
  switch (look.kind) {
    case 'ink':
      // A path is a flat list of x, y, x, y: even places give a point together with the number
      // after them, odd places give nothing. Each path begins with its own M, which keeps separate
      // strokes from being joined.
      return look.paths
        .map(path => path.flatMap((x, at) => (at % 2 === 0 ? `${at === 0 ? 'M' : 'L'}${point(x, path[at + 1]!)}` : [])).join(''))
        .join('')
    case 'line':
    case 'arrow': {
      const [fromX, fromY, toX, toY] = look.ends
      const line = `M${point(fromX, fromY)}L${point(toX, toY)}`
      // The head is reckoned from points already on the page; from shares of the box, its size
      // would not fit the width of the line.
      return look.kind === 'line' ? line : line + headOf(pointIn(box, fromX, fromY), pointIn(box, toX, toY), look.widthPt)
    }
    case 'rect':
      return `M${left} ${top}H${right}V${bottom}H${left}Z`
    case 'ellipse': {
      // Two half arcs, since an arc that ends where it starts draws nothing. For a box of [0, 0,
      // 90, 60] the radii are 45 and 30: it starts at 0 30, goes 90 to the right and then 90 back.
      const [across, down] = [(right - left) / 2, (bottom - top) / 2]
      return `M${left} ${top + down}a${across} ${down} 0 1 0 ${across * 2} 0a${across} ${down} 0 1 0 ${-across * 2} 0Z`
    }
  }
}

function headOf(from: readonly [number, number], to: readonly [number, number], widthPt: number): string {
  const [one, other] = arrowHead(from, to, widthPt)
  return `M${one!.join(' ')}L${to.join(' ')}L${other!.join(' ')}`
}
