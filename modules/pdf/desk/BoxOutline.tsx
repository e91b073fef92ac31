import type { Box } from '../engine/messages'

/** `gap` is the room between the box and its outline, in points. */
export function BoxOutline({ box: [left, top, right, bottom], gap, className }: { box: Box; gap: number; className?: string }) {
  return <rect className={className} x={left - gap} y={top - gap} width={right - left + 2 * gap} height={bottom - top + 2 * gap} rx={gap} />
}
