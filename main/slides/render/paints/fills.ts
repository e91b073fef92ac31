// The fills of shapes, cells, charts and backgrounds.

import type { Fill, GradientFill, ImageFill } from '../../../pptx/model'
import { emuToPx, rotToDeg } from '../placing'
import type { Viewport } from '../placing/channels'
import type { GradientRenderFill, ImageRenderFill, RenderFill, RenderGradient } from './channels'

/** Gives the picture of a part as a data URL, or nothing when it cannot be shown. */
export type MediaResolver = (mediaRef: string) => string | undefined

/** Tiled pictures are 144 dots to the inch, unless their size says otherwise. */
const TILE_SCALE = 96 / 144
const PATTERN_CELL = 8

export function resolveFill(fill: Fill | undefined, { scale }: Viewport, media?: MediaResolver): RenderFill {
  switch (fill?.type) {
    case 'solid':
      return { kind: 'solid', color: fill.color }
    case 'gradient':
      return gradientFill(fill)
    case 'image':
      return imageFill(fill, scale, media)
    case 'pattern':
      return { kind: 'pattern', preset: fill.preset, fg: fill.fg, bg: fill.bg, cellPx: PATTERN_CELL * scale }
    default:
      return { kind: 'none' }
  }
}

export function resolveGradient({ stops, angle = 0, scaled }: Pick<GradientFill, 'stops' | 'angle' | 'scaled'>): RenderGradient {
  return { stops, angleDeg: rotToDeg(angle), ...(scaled && { scaled }) }
}

function gradientFill(fill: GradientFill): GradientRenderFill {
  const gradient: GradientRenderFill = { kind: 'gradient', ...resolveGradient(fill) }
  const { path, fillTo } = fill
  if (!path) return gradient
  const center = fillTo && { x: (fillTo.l + 1 - fillTo.r) / 2, y: (fillTo.t + 1 - fillTo.b) / 2 }
  return { ...gradient, radial: true, path, ...(center && { center }) }
}

function imageFill(fill: ImageFill, scale: number, media?: MediaResolver): ImageRenderFill {
  const { mediaRef, mode, alpha, fillRect, duotone, lum, clrChange, tile } = fill
  const dataUrl = media?.(mediaRef)
  return {
    kind: 'image',
    ...(dataUrl !== undefined && { dataUrl }),
    mode,
    ...(alpha !== undefined && { alpha }),
    ...(fillRect && { fillRect }),
    ...(duotone && { duotone }),
    ...(lum && { lum }),
    ...(clrChange && { clrChange }),
    ...(tile && {
      tile: {
        scaleX: scale * TILE_SCALE * tile.sx,
        scaleY: scale * TILE_SCALE * tile.sy,
        txPx: emuToPx(tile.tx, scale),
        tyPx: emuToPx(tile.ty, scale),
        algn: tile.algn,
      },
    }),
  }
}
