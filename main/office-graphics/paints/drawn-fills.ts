// The fills of shapes, cells, charts and backgrounds as they are drawn: colours are "#RRGGBB", with two more digits of alpha where it
// is below full; lengths are pixels, angles clockwise from the right.

import { emuToPx, rotToDeg } from '../geometry'
import { naturalSize, type PictureSize } from '../pictures'
import type { Fill, GradientFill, ImageFill } from './paints'

export type RenderFill = NoRenderFill | SolidRenderFill | GradientRenderFill | ImageRenderFill | PatternRenderFill

export interface NoRenderFill {
  kind: 'none'
}

export interface SolidRenderFill {
  kind: 'solid'
  color: string
}

export interface GradientRenderFill extends RenderGradient {
  kind: 'gradient'
  /** A gradient from a point or a rectangle to the edges. */
  radial?: true
  path?: 'circle' | 'rect' | 'shape'
  /** Where such a gradient begins, in fractions of the box. */
  center?: { x: number; y: number }
}

export interface RenderGradient {
  /** In the order of the file, which need not be that of their positions from 0 to 1. */
  stops: { pos: number; color: string }[]
  angleDeg: number
  /** The angle is that of a square, stretched with the box. */
  scaled?: true
}

export interface ImageRenderFill extends ImageAdjustments {
  kind: 'image'
  /** Absent when the picture cannot be shown. */
  dataUrl?: string
  mode: 'stretch' | 'tile'
  alpha?: number
  /** Fractions of the box, inwards from its sides. */
  fillRect?: RenderSides
  tile?: {
    /** The size of one tile. */
    widthPx: number
    heightPx: number
    txPx: number
    tyPx: number
    algn: string
  }
}

export interface ImageAdjustments {
  /** The colours that dark and light tones become. */
  duotone?: [string, string]
  /** From -1 to 1. */
  lum?: { bright: number; contrast: number }
  /** One colour is shown as another. */
  clrChange?: { from: string; to: string }
}

export interface RenderSides {
  l: number
  t: number
  r: number
  b: number
}

export interface PatternRenderFill {
  kind: 'pattern'
  preset: string
  fg: string
  bg: string
  /** The side of one cell, eight dots wide. */
  cellPx: number
}

/** Gives the picture of a part as a data URL, or nothing when it cannot be shown. */
export interface MediaResolver {
  (mediaRef: string): string | undefined
  /** In pixels of 1/96 inch, where the address does not hold the picture itself. */
  sizeOf?: (mediaRef: string) => PictureSize | undefined
}

const PATTERN_CELL = 8

export function resolveFill(fill: Fill | undefined, { scale }: { scale: number }, media?: MediaResolver): RenderFill {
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
  const dataUrl = mediaRef.startsWith('data:') ? mediaRef : media?.(mediaRef)
  const size = tile && (media?.sizeOf?.(mediaRef) ?? naturalSize(dataUrl ?? ''))
  return {
    kind: 'image',
    ...(dataUrl !== undefined && { dataUrl }),
    mode,
    ...(alpha !== undefined && { alpha }),
    ...(fillRect && { fillRect }),
    ...(duotone && { duotone }),
    ...(lum && { lum }),
    ...(clrChange && { clrChange }),
    ...(size && {
      tile: {
        widthPx: scale * size.width * tile.sx,
        heightPx: scale * size.height * tile.sy,
        txPx: emuToPx(tile.tx, scale),
        tyPx: emuToPx(tile.ty, scale),
        algn: tile.algn,
      },
    }),
  }
}
