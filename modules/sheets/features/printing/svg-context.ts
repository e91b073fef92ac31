// A canvas context that writes down what is drawn on it, as SVG: so printed pages are drawn by the same code as the screen, and keep
// their texts as texts. It knows what cells, charts and shapes are drawn with.

import { escapeXmlAttr, escapeXmlText } from '../../../../main/office-graphics/xml'
import { pathText } from '../drawings/text-path'

type Style = string | CanvasGradient | CanvasPattern

/**
 * What `save` puts aside and `restore` brings back. The current path is not among it, as on a
 * canvas.
 */
interface Look {
  fillStyle: Style
  strokeStyle: Style
  lineWidth: number
  lineCap: CanvasLineCap
  lineJoin: CanvasLineJoin
  font: string
  textAlign: CanvasTextAlign
  textBaseline: CanvasTextBaseline
  globalAlpha: number
  dash: readonly number[]
  /** Elements that were opened since the last `save`. */
  groups: number
}

/**
 * The values that a new canvas context starts with, so painters may rely on them without setting
 * each.
 */
const PLAIN: Look = {
  fillStyle: '#000000',
  strokeStyle: '#000000',
  lineWidth: 1,
  lineCap: 'butt',
  lineJoin: 'miter',
  font: '10px sans-serif',
  textAlign: 'start',
  textBaseline: 'alphabetic',
  globalAlpha: 1,
  dash: [],
  groups: 0,
}
/**
 * `left` and `start` are absent because SVG texts begin at their x anyway.
 */
const ANCHORS: Partial<Record<CanvasTextAlign, string>> = { center: 'middle', right: 'end', end: 'end' }
/** In letters. Photographs have more than paper shows, and three of them would be too much for a page. */
const LARGE_PICTURE = 1_000_000
/**
 * Printed dots for one CSS pixel, here 3.125: a picture shown 96 px wide needs 300 dots.
 */
const DOTS_PER_PX = 300 / 96
/** As shares of the font's size. */
const BASELINES: Partial<Record<CanvasTextBaseline, number>> = { middle: 0.32, top: 0.8, bottom: -0.2 }

/**
 * Counts on across all contexts, so that clips and gradients keep distinct ids when the markup of
 * several pages ends up in one document.
 */
let ids = 0

/**
 * Drawing calls append finished elements to `#parts`. Transformations and clips open a group
 * around whatever follows, and the matching `restore` closes it, so the order of the parts is the
 * order of the calls.
 */
export class SvgContext {
  /**
   * These fields have no initial value here because the constructor sets them through `#restore`,
   * which the compiler cannot see.
   */
  fillStyle!: Style
  strokeStyle!: Style
  lineWidth!: number
  lineCap!: CanvasLineCap
  lineJoin!: CanvasLineJoin
  font!: string
  textAlign!: CanvasTextAlign
  textBaseline!: CanvasTextBaseline
  globalAlpha!: number
  #dash: readonly number[] = []
  #groups = 0
  readonly #saved: Look[] = []
  readonly #parts: string[] = []
  /**
   * Path data gathered since `beginPath`. Filling, stroking and clipping read it without emptying
   * it, so one path can be filled and then stroked.
   */
  #path = ''
  /** Measures texts. */
  readonly #canvas = document.createElement('canvas').getContext('2d')!

  constructor() {
    this.#restore(PLAIN)
  }

  /** Painters take it for the real one. */
  get context(): CanvasRenderingContext2D {
    // The cast hides what is not written here: a painter that calls another canvas method
    // compiles, but fails when it runs.
    return this as unknown as CanvasRenderingContext2D
  }

