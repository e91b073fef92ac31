// What a handle of the selected element does while it is dragged: resize, turn, change the proportions of a shape, move the end of a line.

import type { ShapeNode, TableNode } from '../../../main/slides/render/channels'
import type { EditOp, ShownSlide } from '../../../main/hosts/slides/channels'
import { boxOnSlide, nameOf, ownNodes, targetOf, type FoundNode } from '../deck/nodes'
import { straightFrom, toEmu, turned, type Point, type Rect } from '../deck/places'
import { placingOps } from '../deck/scripts'
import type { SlidesDesk } from '../desk/desk'
import { docksAt, nearestDock } from '../deck/docking'
import { startDrag } from './drag'
import { inGroup, outerBox } from './frames'
import { resized, rotationTo, type Handle } from './handles'
import type { Pointer } from './pointer'
import { adjustBy } from './shape-handles'
import { snap } from '../deck/snapping'

export const SNAP_PX = 6
/** The least size of a column or row. */
const LEAST_PX = 8

interface Grip {
  desk: SlidesDesk
  shown: ShownSlide
  at: Pointer
  found: FoundNode
}

/** What a pointer does that has gone so far since the press. */
type Drag = (by: Point, event: PointerEvent) => EditOp[]

/** Text flows anew while its box changes, so these go to the host on the way: one at a time, and always the last. */
export function pressHandle(
  desk: SlidesDesk,
  shown: ShownSlide,
  at: Pointer,
  press: PointerEvent,
  handle: string,
  onClick?: () => void,
): void {
  const { editor, canvas, text } = desk
  const [found] = editor.selection
  if (!found) return
  const drag = dragOf({ desk, shown, at, found }, handle)
  const step = editor.newStep()
  let sending: Promise<unknown> | undefined
  let latest: EditOp[] | undefined
  const send = (ops: EditOp[]): void => {
    latest = ops
    sending ??= (async () => {
      // Letters on their way would part what is one step to undo.
      await text.settle()
      while (latest) {
        const next = latest
        latest = undefined
        await editor.edit(next, step)
      }
      sending = undefined
    })()
  }
  const end = async (): Promise<void> => {
    await sending
    canvas.change({ dragged: undefined, guides: [], docks: [] })
    // The text's lines may be others by now.
    await text.refresh()
  }
  startDrag(press, {
    onMove: event => send(drag(inGroup(at.between(press, event), found), event)),
    onDrop: () => void end(),
    onClick,
    async onCancel() {
      latest = undefined
      await sending
      await editor.undoLast(step)
      await end()
    },
  })
}

function dragOf(grip: Grip, handle: string): Drag {
  if (handle === 'start' || handle === 'end') return lineEnd(grip, handle)
  const [kind, index] = handle.split(' ') as [string, string]
  if (kind === 'adjust') return proportions(grip, Number(index))
  if (kind === 'column' || kind === 'row') return gridLine(grip, kind, Number(index))
  return handle === 'turn' ? turning(grip) : resizing(grip, handle)
}

/** The line's end docks to the elements that it comes near. */
function lineEnd({ desk: { canvas }, shown: { id, slide }, found }: Grip, end: 'start' | 'end'): Drag {
  const ends = lineEnds(found.node as ShapeNode)
  const [moved, fixed] = end === 'start' ? ends : ends.toReversed()
  const emu = ({ x, y }: Point): Point => ({ x: toEmu(x, slide), y: toEmu(y, slide) })
  return (by, event) => {
    let to = { x: moved!.x + by.x, y: moved!.y + by.y }
    if (event.shiftKey) to = straightFrom(fixed!, to)
    const docks = event.altKey || found.group ? [] : docksAt(slide, to)
    const dock = nearestDock(docks, to)
    canvas.change({ docks: docks.map(({ point }) => point) })
    const [p1, p2] = [dock?.point ?? to, fixed!].map(emu)
    const points = end === 'start' ? { p1, p2 } : { p1: p2, p2: p1 }
    return [{ op: 'setConnectorEndpoints', ...targetOf(id, found), ...points, [end]: dock?.site ?? null }]
  }
}

