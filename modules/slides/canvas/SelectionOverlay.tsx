// Frames, handles and guides over the slide, in the slide's own units.

import type { RenderNode, RenderTableCell, ShapeNode, TableNode } from '../../../main/slides/render/channels'
import type { ShownSlide } from '../../../main/hosts/slides/channels'
import { useStrings } from '../../../page/strings'
import { useStore } from '../../editor'
import { selectedCells } from '../text/cell-range'
import { boxOnSlide, canTurn, coversMiddle, findNode, isMainTitle, isUnfilled, nameOf, ownNodes, type FoundNode } from '../deck/nodes'
import { strokePath } from '../ink/strokes'
import { SLIDES_STRINGS } from '../strings'
import type { DraggedBox, SlidesDesk } from '../desk/desk'
import { groupTransform } from './frames'
import { HANDLES, HANDLE_PX, cursorOf } from './handles'
import { lineEnds } from './press-handle'
import { handlePoints } from './shape-handles'

/**
 * How far the handle for turning stands above the upper edge, in pixels of the screen.
 */
const TURN_PX = 24
/** Smaller elements keep their corners only. */
const ROOMY_PX = 40

export function SelectionOverlay({ desk, shown }: { desk: SlidesDesk; shown: ShownSlide }) {
  const t = useStrings(SLIDES_STRINGS)
  const { slide } = shown
  // Names and not nodes, so the selection holds while the slide is drawn anew. Each name is looked
  // up again below.
  const selected = useStore(desk.editor.store, snapshot => snapshot.selected)
  const { dragged, guides, area, trail, docks, crop, cells, shownZoom } = useStore(desk.canvas, snapshot => snapshot)
  const openName = useStore(desk.text.store, ({ text }) => text?.name)
  /** A pixel of the screen. */
  const px = slide.scale / shownZoom
  // A name that is not on this slide gives no frame, for instance when its element has just been
  // deleted.
  const found = selected.flatMap(name => findNode(slide, name) ?? [])
  return (
    <svg className="slide-overlay" viewBox={`0 0 ${slide.widthPx} ${slide.heightPx}`} aria-hidden>
      {ownNodes(slide).map(
        (node, index, nodes) =>
          isUnfilled(node) &&
          nameOf(node) !== openName &&
          // The hint would be read as part of what lies over it.
          !nodes.slice(index + 1).some(({ box }) => coversMiddle(box, node)) && (
            <Hint key={node.id} node={node} text={t(isMainTitle(node) ? 'addTitle' : 'addText')} />
          ),
      )}
      {found.map(one => (
        <Frame
          key={nameOf(one.node)}
          found={one}
          now={dragged?.get(nameOf(one.node))}
          px={px}
          hasHandles={found.length === 1 && openName === undefined && !crop}
          isOpen={nameOf(one.node) === openName}
          cells={cells && openName === undefined ? selectedCells(desk)?.cells : undefined}
        />
      ))}
      {guides.map(({ from, to }, index) => (
        <line key={index} x1={from.x} y1={from.y} x2={to.x} y2={to.y} />
      ))}
      {docks.map(({ x, y }, index) => (
        <circle key={index} className="slide-dock" cx={x} cy={y} r={HANDLE_PX * px} />
      ))}
      {trail.length > 0 && <path d={strokePath({ points: trail })} />}
      {area && <rect className="slide-area" x={area.x} y={area.y} width={area.w} height={area.h} />}
    </svg>
  )
}

/**
 * `now` is set while the element is dragged and goes before its own box. `hasHandles` holds for a
 * single selected element, while no text is open and no picture is being cut. `px` is a pixel of
 * the screen in units of the slide.
 */
interface FrameProps {
  found: FoundNode
  now: DraggedBox | undefined
  px: number
  hasHandles: boolean
  /** The element's text is written in. */
  isOpen: boolean
  /** The selected cells of the table. */
  cells: readonly RenderTableCell[] | undefined
}

