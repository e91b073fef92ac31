// Drawings that become pictures behind the text.

import { hexRgb, type Rgb } from '../../../office-graphics/colors'
import { pngOf } from '../../png'
import { rectHeight, rectWidth, type Rect } from '../measures'
import type { ExtractedImage, IrImageBlock, PageFrame } from '../records'

/** Enough for the corners of a frame to look sharp on paper. */
const FRAME_PIXELS_PER_PT = 3
/** A frame around a whole poster stays small. */
const FRAME_MAX_PIXELS = 2000

export function imageBlock({ box, data, mime, pixelWidth, pixelHeight, z }: ExtractedImage): IrImageBlock {
  return { kind: 'image', box, data, mime, pixelWidth, pixelHeight, ...(z !== undefined && { z }) }
}

/** Takes the picture out of the flow of the text. */
export function floatBehind(image: IrImageBlock): IrImageBlock {
  image.float = { wrap: 'behind', xOffsetPt: image.box.x0 }
  return image
}

/** One colour; an alpha of 255 covers what lies beneath. */
export function solidPanelImage(box: Rect, color: string, alpha = 255, z?: number): IrImageBlock {
  return floatBehind(drawnImage(box, 2, 2, () => [...colorOf(color), alpha], z))
}

/** The outline of a rectangle on a transparent ground. */
export function framePicture({ box, color, widthPt }: PageFrame, z?: number): IrImageBlock {
  const scale = Math.min(FRAME_PIXELS_PER_PT, FRAME_MAX_PIXELS / Math.max(rectWidth(box), rectHeight(box)))
  const width = Math.max(1, Math.round(rectWidth(box) * scale))
  const height = Math.max(1, Math.round(rectHeight(box) * scale))
  const line = Math.max(1, Math.round(widthPt * scale))
  const isLine = (x: number, y: number) => Math.min(x, y, width - 1 - x, height - 1 - y) < line
  return floatBehind(drawnImage(box, width, height, (x, y) => [...colorOf(color), isLine(x, y) ? 255 : 0], z))
}

function drawnImage(box: Rect, width: number, height: number, pixelAt: (x: number, y: number) => number[], z?: number): IrImageBlock {
  const rgba = new Uint8Array(width * height * 4)
  for (let y = 0; y < height; y++) for (let x = 0; x < width; x++) rgba.set(pixelAt(x, y), (y * width + x) * 4)
  return imageBlock({ ...pngOf({ rgba, width, height }), box, z })
}

function colorOf(hex: string): Rgb {
  return hexRgb(hex) ?? [0, 0, 0]
}
