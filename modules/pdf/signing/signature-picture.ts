// Signatures as pictures without paper around or behind them.

import type { SignatureData } from '../../../main/hosts/pdf/channels'
import { dataUrlOf } from '../../clipboard'
import { inkOf, type DrawingLook } from '../marking/drawings'
import { cssColor } from '../desk/css-color'
import type { Placing } from '../desk/desk'

/** Twice as fine as print needs, for readers who zoom in. */
const MOST_PX = 1_200
const TYPED_PX = 160
/** Readers soften the edges of pictures. */
const MARGIN_PX = 4
/** From black to white: what is darker is ink, what is lighter is paper. */
const INK = 90
const PAPER = 190
const WIDTH_PT = 140
const MOST_HEIGHT_PT = 60
const PEN_PT = 1.4
const PEN_COLOR = [0.05, 0.12, 0.35] as const

export const SIGNATURE_FONT = "'Snell Roundhand', 'Segoe Script', 'Brush Script MT', 'URW Chancery L', 'Z003', cursive"

/** Nothing for a text of blanks. */
export async function typedSignature(name: string): Promise<SignatureData | undefined> {
  if (name.trim() === '') return undefined
  const canvas = new OffscreenCanvas(1, 1)
  const context = canvas.getContext('2d')!
  const font = `italic ${TYPED_PX}px ${SIGNATURE_FONT}`
  context.font = font
  canvas.width = Math.ceil(context.measureText(name).width + TYPED_PX)
  canvas.height = TYPED_PX * 2
  context.font = font
  context.fillStyle = cssColor(PEN_COLOR)
  context.fillText(name, TYPED_PX / 2, TYPED_PX * 1.25)
  return trimmed(canvas)
}

/** The signature on a photograph or a scan. Nothing when no ink is on it. */
export async function picturedSignature(file: Blob): Promise<SignatureData | undefined> {
  const picture = await createImageBitmap(file)
  const scale = Math.min(1, MOST_PX / Math.max(picture.width, picture.height))
  const canvas = new OffscreenCanvas(Math.max(1, Math.round(picture.width * scale)), Math.max(1, Math.round(picture.height * scale)))
  const context = canvas.getContext('2d')!
  context.drawImage(picture, 0, 0, canvas.width, canvas.height)
  picture.close()
  const image = context.getImageData(0, 0, canvas.width, canvas.height)
  for (let at = 0; at < image.data.length; at += 4) {
    const [red, green, blue, alpha] = image.data.subarray(at, at + 4) as unknown as [number, number, number, number]
    const light = (red * 3 + green * 6 + blue) / 10
    image.data[at + 3] = alpha * Math.min(1, Math.max(0, (PAPER - light) / (PAPER - INK)))
  }
  context.putImageData(image, 0, 0)
  return trimmed(canvas)
}

/** Strokes are x, y, x, y and so on. */
export function drawnSignature(strokes: readonly (readonly number[])[]): SignatureData | undefined {
  const visible = strokes.filter(({ length }) => length >= 4)
  if (visible.length === 0) return undefined
  const { box, paths } = inkOf(visible)
  const [width, height] = [Math.max(1, box[2] - box[0]), Math.max(1, box[3] - box[1])]
  return { kind: 'strokes', width, height, paths: paths.map(path => path.map((part, at) => part * (at % 2 === 0 ? width : height))) }
}

/** As large as people sign. */
export function placingOf(data: SignatureData): Placing {
  const scale = Math.min(WIDTH_PT / data.width, MOST_HEIGHT_PT / data.height)
  return { look: lookOf(data), widthPt: data.width * scale, heightPt: data.height * scale }
}

function lookOf(data: SignatureData): DrawingLook {
  if (data.kind === 'image') return { kind: 'signature', picture: data.image }
  const paths = data.paths.map(path => path.map((value, at) => value / (at % 2 === 0 ? data.width : data.height)))
  return { kind: 'ink', color: [...PEN_COLOR], widthPt: PEN_PT, paths }
}

async function trimmed(canvas: OffscreenCanvas): Promise<SignatureData | undefined> {
  const context = canvas.getContext('2d')!
  const { data } = context.getImageData(0, 0, canvas.width, canvas.height)
  let [left, top, right, bottom] = [canvas.width, canvas.height, 0, 0]
  for (let y = 0; y < canvas.height; y++) {
    for (let x = 0; x < canvas.width; x++) {
      if (data[(y * canvas.width + x) * 4 + 3]! < 16) continue
      left = Math.min(left, x)
      right = Math.max(right, x + 1)
      top = Math.min(top, y)
      bottom = Math.max(bottom, y + 1)
    }
  }
  if (right <= left) return undefined
  const cut = new OffscreenCanvas(right - left + 2 * MARGIN_PX, bottom - top + 2 * MARGIN_PX)
  cut.getContext('2d')!.drawImage(canvas, MARGIN_PX - left, MARGIN_PX - top)
  const image = await dataUrlOf(await cut.convertToBlob({ type: 'image/png' }))
  return { kind: 'image', width: cut.width, height: cut.height, image }
}