  /** Everything drawn so far. */
  markup(): string {
    // Saves without a `restore` are ended first, which closes their groups. Those opened outside
    // any save are closed in the returned text only, so a second call gives the same markup. Looks
    // that were saved are gone afterwards.
    while (this.#saved.length > 0) this.restore()
    return this.#parts.join('') + '</g>'.repeat(this.#groups)
  }

  save(): void {
    const { fillStyle, strokeStyle, lineWidth, lineCap, lineJoin, font, textAlign, textBaseline, globalAlpha } = this
    this.#saved.push({
      fillStyle,
      strokeStyle,
      lineWidth,
      lineCap,
      lineJoin,
      font,
      textAlign,
      textBaseline,
      globalAlpha,
      dash: this.#dash,
      groups: this.#groups,
    })
    // Counting starts anew, so that the next `restore` closes just the groups opened after this
    // save.
    this.#groups = 0
  }

  restore(): void {
    const look = this.#saved.pop()
    // Without a save there is nothing to go back to, and the outermost groups stay open until
    // `markup`.
    if (!look) return
    // Must come before the look is restored, which replaces the count with that of the outer
    // level.
    this.#parts.push('</g>'.repeat(this.#groups))
    this.#restore(look)
  }

  translate(x: number, y: number): void {
    // Groups nest, so a later transformation works inside the earlier ones, as on a canvas.
    this.#group(`transform="translate(${short(x)} ${short(y)})"`)
  }

  rotate(angle: number): void {
    // Canvas angles are in radians and SVG has degrees: Math.PI / 2 becomes 90.
    this.#group(`transform="rotate(${short((angle * 180) / Math.PI)})"`)
  }

  scale(x: number, y: number): void {
    // Factors need more decimals than places do, since their error grows with the distance: 0.3333
    // cut to 0.33 would move a point at 1,000 by more than 3.
    this.#group(`transform="scale(${short(x, 5)} ${short(y, 5)})"`)
  }

  beginPath(): void {
    this.#path = ''
  }

  moveTo(x: number, y: number): void {
    this.#path += `M${short(x)} ${short(y)}`
  }

  lineTo(x: number, y: number): void {
    // Path data has to begin with a move, and a canvas too starts a path at the first point of a
    // line.
    this.#path += `${this.#path === '' ? 'M' : 'L'}${short(x)} ${short(y)}`
  }

  bezierCurveTo(x1: number, y1: number, x2: number, y2: number, x: number, y: number): void {
    // `short` is wrapped because `map` would hand it the index as the number of decimals.
    this.#path += `C${[x1, y1, x2, y2, x, y].map(number => short(number)).join(' ')}`
  }

  closePath(): void {
    this.#path += 'Z'
  }

  rect(x: number, y: number, width: number, height: number): void {
    this.#path += `M${short(x)} ${short(y)}h${short(width)}v${short(height)}h${short(-width)}Z`
  }

  roundRect(x: number, y: number, width: number, height: number, radius: number): void {
    // Keeps the straight pieces from becoming negative. For 20 by 10 with radius 8, r is 5, which
    // leaves 10 across and 0 down.
    const r = Math.min(radius, width / 2, height / 2)
    const arc = (dx: number, dy: number): string => `a${short(r)} ${short(r)} 0 0 1 ${short(dx)} ${short(dy)}`
    const [across, down] = [width - 2 * r, height - 2 * r]
    this.#path += `M${short(x + r)} ${short(y)}h${short(across)}${arc(r, r)}v${short(down)}${arc(-r, r)}h${short(-across)}${arc(-r, -r)}v${short(-down)}${arc(r, -r)}Z`
  }

  arc(x: number, y: number, radius: number, from: number, to: number, isBackwards = false): void {
    this.ellipse(x, y, radius, radius, 0, from, to, isBackwards)
  }

  ellipse(x: number, y: number, rx: number, ry: number, _turn: number, from: number, to: number, isBackwards = false): void {
    const full = 2 * Math.PI
    // A signed angle, negative for backwards. The double remainder brings it into one turn:
    // forwards from 0 to -π/2 is 3π/2, backwards it is -π/2. Backwards from 2π to 0 leaves 0,
    // which stands for the whole circle.
    const sweep = isBackwards
      ? -((((from - to) % full) + full) % full || full)
      : Math.abs(to - from) >= full
        ? full
        : (((to - from) % full) + full) % full
    const at = (angle: number): [number, number] => [x + rx * Math.cos(angle), y + ry * Math.sin(angle)]
    // Joins the arc to the path so far by a straight line, or begins the path where there is none.
    this.lineTo(...at(from))
    // An arc cannot end where it begins, so each has two halves.
    for (const angle of [from + sweep / 2, from + sweep]) {
      const [endX, endY] = at(angle)
      // Each half spans at most half a turn, so the flag for the large arc can stay 0. The flag
      // after it gives the direction.
      this.#path += `A${short(rx)} ${short(ry)} 0 0 ${sweep > 0 ? 1 : 0} ${short(endX)} ${short(endY)}`
    }
  }

  clip(shape?: Path2D | CanvasFillRule): void {
    const id = `clip${++ids}`
    const path = shape instanceof Path2D ? pathText(shape) : { d: this.#path, transform: '' }
    // The shape is written just before the group that uses it. The clip holds until that group is
    // closed, and inside another clip only what both share is seen.
    this.#parts.push(`<clipPath id="${id}"><path d="${path.d}"${path.transform}/></clipPath>`)
    this.#group(`clip-path="url(#${id})"`)
  }

  fill(shape?: Path2D | CanvasFillRule): void {
    const rule = shape === 'evenodd' ? ' fill-rule="evenodd"' : ''
    // A gradient adds its definition to `#parts` while this text is being built, and so stands
    // before the shape that refers to it.
    this.#draw(shape, `fill="${this.#paint(this.fillStyle)}"${rule}${this.#opacity()}`)
  }

  stroke(shape?: Path2D): void {
    this.#draw(shape, `fill="none" ${this.#strokeLook()}`)
  }

  fillRect(x: number, y: number, width: number, height: number): void {
    // SVG has no rectangles of negative size, and returning here also keeps the definition of an
    // unused gradient out.
    if (width <= 0 || height <= 0) return
    const place = `x="${short(x)}" y="${short(y)}" width="${short(width)}" height="${short(height)}"`
    this.#parts.push(`<rect ${place} fill="${this.#paint(this.fillStyle)}"${this.#opacity()}/>`)
  }

  strokeRect(x: number, y: number, width: number, height: number): void {
    const place = `x="${short(x)}" y="${short(y)}" width="${short(width)}" height="${short(height)}"`
    this.#parts.push(`<rect ${place} fill="none" ${this.#strokeLook()}/>`)
  }

  fillText(text: string, x: number, y: number): void {
    if (text.trim() === '') return
    const { size, attributes } = fontAttributes(this.font)
    const anchor = ANCHORS[this.textAlign]
    // The baseline is moved by hand: a text of 10 px with its middle at 100 is written at 103.2,
    // with its bottom at 100 at 98.
    const baseline = y + (BASELINES[this.textBaseline] ?? 0) * size
    const look = `${attributes}${anchor ? ` text-anchor="${anchor}"` : ''} fill="${this.#paint(this.fillStyle)}"${this.#opacity()}`
    // Without `xml:space`, runs of spaces would shrink to one and the text would be narrower than
    // measured.
    this.#parts.push(`<text x="${short(x)}" y="${short(baseline)}" ${look} xml:space="preserve">${escapeXmlText(text)}</text>`)
  }

  measureText(text: string): TextMetrics {
    // The measuring canvas has a state of its own that `save` and `restore` do not touch, so it
    // gets the font each time.
    this.#canvas.font = this.font
    return this.#canvas.measureText(text)
  }

  setLineDash(dash: readonly number[]): void {
    // The list is kept and not copied, so callers must not change it afterwards.
    this.#dash = dash
  }

  /** What the browser makes cannot be read again, so the stops are kept here. */
  createLinearGradient(x1: number, y1: number, x2: number, y2: number): CanvasGradient {
    const stops: string[] = []
    // Stands in for a canvas gradient. `#paint` calls `write` at each use with a new id, and stops
    // added up to then are included.
    const gradient = {
      addColorStop: (offset: number, color: string) =>
        void stops.push(`<stop offset="${short(offset, 4)}" stop-color="${escapeXmlAttr(color)}"/>`),
      write: (id: string) =>
        `<linearGradient id="${id}" gradientUnits="userSpaceOnUse" x1="${short(x1)}" y1="${short(y1)}" x2="${short(x2)}" y2="${short(y2)}">${stops.join('')}</linearGradient>`,
    }
    return gradient as CanvasGradient
  }

  drawImage(image: HTMLImageElement, x: number, y: number, width: number, height: number): void {
    // Stretches the picture to the given box, as a canvas does, where SVG would keep its
    // proportions.
    const place = `x="${short(x)}" y="${short(y)}" width="${short(width)}" height="${short(height)}" preserveAspectRatio="none"`
    this.#parts.push(`<image ${place} href="${escapeXmlAttr(dataUrlOf(image, width, height))}"${this.#opacity()}/>`)
  }

  /** Has no look of its own. */
  link(address: string, { x, y, width, height }: { x: number; y: number; width: number; height: number }): void {
    const place = `x="${short(x)}" y="${short(y)}" width="${short(width)}" height="${short(height)}"`
    this.#parts.push(`<a href="${escapeXmlAttr(address)}"><rect ${place} fill="none"/></a>`)
  }

  #restore({ dash, groups, ...look }: Look): void {
    // The names in `Look` are those of the public fields. Private ones cannot be assigned this
    // way, so `dash` and `groups` are set apart.
    Object.assign(this, look)
    this.#dash = dash
    this.#groups = groups
  }

  #group(attributes: string): void {
    this.#parts.push(`<g ${attributes}>`)
    this.#groups++
  }

  #draw(shape: Path2D | CanvasFillRule | undefined, look: string): void {
    // A given `Path2D` is drawn in place of the current path, which stays as it is.
    const { d, transform } = shape instanceof Path2D ? pathText(shape) : { d: this.#path, transform: '' }
    if (d !== '') this.#parts.push(`<path d="${d}"${transform} ${look}/>`)
  }

  /**
   * May add to `#parts`, so it has to be called before the element that uses the result is added.
   * A style that is no string must come from `createLinearGradient`.
   */
  #paint(style: Style): string {
    if (typeof style === 'string') return escapeXmlAttr(style)
    const id = `gradient${++ids}`
    this.#parts.push((style as unknown as { write: (id: string) => string }).write(id))
    return `url(#${id})`
  }

  #strokeLook(): string {
    const { lineWidth, lineCap, lineJoin } = this
    // Ends and joins that SVG uses by default are left out: they give `false` here and are
    // filtered below.
    const more = [
      lineCap !== 'butt' && `stroke-linecap="${lineCap}"`,
      lineJoin !== 'miter' && `stroke-linejoin="${lineJoin}"`,
      this.#dash.length > 0 && `stroke-dasharray="${this.#dash.map(part => short(part)).join(' ')}"`,
    ]
    const look = [
      `stroke="${this.#paint(this.strokeStyle)}"`,
      `stroke-width="${short(lineWidth)}"`,
      'vector-effect="non-scaling-stroke"',
      ...more,
    ]
    return look.filter(Boolean).join(' ') + this.#opacity()
  }

  #opacity(): string {
    return this.globalAlpha === 1 ? '' : ` opacity="${short(this.globalAlpha)}"`
  }
}

