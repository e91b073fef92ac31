// Widths of texts in scripts that need shaping. At first the shaping engine tells them; once a page has measured a text with its own
// drawing, that counts.

import { PLATFORM } from '../../../common'
import { inFontFile, unlessUnreadable } from '../disk'
import { MEASURED_PX, type TextToMeasure } from '../page-measuring'
import { extractForShaping, faceOffsets } from '../sfnt'
import { SCRIPT_FONTS, SCRIPT_SAMPLES, complexScriptOf, type ComplexScript, type ScriptFont } from './scripts'
import { loadShaper, type Shaper, type ShapingFont } from './shaper'

/** The face that a text is drawn in, if it knows the script. */
export interface PreferredFace {
  family: string
  /** The face itself, opened when it is needed. */
  open: () => ShapingFont | undefined
}

interface NamedFont {
  family: string
  font: ShapingFont
}

/** Answers widths at `MEASURED_PX` by key; null for what the page cannot measure yet. */
export type MeasureInPage = (texts: readonly TextToMeasure[]) => Promise<Readonly<Record<string, unknown>>>

/** The opening of a presentation waits that long, and is measured without shaping if it must. */
const LOADING_MS = 3000
const PAGE_MS = 5000

const BOLD = 700
const REGULAR = 400

export class ShapedWidths {
  private shaper?: Shaper
  private loading?: Promise<void>
  private readonly scriptFonts = new Map<ComplexScript, NamedFont>()
  /** Also remembers the faces that do not know a script. */
  private readonly preferredFonts = new Map<string, NamedFont | undefined>()
  private readonly units = new Map<string, number>()
  private readonly measured = new Map<string, number>()
  private readonly pending = new Map<string, TextToMeasure>()

  constructor(
    private readonly fonts: readonly ScriptFont[] = SCRIPT_FONTS[PLATFORM],
    private readonly load = loadShaper,
  ) {}

  initShapedMetrics(): void {
    this.loading ??= this.load().then(
      shaper => this.takeShaper(shaper),
      error => console.warn('[fonts] texts of complex scripts are measured without shaping:', error),
    )
  }

  get isReady(): boolean {
    return this.shaper !== undefined
  }

  /** Nothing while the shaping engine is not there, and for a face that cannot be read. */
  openFont(path: string, offset: number, bold: boolean): ShapingFont | undefined {
    const { shaper } = this
    return shaper && openWith(shaper, path, offset, bold)
  }

  /** Never fails, and never takes long. */
  async shapedMetricsReady(): Promise<void> {
    this.initShapedMetrics()
    await within(LOADING_MS, this.loading!)
  }

  /** The width in pixels; nothing for texts that need no shaping or that no font can shape. */
  shapedMeasure(text: string, fontSizePx: number, bold: boolean, italic: boolean, preferred?: PreferredFace): number | undefined {
    const found = this.fontFor(text, preferred, bold, italic)
    if (!found) return undefined
    const { family, font } = found
    const key = `${bold ? 'b' : ''}${italic ? 'i' : ''}|${family}|${text}`
    const measured = this.measured.get(key)
    if (measured !== undefined) return (measured / MEASURED_PX) * fontSizePx
    this.pending.set(key, { key, text, family, bold, italic })
    const units = this.units.get(key) ?? font.unitsOf(text)
    this.units.set(key, units)
    return (units / font.unitsPerEm) * fontSizePx
  }

  /** The family that the text is measured in, to draw it with. */
  shapedFamily(text: string, preferred: PreferredFace | undefined, bold: boolean, italic: boolean): string | undefined {
    return this.fontFor(text, preferred, bold, italic)?.family
  }

  /** Has a page measure what was only shaped so far; true when something new is known. */
  async refineComplexWidths(measureInPage: MeasureInPage, patienceMs = PAGE_MS): Promise<boolean> {
    const texts = [...this.pending.values()]
    if (texts.length === 0) return false
    this.pending.clear()
    const widths = await within(
      patienceMs,
      measureInPage(texts).catch(() => undefined),
    )
    let isNew = false
    for (const text of texts) {
      const width = widths?.[text.key]
      if (typeof width === 'number' && Number.isFinite(width)) {
        this.measured.set(text.key, width)
        isNew = true
      } else this.pending.set(text.key, text)
    }
    return isNew
  }

  private takeShaper(shaper: Shaper): void {
    for (const { script, path, family } of this.fonts) {
      const [offset] = unlessUnreadable(() => inFontFile(path, readAt => faceOffsets(readAt))) ?? []
      const font = offset === undefined ? undefined : openWith(shaper, path, offset, false)
      if (font?.covers(SCRIPT_SAMPLES[script])) this.scriptFonts.set(script, { family, font })
    }
    this.shaper = shaper
  }

  private fontFor(text: string, preferred: PreferredFace | undefined, bold: boolean, italic: boolean): NamedFont | undefined {
    const script = this.shaper && complexScriptOf(text)
    if (!script) return undefined
    return (preferred && this.preferredFont(script, preferred, `${bold}|${italic}`)) ?? this.scriptFonts.get(script)
  }

  private preferredFont(script: ComplexScript, { family, open }: PreferredFace, style: string): NamedFont | undefined {
    const key = `${script}|${family}|${style}`
    if (!this.preferredFonts.has(key)) {
      const font = open()
      this.preferredFonts.set(key, font?.covers(SCRIPT_SAMPLES[script]) ? { family, font } : undefined)
    }
    return this.preferredFonts.get(key)
  }
}

function openWith(shaper: Shaper, path: string, offset: number, bold: boolean): ShapingFont | undefined {
  const bytes = unlessUnreadable(() => inFontFile(path, readAt => extractForShaping(readAt, offset)))
  const font = bytes && shaper(bytes, bold ? BOLD : REGULAR)
  return font && font.unitsPerEm > 0 ? font : undefined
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
