// Outlines, their dashes and the ends of connectors.

import { EMU_PER_PT } from '../../../office-graphics/geometry'
import { emuToPx } from '../placing'
import type { Viewport } from '../placing/channels'
import type { RenderArrowEnd, RenderStroke } from './channels'
import { DASHES, resolveGradient, type ArrowEnd, type ArrowSize, type Stroke } from '../../../office-graphics/paints'

const MIN_WIDTH = 0.5
const MIN_ARROW = 4
const CAPS = { flat: 'butt', round: 'round', square: 'square' } as const
const ARROW_SIZES: Record<ArrowSize, number> = { sm: 2, med: 3, lg: 5 }

/** Nothing when there is no outline to draw. */
export function resolveStroke(stroke: Stroke | undefined, { scale }: Viewport): RenderStroke | undefined {
  if (!stroke || stroke.fill.type === 'none') return undefined
  const { fill, cap, join, compound } = stroke
  const gradient = fill.type === 'gradient' && fill.stops.length > 0 ? resolveGradient(fill) : undefined
  // A width of 0 asks for the default.
  const width = stroke.width || EMU_PER_PT
  const widthPx = Math.max(emuToPx(width, scale), MIN_WIDTH)
  const dash = dashPreset(stroke.dash, widthPx)
  return {
    color: fill.type === 'solid' ? fill.color : (gradient?.stops[0]?.color ?? '#000000'),
    widthPx,
    widthPt: width / EMU_PER_PT,
    ...(dash && { dash }),
    ...(stroke.dash && stroke.dash !== 'solid' && { dashPreset: stroke.dash }),
    ...(cap && { cap: CAPS[cap] }),
    ...(join && { join }),
    ...(compound && { compound }),
    ...(gradient && { gradient }),
  }
}

function dashPreset(name: string | undefined, widthPx: number): number[] | undefined {
  return DASHES.get(name ?? '')?.map(length => length * widthPx)
}

export function resolveArrowEnd({ type, w = 'med', len = 'med' }: ArrowEnd, widthEmu: number, scale: number): RenderArrowEnd {
  const line = Math.max(emuToPx(widthEmu, scale), 1)
  const sized = (size: ArrowSize): number => Math.max(line * ARROW_SIZES[size], MIN_ARROW)
  return { type, widthPx: sized(w), lengthPx: sized(len) }
}
