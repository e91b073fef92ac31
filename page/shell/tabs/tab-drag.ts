// Where a dragged tab goes. All places are measured along the writing direction, so that they grow from the first tab to the last.

export interface TabBox {
  start: number
  width: number
}

export interface Drag {
  /** How far the dragged tab lies from its place. */
  offset: number
  from: number
  /** The place that it would take now. */
  target: number
  width: number
}

/** The home tab stays first, and nothing is dragged beyond the last tab. */
export function dragTab(boxes: readonly TabBox[], from: number, moved: number): Drag {
  const [own, first, last] = [boxes[from]!, boxes[1]!, boxes.at(-1)!]
  const lowest = first.start - own.start
  const highest = Math.max(lowest, last.start + last.width - own.width - own.start)
  const offset = Math.min(highest, Math.max(lowest, moved))
  const start = own.start + offset
  const end = start + own.width
  const middle = ({ start: tabStart, width }: TabBox): number => tabStart + width / 2
  const before = boxes.findIndex((box, index) => index >= 1 && index < from && middle(box) > start)
  const after = boxes.findLastIndex((box, index) => index > from && middle(box) < end)
  return { offset, from, target: after > from ? after : before >= 1 ? before : from, width: own.width }
}

/** How far each tab makes room for the dragged one. */
export function shiftOf(index: number, { offset, from, target, width }: Drag): number {
  if (index === from) return offset
  if (index >= target && index < from) return width
  return index > from && index <= target ? -width : 0
}

export function moveItem<Item>(items: readonly Item[], from: number, target: number): Item[] {
  const rest = items.filter((_, index) => index !== from)
  return rest.toSpliced(Math.min(rest.length, Math.max(1, target)), 0, items[from]!)
}