/** Canvas fonts are written like those of style sheets. */
function fontAttributes(font: string): { size: number; attributes: string } {
  // A font that does not fit the pattern falls back to 10px sans-serif. From `italic bold 12px
  // Arial` come `italic bold `, 12 and `Arial`.
  const [, before = '', digits = '10', family = 'sans-serif'] = /^(.*?)([\d.]+)px\s+(.*)$/.exec(font) ?? []
  const weight = /\b(\d{3}|bold)\b/.exec(before)?.[1]
  const attributes = [
    `font-family="${escapeXmlAttr(family)}"`,
    `font-size="${digits}"`,
    weight && `font-weight="${weight}"`,
    before.includes('italic') && 'font-style="italic"',
  ]
  return { size: Number(digits), attributes: attributes.filter(Boolean).join(' ') }
}

function dataUrlOf(image: HTMLImageElement, width: number, height: number): string {
  const { src, naturalWidth, naturalHeight } = image
  // Only embedded pictures of these kinds can be passed on as they are. Others are drawn anew and
  // become PNG.
  const format = /^data:(image\/(?:png|jpeg|gif|webp))/.exec(src)?.[1]
  // The share of its own dots that the picture needs on paper. The larger ratio counts, so that
  // neither side gets too few when the picture is stretched.
  const shown = DOTS_PER_PX * Math.max(width / naturalWidth, height / naturalHeight)
  const isTooFine = src.length > LARGE_PICTURE && shown < 1
  if (format && !isTooFine) return src
  const canvas = document.createElement('canvas')
  // Rounding up leaves at least one dot of a very thin picture.
  canvas.width = Math.ceil(naturalWidth * (isTooFine ? shown : 1))
  canvas.height = Math.ceil(naturalHeight * (isTooFine ? shown : 1))
  const context = canvas.getContext('2d')!
  context.imageSmoothingQuality = 'high'
  context.drawImage(image, 0, 0, canvas.width, canvas.height)
  // JPEG would lose transparency, so only what was JPEG stays so. The quality of 0.9 has no effect
  // on PNG.
  return canvas.toDataURL(format === 'image/jpeg' ? format : 'image/png', 0.9)
}

function short(number: number, decimals = 2): string {
  // Going back through a number drops needless zeros, 12.50 becoming 12.5 and 3.00 becoming 3, and
  // writes tiny negatives as 0.
  return String(Number(number.toFixed(decimals)))
}
