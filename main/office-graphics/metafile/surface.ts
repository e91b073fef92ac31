// What pictures are drawn on. The page or the test gives the canvases, since the main process has none.

import type { Clip } from './clip'
import { NO_CLIP } from './clip'
import type { Box } from './matrix'
import type { Path } from './path'

export type Canvas = Pick<OffscreenCanvas, 'width' | 'height'> & CanvasImageSource
export type Context = OffscreenCanvasRenderingContext2D

export interface DrawingTools {
  /** An empty canvas. */
  canvas(width: number, height: number): Context
  /** Reads a PNG, a JPEG or whatever else browsers read; fails when it is none of them. */
  picture(bytes: Uint8Array): Promise<Canvas>
  /** What to draw a font with, as the `font` of a canvas takes it. */
  fontFamily(name: string): string
}

export class Surface {
  readonly tools: DrawingTools
  readonly #context: Context
  #clip: Clip = NO_CLIP

  constructor(width: number, height: number, tools: DrawingTools) {
    this.tools = tools
    this.#context = tools.canvas(width, height)
    this.#context.save()
  }

  get canvas(): Canvas {
    return this.#context.canvas
  }

  /** For painting in pixels under a clip. Everything else that painting needs is to be set each time. */
  under(clip: Clip): Context {
    const context = this.#context
    if (clip !== this.#clip) {
      context.restore()
      context.save()
      for (const { path, rule } of clip) {
        trace(context, path)
        context.clip(rule)
      }
      this.#clip = clip
    }
    context.setTransform(1, 0, 0, 1, 0, 0)
    context.globalAlpha = 1
    return context
  }

  /** The whole pixels that a box touches, with one more on each side for soft edges; nothing when it lies outside. */
  pixelsOf({ left, top, right, bottom }: Box): Box | undefined {
    const box = {
      left: Math.max(0, Math.floor(left) - 1),
      top: Math.max(0, Math.floor(top) - 1),
      right: Math.min(this.canvas.width, Math.ceil(right) + 1),
      bottom: Math.min(this.canvas.height, Math.ceil(bottom) + 1),
    }
    return box.left < box.right && box.top < box.bottom ? box : undefined
  }
}

/** For what is drawn no more. Browsers would clear it away only much later, and a record of a few bytes can unpack to 150 MB. */
export function release(picture: Canvas): void {
  if ('close' in picture) picture.close()
  else picture.width = picture.height = 0
}

export function trace(context: Context, path: Path): void {
  context.beginPath()
  path.trace(context)
}