function Frame({ found, now, px, hasHandles, isOpen, cells = [] }: FrameProps) {
  const { node } = found
  // The dragged box comes first, so the frame follows the pointer before the slide itself is
  // changed. Its width and height also go into handlePoints, which keeps the adjusting handles in
  // place during a resize.
  const { x, y, w, h } = now?.box ?? boxOnSlide(found)
  // Zero is a real rotation, so only a missing one may fall back to that of the node; `||` would
  // undo a turn back to 0.
  const rotation = now?.rotationDeg ?? node.box.rotationDeg
  const radius = HANDLE_PX * px
  // A line gets no rectangle, only a circle at each end. Without `hasHandles` the circles are
  // still drawn and show the selection, but carry no name by which a press could take them.
  if ('line' in node && node.line) {
    const ends = lineEnds(node as ShapeNode)
    // lineEnds knows the node only as it stood before the drag, so the way gone so far is added: a
    // box taken from x 100 to 130 moves both ends by 30.
    const shift = now ? { x: x - node.box.x, y: y - node.box.y } : { x: 0, y: 0 }
    return (
      <g transform={groupTransform(found)}>
        {ends.map((end, index) => (
          <circle
            key={index}
            data-handle={hasHandles ? ['start', 'end'][index] : undefined}
            cx={end.x + shift.x}
            cy={end.y + shift.y}
            r={radius}
            style={{ cursor: 'crosshair' }}
          />
        ))}
      </g>
    )
  }
  // The handle in the middle of the upper or lower side needs a wide element, the one at the left
  // or right a high one. Corners have no 0 in their place and always stay. With `px` at 0.5, a
  // width of 20 units is still too small, since it must exceed the limit.
  const isRoomy = { x: w > ROOMY_PX * px, y: h > ROOMY_PX * px }
  return (
    <g transform={groupTransform(found)}>
      <g transform={`translate(${x} ${y}) rotate(${rotation} ${w / 2} ${h / 2})`}>
        <rect width={w} height={h} />
        {cells.map(({ row, col, x: left, y: top, w: width, h: height }) => (
          <rect key={`${row} ${col}`} className="slide-cell" x={left} y={top} width={width} height={height} />
        ))}
        {isOpen && <rect className="slide-rim" data-handle="rim" x={-px} y={-px} width={w + 2 * px} height={h + 2 * px} />}
        {node.type === 'table' && !found.group && <GridLines table={node} />}
        {hasHandles && (
          <>
            {HANDLES.filter(handle => (handle.x !== 0 || isRoomy.x) && (handle.y !== 0 || isRoomy.y)).map(handle => (
              <circle
                key={`${handle.x} ${handle.y}`}
                data-handle={`${handle.x} ${handle.y}`}
                cx={((handle.x + 1) / 2) * w}
                cy={((handle.y + 1) / 2) * h}
                r={radius}
                style={{ cursor: cursorOf(handle, rotation) }}
              />
            ))}
            {canTurn(node) && <circle data-handle="turn" cx={w / 2} cy={-TURN_PX * px} r={radius} />}
            {node.type === 'shape' &&
              handlePoints({ ...node, box: { ...node.box, w, h } }).map((point, index) => (
                <path
                  key={index}
                  data-handle={`adjust ${index}`}
                  d={`M${point.x} ${point.y - 1.2 * radius}l${1.2 * radius} ${1.2 * radius}l${-1.2 * radius} ${1.2 * radius}l${-1.2 * radius} ${-1.2 * radius}z`}
                />
              ))}
          </>
        )}
      </g>
    </g>
  )
}

/** Unseen, and wide enough to be caught. */
function GridLines({ table: { gridX, gridY, rtl } }: { table: TableNode }) {
  // The last edges are the size of the table, as the edges are counted from its own corner.
  const [width, height] = [gridX.at(-1)!, gridY.at(-1)!]
  return (
    <>
      {gridX.slice(1).map((edge, index) => {
        // In a table from right to left the columns are reckoned from the right: with a width of
        // 250, the edges 100 and 250 stand at 150 and 0. The names of the handles keep the order
        // of the columns.
        const x = rtl ? width - edge : edge
        return <line key={`x${index}`} className="slide-grid-line" data-handle={`column ${index}`} x1={x} x2={x} y1={0} y2={height} />
      })}
      {gridY.slice(1).map((y, index) => (
        <line key={`y${index}`} className="slide-grid-line" data-handle={`row ${index}`} x1={0} x2={width} y1={y} y2={y} />
      ))}
    </>
  )
}

function Hint({ node, text }: { node: RenderNode; text: string }) {
  // Placed and turned like the element itself. The letters are half as high as the box but at most
  // 24 units: a height of 30 gives 15, and a height of 100 gives 24.
  const { x, y, w, h, rotationDeg } = node.box
  return (
    <g transform={`translate(${x} ${y}) rotate(${rotationDeg} ${w / 2} ${h / 2})`}>
      <rect className="slide-hint" width={w} height={h} />
      <text x={w / 2} y={h / 2} fontSize={Math.min(24, h / 2)} textAnchor="middle" dominantBaseline="central">
        {text}
      </text>
    </g>
  )
}
