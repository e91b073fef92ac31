// Mixes what is painted with what is there, bit by bit, as old graphics did to let shapes shine through or to cut them out. A raster
// operation is a table: its bit `pattern * 4 + source * 2 + target` is the result for these three bits.

import type { Clip } from '../clip'
import { moved, type Box, type Matrix } from '../matrix'
import { release, type Context, type Surface } from '../surface'

/** Paints with a transform that is to come after all others. */
export type Draw = (context: Context, place: Matrix) => void

export interface Layers {
  source?: Draw
  pattern?: Draw
}

/** The same for pens and brushes, whose tables know no source. */
export function rasterOfMix(mix: number): number {
  const table = mix >= 1 && mix <= 16 ? mix - 1 : 12
  const [without, withPattern] = [table & 3, table >> 2]
  return without | (without << 2) | (withPattern << 4) | (withPattern << 6)
}

/**
 * Only pixels change that `source` draws, or `pattern` when there is no source. What was never painted counts as white paper, and stays
 * unpainted where the result is white paper too.
 */
export function mixInto(surface: Surface, clip: Clip, area: Box, raster: number, layers: Layers): void {
  const box = surface.pixelsOf(area)
  if (!box) return
  const [width, height] = [box.right - box.left, box.bottom - box.top]
  const pixelsOf = (draw: Draw | undefined): Uint8ClampedArray | undefined => {
    if (!draw) return undefined
    const layer = surface.tools.canvas(width, height)
    draw(layer, moved(-box.left, -box.top))
    const { data } = layer.getImageData(0, 0, width, height)
    release(layer.canvas)
    return data
  }
  const [sources, patterns] = [pixelsOf(layers.source), pixelsOf(layers.pattern)]
  const shape = sources ?? patterns
  const mixed = surface.under(clip).getImageData(box.left, box.top, width, height)
  const pixels = mixed.data
  for (let at = 0; at < pixels.length; at += 4) {
    const alpha = pixels[at + 3]! / 255
    let isChanged = false
    if (!shape || shape[at + 3]! > 127) {
      for (let channel = at; channel < at + 3; channel++) {
        const before = Math.round(255 - (255 - pixels[channel]!) * alpha)
        pixels[channel] = mixBits(raster, patterns?.[channel] ?? 0, sources?.[channel] ?? 0, before)
        isChanged ||= pixels[channel] !== before
      }
    }
    pixels[at + 3] = isChanged ? 255 : 0
  }
  const layer = surface.tools.canvas(width, height)
  layer.putImageData(mixed, 0, 0)
  surface.under(clip).drawImage(layer.canvas, box.left, box.top)
  release(layer.canvas)
}

function mixBits(raster: number, pattern: number, source: number, target: number): number {
  let result = 0
  for (let entry = 0; entry < 8; entry++) {
    if (!((raster >> entry) & 1)) continue
    result |= (entry & 4 ? pattern : ~pattern) & (entry & 2 ? source : ~source) & (entry & 1 ? target : ~target)
  }
  return result & 255
}
