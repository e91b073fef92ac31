// Draws the largest image of a TIFF, as large as it is needed. It is made smaller row by row, so a scan never lies in memory as a whole.

import type { Canvas, DrawingTools } from '../surface'
import type { DrawnSize } from '../draw-metafile'
import { readDirectories, type Fields } from './directories'
import { JPEG, OLD_JPEG, readBands } from './pieces'
import { RGB, coloursOf, rowReader, type Samples } from './pixels'

const MAX_SIDE = 8192
const MAX_PIXELS = 32_000_000
const PLANAR = 2
const FLOAT = 3
const PREMULTIPLIED = 1

/** How the stored rows lie in the picture, by the number of the orientation: where x and y point. From the fifth on, rows are columns. */
const ORIENTATIONS = [
  [1, 0, 0, 1],
  [-1, 0, 0, 1],
  [-1, 0, 0, -1],
  [1, 0, 0, -1],
  [0, 1, 1, 0],
  [0, 1, -1, 0],
  [0, -1, -1, 0],
  [0, -1, 1, 0],
] as const

/** Nothing for bytes that hold no image. */
export function drawTiff(bytes: Uint8Array, tools: DrawingTools, size: DrawnSize = {}): Canvas | undefined {
  const images = readDirectories(bytes).flatMap(fields => {
    const [width = 0, height = 0] = [fields.t256?.[0], fields.t257?.[0]]
    return width > 0 && height > 0 ? [{ fields, width, height }] : []
  })
  if (images.length === 0) return undefined
  const { fields, width, height } = images.reduce((largest, image) =>
    image.width * image.height > largest.width * largest.height ? image : largest,
  )
  const samples = samplesOf(fields)
  const shrunk = new Shrunk(tools, width, height, reductionOf(width, height, size))
  const row = new Uint8ClampedArray(width * 4)
  const readRow = rowReader(width, samples)
  for (const { rows, planes } of readBands(bytes, fields, { width, height, ...samples })) {
    for (let index = 0; index < rows; index++) {
      readRow(planes, index, row)
      shrunk.add(row)
    }
  }
  return turned(shrunk.finish(), fields, tools, size)
}

/** Photographs come out of their decoder as colours. */
function samplesOf(fields: Fields): Samples {
  const field = (tag: `t${number}`, none: number): number => fields[tag]?.[0] ?? none
  const isPhotograph = [OLD_JPEG, JPEG].includes(field('t259', 1))
  const meaning = isPhotograph ? RGB : field('t262', 0)
  const count = isPhotograph ? 3 : field('t277', 1)
  return {
    meaning,
    count,
    bits: isPhotograph ? 8 : field('t258', 1),
    isPlanar: !isPhotograph && field('t284', 1) === PLANAR,
    isFloat: field('t339', 1) === FLOAT,
    palette: fields.t320 ?? [],
    hasAlpha: count > coloursOf(meaning) && field('t338', 0) > 0,
    isPremultiplied: field('t338', 0) === PREMULTIPLIED,
  }
}

/** Some programs pass over the orientation: a document whose place for the picture has the shape of the stored rows gets them as they are. */
function turned(picture: Canvas, fields: Fields, tools: DrawingTools, size: DrawnSize): Canvas {
  const [a, b, c, d] = ORIENTATIONS[(fields.t274?.[0] ?? 1) - 1] ?? ORIENTATIONS[0]
  const [width, height] = a === 0 ? [picture.height, picture.width] : [picture.width, picture.height]
  const isOtherShape = size.width !== undefined && size.height !== undefined && size.width > size.height !== width > height
  if (a + d === 2 || (a === 0 && isOtherShape)) return picture
  const context = tools.canvas(width, height)
  context.setTransform(a, b, c, d, a + c < 0 ? width : 0, b + d < 0 ? height : 0)
  context.drawImage(picture, 0, 0)
  return context.canvas
}

/** How many pixels of a side become one. */
function reductionOf(
  width: number,
  height: number,
  { width: shownWidth = width, height: shownHeight = height, scale = 1 }: DrawnSize,
): number {
  const [longer, shorter] = [Math.max(width, height), Math.min(width, height)]
  const [shownLonger, shownShorter] = [Math.max(shownWidth, shownHeight), Math.min(shownWidth, shownHeight)]
  const wanted = Math.min(longer / (shownLonger * scale), shorter / (shownShorter * scale))
  return Math.max(1, Math.floor(wanted), Math.ceil(longer / MAX_SIDE), Math.ceil(Math.sqrt((width * height) / MAX_PIXELS)))
}

/** Takes the rows of a picture and makes one pixel of each square of them. */
class Shrunk {
  readonly #context
  readonly #image: ImageData
  readonly #width: number
  readonly #by: number
  readonly #sums: Float64Array
  #rows = 0
  #line = 0

  constructor(tools: DrawingTools, width: number, height: number, by: number) {
    this.#width = width
    this.#by = by
    this.#context = tools.canvas(Math.ceil(width / by), Math.ceil(height / by))
    const { canvas } = this.#context
    this.#image = this.#context.createImageData(canvas.width, canvas.height)
    this.#sums = new Float64Array(canvas.width * 4)
  }

  add(row: Uint8ClampedArray): void {
    const { width } = this.#image
    if (this.#by === 1) {
      this.#image.data.set(row, this.#line++ * width * 4)
      return
    }
    for (let at = 0, x = 0; at < row.length; at += 4, x++) {
      const to = Math.floor(x / this.#by) * 4
      for (let channel = 0; channel < 4; channel++) this.#sums[to + channel]! += row[at + channel]!
    }
    this.#rows++
    if (this.#rows === this.#by) this.#flush()
  }

  finish(): Canvas {
    if (this.#rows > 0) this.#flush()
    this.#context.putImageData(this.#image, 0, 0)
    return this.#context.canvas
  }

  #flush(): void {
    const start = this.#line++ * this.#image.width * 4
    for (let at = 0; at < this.#sums.length; at++) {
      const columns = Math.min(this.#by, this.#width - (at >> 2) * this.#by)
      this.#image.data[start + at] = this.#sums[at]! / (columns * this.#rows)
    }
    this.#sums.fill(0)
    this.#rows = 0
  }
}
