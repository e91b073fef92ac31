// Widths of texts that no sum of letters tells, because their script needs shaping or their font lacks a letter. At first the shaping
// engine or an estimate tells them; once a page has measured a text with its own drawing, that counts.

import { inFontFile, unlessUnreadable } from '../disk'
import { MEASURED_PX, type TextToMeasure } from '../page-measuring'
import { extractForShaping } from '../sfnt'
import { SCRIPT_SAMPLES, complexScriptOf, type ComplexScript } from './scripts'
import { loadShaper, type Shaper, type ShapingFont } from './shaper'

/** A face that may draw a text, if it knows the script. */
export interface PossibleFace {
  family: string
  /** Opens the face when it is needed. */
  open: () => ShapingFont | undefined
}

export interface ShapedStyle {
  bold: boolean
  italic: boolean
  /** The best first. */
  faces: (script: ComplexScript) => Iterable<PossibleFace>
}

/** Answers widths at `MEASURED_PX` by key; null for what the page cannot measure yet. */
export type MeasureInPage = (texts: readonly TextToMeasure[]) => Promise<Readonly<Record<string, unknown>>>

interface NamedFont {
  family: string
  font: ShapingFont
}

/** The opening of a presentation waits that long, and is measured without shaping if it must. */
const LOADING_MS = 3000
const PAGE_MS = 5000

const BOLD = 700
const REGULAR = 400

export class ShapedWidths {
  #shaper?: Shaper
  #loading?: Promise<void>
  /** By script, family and style; nothing for faces that do not know the script. */
  readonly #fonts = new Map<string, NamedFont | undefined>()
  readonly #units = new Map<string, number>()
  readonly #measured = new Map<string, number>()
  readonly #pending = new Map<string, TextToMeasure>()

  constructor(private readonly load = loadShaper) {}

  initShapedMetrics(): void {
    this.#loading ??= this.load().then(
      shaper => void (this.#shaper = shaper),
      error => console.warn('[fonts] texts are measured without kerning and shaping:', error),
    )
  }

  get isReady(): boolean {
    return this.#shaper !== undefined
  }

  /** Never fails, and never takes long. */
  async shapedMetricsReady(): Promise<void> {
    this.initShapedMetrics()
    await within(LOADING_MS, this.#loading!)
  }

  /** Nothing while the shaping engine is not there, and for a face that cannot be read. */
  openFont(path: string, offset: number, bold: boolean): ShapingFont | undefined {
    const bytes = this.#shaper && unlessUnreadable(() => inFontFile(path, readAt => extractForShaping(readAt, offset)))
    const font = bytes && this.#shaper!(bytes, bold ? BOLD : REGULAR)
    return font && font.unitsPerEm > 0 ? font : undefined
  }

  /** The width in pixels; nothing for texts that need no shaping or that no font can shape. */
  shapedMeasure(text: string, fontSizePx: number, style: ShapedStyle): number | undefined {
    const found = this.#fontFor(text, style)
    if (!found) return undefined
    const { family, font } = found
    const { bold, italic } = style
    return this.inPage({ text, family, bold, italic }, fontSizePx, key => {
      const units = this.#units.get(key) ?? font.unitsOf(text)
      this.#units.set(key, units)
      return (units / font.unitsPerEm) * fontSizePx
    })
  }

  /** As a page has measured the text, and until one does, as `estimate` says. */
  inPage(text: Omit<TextToMeasure, 'key'>, fontSizePx: number, estimate: (key: string) => number): number {
    const key = `${styleKey(text)}|${text.family}|${text.text}`
    const measured = this.#measured.get(key)
    if (measured !== undefined) return (measured / MEASURED_PX) * fontSizePx
    this.#pending.set(key, { key, ...text })
    return estimate(key)
  }

  /** The family that the text is measured in, to draw it with. */
  shapedFamily(text: string, style: ShapedStyle): string | undefined {
    return this.#fontFor(text, style)?.family
  }

  /** Has a page measure what was only shaped so far; true when something new is known. */
  async refineComplexWidths(measureInPage: MeasureInPage, patienceMs = PAGE_MS): Promise<boolean> {
    const texts = [...this.#pending.values()]
    if (texts.length === 0) return false
    this.#pending.clear()
    const widths = await within(
      patienceMs,
      measureInPage(texts).catch(() => undefined),
    )
    let isNew = false
    for (const text of texts) {
      const width = widths?.[text.key]
      if (typeof width === 'number' && Number.isFinite(width)) {
        this.#measured.set(text.key, width)
        isNew = true
      } else this.#pending.set(text.key, text)
    }
    return isNew
  }

  #fontFor(text: string, style: ShapedStyle): NamedFont | undefined {
    const script = this.#shaper && complexScriptOf(text)
    if (!script) return undefined
    for (const { family, open } of style.faces(script)) {
      const key = `${script}|${family}|${styleKey(style)}`
      if (!this.#fonts.has(key)) {
        const font = open()
        this.#fonts.set(key, font?.covers(SCRIPT_SAMPLES[script]) ? { family, font } : undefined)
      }
      const found = this.#fonts.get(key)
      if (found) return found
    }
    return undefined
  }
}

function styleKey({ bold, italic }: Pick<ShapedStyle, 'bold' | 'italic'>): string {
  return `${bold ? 'b' : ''}${italic ? 'i' : ''}`
}

/** Nothing when the time is up. */
async function within<Result>(ms: number, work: Promise<Result>): Promise<Result | undefined> {
  let timer: NodeJS.Timeout | undefined
  const late = new Promise<undefined>(resolve => {
    timer = setTimeout(resolve, ms, undefined)
  })
  try {
    return await Promise.race([work, late])
  } finally {
    clearTimeout(timer)
  }
}
