import { createCanvas, loadImage, type Image } from '@napi-rs/canvas'

/** Edges lie a little differently in every program. */
const BLUR_PX = 1.5

/** Of 255: below this, nobody sees a difference. */
const VISIBLE = 40

const OURS = [220, 0, 0, 255]
const THEIRS = [0, 70, 220, 255]

/**
 * The share of a page that differs, from 0 to 1, and a picture of that: red where only we are dark, blue where only the others are,
 * grey where both.
 */
export async function differingPixels(ours: Uint8Array, theirs: Uint8Array): Promise<{ share: number; picture: Uint8Array }> {
  const images = await Promise.all([ours, theirs].map(bytes => loadImage(bytes)))
  const width = Math.max(...images.map(image => image.width))
  const height = Math.max(...images.map(image => image.height))
  const [left, right] = images.map(image => blurred(image, width, height)) as [Uint8ClampedArray, Uint8ClampedArray]
  const canvas = createCanvas(width, height)
  const context = canvas.getContext('2d')
  const shown = context.createImageData(width, height)
  let count = 0
  for (let at = 0; at < left.length; at += 4) {
    const [one, other] = [brightness(left, at), brightness(right, at)]
    if (isDifferent(left, right, at)) {
      count++
      shown.data.set(one < other ? OURS : THEIRS, at)
    } else {
      const pale = 170 + Math.min(one, other) / 3
      shown.data.set([pale, pale, pale, 255], at)
    }
  }
  context.putImageData(shown, 0, 0)
  return { share: count / (width * height), picture: canvas.toBuffer('image/png') }
}

function blurred(image: Image, width: number, height: number): Uint8ClampedArray {
  const context = createCanvas(width, height).getContext('2d')
  context.fillStyle = 'white'
  context.fillRect(0, 0, width, height)
  context.filter = `blur(${BLUR_PX}px)`
  context.drawImage(image, 0, 0)
  return context.getImageData(0, 0, width, height).data
}

function brightness(pixels: Uint8ClampedArray, at: number): number {
  return (pixels[at]! + pixels[at + 1]! + pixels[at + 2]!) / 3
}

function isDifferent(left: Uint8ClampedArray, right: Uint8ClampedArray, at: number): boolean {
  for (let colour = at; colour < at + 3; colour++) if (Math.abs(left[colour]! - right[colour]!) > VISIBLE) return true
  return false
}
