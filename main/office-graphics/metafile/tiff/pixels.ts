// Rows of samples as colours.

/** How samples are to be read, by the fields of the image. */
export interface Samples {
  /** What they mean, by the numbers of the format. */
  meaning: number
  bits: number
  /** Samples of each pixel. */
  count: number
  /** The samples of each kind lie together, in place of those of each pixel. */
  isPlanar: boolean
  isFloat: boolean
  /** All reds, then all greens, then all blues, each up to 65535. */
  palette: readonly number[]
  hasAlpha: boolean
  /** Colours are already less by what they do not cover. */
  isPremultiplied: boolean
}

const WHITE_IS_ZERO = 0
export const RGB = 2
const PALETTE = 3
const CMYK = 5
const YCBCR = 6
const LAB = 8

type ReadRow = (planes: readonly Uint8Array[], row: number, rgba: Uint8ClampedArray) => void

/** Fills `rgba` with a row. What scanners write, which is large, takes a shorter road. */
export function rowReader(width: number, samples: Samples): ReadRow {
  const { meaning, bits, count, hasAlpha } = samples
  if (bits <= 8 && count === 1) return readKnownValues(width, samples)
  if (bits === 8 && meaning === RGB && count === 3 && !samples.isPlanar) return readTriples(width)
  const perPixel = samples.isPlanar ? 1 : count
  const stride = Math.ceil((width * perPixel * bits) / 8)
  const colours = coloursOf(meaning)
  return (planes, row, rgba) => {
    const sample = (x: number, index: number): number =>
      samples.isPlanar ? sampleAt(planes[index]!, row * stride, x, samples) : sampleAt(planes[0]!, row * stride, x * count + index, samples)
    const values = [0, 0, 0, 0]
    for (let x = 0; x < width; x++) {
      const alpha = hasAlpha ? sample(x, colours) : 1
      const share = samples.isPremultiplied && alpha > 0 ? alpha : 1
      for (let index = 0; index < colours; index++) values[index] = sample(x, index) / share
      setPixel(rgba, x * 4, values, samples)
      rgba[x * 4 + 3] = alpha * 255
    }
  }
}

/** A value has few bits: the colour of each is found once. */
function readKnownValues(width: number, samples: Samples): ReadRow {
  const { bits } = samples
  const most = 2 ** bits - 1
  const colours = new Uint8ClampedArray((most + 1) * 4).fill(255)
  for (let value = 0; value <= most; value++) setPixel(colours, value * 4, [value / most], samples)
  const known = new Uint32Array(colours.buffer)
  const stride = Math.ceil((width * bits) / 8)
  return ([plane], row, rgba) => {
    const pixels = new Uint32Array(rgba.buffer)
    for (let x = 0; x < width; x++) {
      const bit = x * bits
      pixels[x] = known[(plane![row * stride + (bit >> 3)]! >> (8 - bits - (bit & 7))) & most]!
    }
  }
}

function readTriples(width: number): ReadRow {
  return ([plane], row, rgba) => {
    for (let x = 0, from = row * width * 3, to = 0; x < width; x++, to += 4) {
      rgba[to] = plane![from++]!
      rgba[to + 1] = plane![from++]!
      rgba[to + 2] = plane![from++]!
      rgba[to + 3] = 255
    }
  }
}

/** `values` are from 0 to 1. */
function setPixel(rgba: Uint8ClampedArray, at: number, values: readonly number[], { meaning, bits, palette }: Samples): void {
  const [a, b, c, d] = values as [number, number, number, number]
  if (meaning === RGB) setColour(rgba, at, a, b, c)
  else if (meaning === PALETTE) {
    const entry = Math.round(a * (2 ** bits - 1))
    const size = palette.length / 3
    setColour(rgba, at, palette[entry]! / 65535, palette[entry + size]! / 65535, palette[entry + 2 * size]! / 65535)
  } else if (meaning === CMYK) setColour(rgba, at, (1 - a) * (1 - d), (1 - b) * (1 - d), (1 - c) * (1 - d))
  else if (meaning === YCBCR) setColour(rgba, at, a + 1.402 * (c - 0.5), a - 0.344 * (b - 0.5) - 0.714 * (c - 0.5), a + 1.772 * (b - 0.5))
  else if (meaning === LAB) setLab(rgba, at, a * 100, signed(b), signed(c))
  else {
    const grey = meaning === WHITE_IS_ZERO ? 1 - a : a
    setColour(rgba, at, grey, grey, grey)
  }
}

export function coloursOf(meaning: number): number {
  return meaning === CMYK ? 4 : meaning === RGB || meaning === YCBCR || meaning === LAB ? 3 : 1
}

/** From 0 to 1. */
function sampleAt(plane: Uint8Array, start: number, index: number, { bits, isFloat }: Samples): number {
  if (bits === 16) return (plane[start + index * 2]! | (plane[start + index * 2 + 1]! << 8)) / 65535
  if (bits === 32) {
    const view = new DataView(plane.buffer, plane.byteOffset + start + index * 4, 4)
    return isFloat ? view.getFloat32(0, true) : view.getUint32(0, true) / 0xffffffff
  }
  const bit = index * bits
  return ((plane[start + (bit >> 3)]! >> (8 - bits - (bit & 7))) & (2 ** bits - 1)) / (2 ** bits - 1)
}

function setColour(rgba: Uint8ClampedArray, at: number, red: number, green: number, blue: number): void {
  rgba[at] = red * 255
  rgba[at + 1] = green * 255
  rgba[at + 2] = blue * 255
}

/** Stored as signed bytes. */
function signed(sample: number): number {
  const byte = Math.round(sample * 255)
  return byte > 127 ? byte - 256 : byte
}

function setLab(rgba: Uint8ClampedArray, at: number, lightness: number, a: number, b: number): void {
  const y = (lightness + 16) / 116
  const cube = (t: number): number => (t > 6 / 29 ? t ** 3 : (t - 4 / 29) * 3 * (6 / 29) ** 2)
  // The white of paper under the light of a window.
  const [X, Y, Z] = [0.9642 * cube(y + a / 500), cube(y), 0.8249 * cube(y - b / 200)]
  const curve = (linear: number): number => (linear <= 0.0031308 ? 12.92 * linear : 1.055 * linear ** (1 / 2.4) - 0.055)
  setColour(
    rgba,
    at,
    curve(Math.max(0, 3.1339 * X - 1.6169 * Y - 0.4906 * Z)),
    curve(Math.max(0, -0.9788 * X + 1.9161 * Y + 0.0335 * Z)),
    curve(Math.max(0, 0.0719 * X - 0.229 * Y + 1.4052 * Z)),
  )
}
