// The buttons beside the headings that open and close groups of rows or columns.

import type { Layout } from './layout'
import { SLOT_PX, type OutlineGroup } from './outline'
import type { Scene } from './scene'

/**
 * Draws the outline of grouped rows and columns and tells which group's button lies at a point.
 * Both halves share one geometry: a button sits in the line just after its group, in the slot of
 * the group's level, so a change to one must be made in the other. Rows and columns go through the
 * same painting routine, which thinks in distances along and across a group and leaves the turn
 * into x and y to its caller.
 */
const BUTTON_PX = 11

export function outlineGroupAt(layout: Layout, lines: 'rows' | 'columns', x: number, y: number): OutlineGroup | undefined {
  const { rowGroups, columnGroups } = layout.options
  const place = layout.placeAt(x, y)
  // Slots are counted from the sheet's starting side for rows and from the top for columns.
  const [groups, line, across] = lines === 'rows' ? [rowGroups, place.row, layout.fromStart(x)] : [columnGroups, place.column, y]
  // Levels begin at 1: a distance above 0 and up to one slot is level 1, up to two slots level 2.
  return groups.find(({ to, level }) => to + 1 === line && Math.ceil(across / SLOT_PX) === level)
}

export function paintOutline(scene: Scene): void {
  const { layout } = scene
  const { rowGroups, columnGroups, width, isMirrored } = layout.options
  for (const group of rowGroups) {
    const slot = (group.level - 1) * SLOT_PX + SLOT_PX / 2
    const [start, end, button] = [group.from, group.to, group.to + 1].map(row => layout.rowBox(row))
    const x = isMirrored ? width - slot : slot
    paintGroup(
      scene,
      group,
      layout.frozenY,
      (along, across) => [x + across, along],
      start!.y,
      end!.y + end!.height,
      button!.y,
      button!.height,
    )
  }
  for (const group of columnGroups) {
    const y = (group.level - 1) * SLOT_PX + SLOT_PX / 2
    const [start, end, button] = [group.from, group.to, group.to + 1].map(column => layout.columnBox(column))
    // Mirrored columns run leftwards, so the group begins at the right edge of its first column.
    const [from, to] = isMirrored ? [start!.x + start!.width, end!.x] : [start!.x, end!.x + end!.width]
    paintGroup(scene, group, layout.headingWidth, (along, across) => [along, y + across], from, to, button!.x, button!.width)
  }
}

/** `point` turns places along and across the group into those on the canvas. */
function paintGroup(
  { context, palette }: Scene,
  { isClosed }: OutlineGroup,
  least: number,
  point: (along: number, across: number) => [x: number, y: number],
  from: number,
  to: number,
  buttonFrom: number,
  buttonSize: number,
): void {
  const middle = buttonFrom + buttonSize / 2
  context.strokeStyle = palette.muted
  context.lineWidth = 1
  context.beginPath()
  if (!isClosed) {
    context.moveTo(...point(Math.max(least, from + 2), 0.5))
    // The line runs on to the button: for a group ending at 100 and a button row 20 high, to
    // 104.5.
    context.lineTo(...point(Math.max(least, Math.max(to, middle - BUTTON_PX / 2)), 0.5))
  }
  // No button where its line is hidden or has scrolled behind what stands before `least`.
  if (buttonSize > 0 && middle > least) {
    const [x, y] = point(middle, 0)
    // The added half centres the stroke on whole pixels; a middle of 110 gives 105.5 to 115.5,
    // which is 11 pixels with the stroke.
    context.rect(Math.round(x - BUTTON_PX / 2) + 0.5, Math.round(y - BUTTON_PX / 2) + 0.5, BUTTON_PX - 1, BUTTON_PX - 1)
    context.moveTo(Math.round(x) - 3, Math.round(y) - 0.5)
    context.lineTo(Math.round(x) + 2, Math.round(y) - 0.5)
    // The upright turns the minus into a plus.
    if (isClosed) {
      context.moveTo(Math.round(x) - 0.5, Math.round(y) - 3)
      context.lineTo(Math.round(x) - 0.5, Math.round(y) + 2)
    }
  }
  context.stroke()
}