function proportions({ shown: { id }, found }: Grip, handle: number): Drag {
  return by => [{ op: 'setShapeAdjust', ...targetOf(id, found), adjust: adjustBy(found.node as ShapeNode, handle, by) }]
}

/** The line below a row, which grows. Between two columns the table stays as wide as it is: what one gains the other gives. */
function gridLine({ shown: { id, slide }, found }: Grip, kind: 'column' | 'row', index: number): Drag {
  const { gridX, gridY, rtl } = found.node as TableNode
  const sizeOf = (edges: readonly number[], at: number): number => edges[at + 1]! - edges[at]!
  const target = targetOf(id, found)
  if (kind === 'row') {
    const height = sizeOf(gridY, index)
    return by => [{ op: 'setTableRowHeight', ...target, row: index, hEmu: toEmu(Math.max(LEAST_PX, height + by.y), slide) }]
  }
  const width = sizeOf(gridX, index)
  const next = index + 2 < gridX.length ? sizeOf(gridX, index + 1) : undefined
  const setWidth = (col: number, px: number): EditOp => ({ op: 'setTableColWidth', ...target, col, wEmu: toEmu(px, slide) })
  return by => {
    const grown = Math.max(LEAST_PX - width, Math.min(rtl ? -by.x : by.x, (next ?? Infinity) - LEAST_PX))
    return [setWidth(index, width + grown), ...(next === undefined ? [] : [setWidth(index + 1, next - grown)])]
  }
}

function turning(grip: Grip): Drag {
  const box = boxOnSlide(grip.found)
  const centre = { x: box.x + box.w / 2, y: box.y + box.h / 2 }
  return (_, event) => placed(grip, box, rotationTo(centre, grip.at.point(event), event.shiftKey))
}

function resizing(grip: Grip, handle: string): Drag {
  const { found } = grip
  const { node, group } = found
  const first = boxOnSlide(found)
  const { rotationDeg } = node.box
  const [x, y] = handle.split(' ').map(Number) as [Handle['x'], Handle['y']]
  const isPicture = node.type === 'picture'
  return (by, event) => {
    const next = resized(first, rotationDeg, { x, y }, by, event.shiftKey !== isPicture)
    return placed(grip, rotationDeg === 0 && !event.altKey && !group ? held(grip, next, { x, y }) : next, rotationDeg)
  }
}

function placed({ desk: { canvas, editor }, shown, found }: Grip, box: Rect, rotationDeg: number): EditOp[] {
  canvas.change({ dragged: new Map([[nameOf(found.node), { box, rotationDeg }]]) })
  return placingOps(editor, shown, [{ found, box, rotationDeg }])
}

/** The dragged edge holds on to edges of others. */
function held({ desk: { canvas }, shown: { slide }, at, found: { node: own } }: Grip, box: Rect, { x, y }: Handle): Rect {
  const edge = { x: x < 0 ? box.x : box.x + box.w, y: y < 0 ? box.y : box.y + box.h, w: 0, h: 0 }
  const others = ownNodes(slide)
    .filter(node => node !== own && !node.background)
    .map(outerBox)
  const { by, guides } = snap(edge, others, at.screenPx(SNAP_PX))
  const along = { x: x === 0 || own.type === 'picture' ? 0 : by.x, y: y === 0 || own.type === 'picture' ? 0 : by.y }
  canvas.change({ guides: guides.filter(({ from, to }) => (from.x === to.x ? along.x !== 0 : along.y !== 0)) })
  return {
    x: box.x + (x < 0 ? along.x : 0),
    y: box.y + (y < 0 ? along.y : 0),
    w: Math.max(1, box.w + x * along.x),
    h: Math.max(1, box.h + y * along.y),
  }
}

/** On the slide. */
export function lineEnds({ box, line }: ShapeNode): [Point, Point] {
  const points = line!.points
  const last = line!.bezier?.slice(-2) ?? points.slice(-2)
  const onSlide = (x: number, y: number): Point => {
    const around = turned({ x: x - box.w / 2, y: y - box.h / 2 }, box.rotationDeg)
    return { x: box.x + box.w / 2 + around.x, y: box.y + box.h / 2 + around.y }
  }
  return [onSlide(points[0]!, points[1]!), onSlide(last[0]!, last[1]!)]
}
