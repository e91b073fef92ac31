// Widths of texts and heights of fonts, remembered: measuring takes longer than drawing.

export interface FontHeights {
  ascent: number
  descent: number
}

const MAX_WIDTHS = 20_000

export class TextMeasure {
  readonly #context: CanvasRenderingContext2D
  readonly #widths = new Map<string, Map<string, number>>()
  readonly #heights = new Map<string, FontHeights>()
  /**
   * Texts measured since the last `forget`, over all fonts together.
   */
  #count = 0

  constructor() {
    this.#context = document.createElement('canvas').getContext('2d')!
  }

  /** `font` as the canvas takes it. */
  width(font: string, text: string): number {
    let widths = this.#widths.get(font)
    const known = widths?.get(text)
    if (known !== undefined) return known
    if (this.#count++ > MAX_WIDTHS) this.forget()
    // Looked up again because `forget` may just have emptied the outer map. A width put into the
    // map found earlier would then be lost.
    widths = this.#widths.get(font) ?? new Map<string, number>()
    this.#widths.set(font, widths)
    // The context is shared by all fonts and keeps the last one set, so the font must be set
    // before each measuring.
    this.#context.font = font
    const { width } = this.#context.measureText(text)
    widths.set(text, width)
    return width
  }

  heights(font: string): FontHeights {
    const known = this.#heights.get(font)
    if (known) return known
    this.#context.font = font
    // The font's bounding box does not depend on the text, so one letter will do.
    const { fontBoundingBoxAscent: ascent, fontBoundingBoxDescent: descent } = this.#context.measureText('x')
    this.#heights.set(font, { ascent, descent })
    return { ascent, descent }
  }

  /** A font has been loaded. */
  forget(): void {
    this.#widths.clear()
    this.#heights.clear()
    this.#count = 0
  }
}
