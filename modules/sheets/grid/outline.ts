// Groups of rows or columns.

import { updateSpans, type ValueSpan } from '../../../main/xlsx/package'
import type { Axis } from '../model/axis'
import type { LineLook } from '../model/workbook'
import type { Lines } from './lines'

export interface OutlineGroup {
  from: number
  to: number
  /** 1 for the outermost. */
  level: number
  isClosed: boolean
}

/** The room of one level. */
export const SLOT_PX = 14

/** How much room they take beside the headings. */
export function gutterPx(groups: readonly OutlineGroup[]): number {
  // Levels up to 3 take 3 * 14 + 4 = 46 pixels. The check for none is needed, as the maximum of
  // nothing is -Infinity.
  return groups.length === 0 ? 0 : Math.max(...groups.map(({ level }) => level)) * SLOT_PX + 4
}

/** `inFile` and `looks` go by the ids of rows or columns. */
export function outlineGroups(
  axis: Axis,
  inFile: readonly ValueSpan<number>[],
  looks: readonly ValueSpan<LineLook>[],
  lines: Lines,
): OutlineGroup[] {
  const levels = [...inFile]
  for (const { start, end, value } of looks) if (value.level !== undefined) updateSpans(levels, start, end, () => value.level || undefined)
  if (levels.length === 0) return []
  const placed = axis.spans(0, axis.length - 1).flatMap(({ start, id, count }) =>
    levels.flatMap(span => {
      // Cuts the span to this run of ids, then turns ids into places. Ids 3 to 8 in a run of 10
      // that has id 5 at place 10 give places 10 to 13.
      const [first, last] = [Math.max(span.start, id), Math.min(span.end, id + count - 1)]
      return first <= last ? { from: start + first - id, to: start + last - id, level: span.value } : []
    }),
  )
  const groups: OutlineGroup[] = []
  // Deeper spans count for the outer levels too: places 2 to 3 at level 1 and 4 to 5 at level 2
  // give a group 2 to 5 and, inside it, 4 to 5.
  for (let level = 1; placed.some(span => span.level >= level); level++) {
    const ofLevel: OutlineGroup[] = []
    for (const { from, to } of placed.filter(span => span.level >= level)) {
      const last = ofLevel.at(-1)
      if (last?.to === from - 1) last.to = to
      else ofLevel.push({ from, to, level, isClosed: false })
    }
    // A group is closed when its lines take no room at all, so one shown line keeps it open.
    groups.push(...ofLevel.map(group => ({ ...group, isClosed: lines.startOf(group.from) === lines.startOf(group.to + 1) })))
  }
  return groups
}
