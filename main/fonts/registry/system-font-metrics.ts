// Measures the texts of slides with the faces that the registry finds, and tells pages which family to draw with.

import { fontNameKey } from '../../../common'
import {
  SCRIPT_FAMILIES,
  complexScriptOf,
  type ComplexScript,
  type PossibleFace,
  type ShapedStyle,
  type ShapedWidths,
  type ShapingFont,
} from '../shaping'
import { HeuristicMetrics, OpentypeMetrics, type LineMetrics, type ResolvedFont, type TextMetrics, type TextStyle } from '../text-metrics'
import { styleKey } from './face-records'
import type { FontMatch, FontRegistry } from './font-registry'
import { measuredFont } from './measured-font'
import type { ParsedFace } from './parsed-face'
import type { PrivateFaces } from './private-faces'

interface MetricsEntry {
  font: ResolvedFont
  /** The family to draw with. */
  family: string
  match: FontMatch
  shaping: () => ShapingFont | undefined
}

const WEIGHT_NAME = /w(\d)$/
const BOLD_FROM = 600

export class SystemFontMetrics implements TextMetrics {
  readonly #entries = new Map<string, MetricsEntry | undefined>()
  #isShaping = false
  readonly #estimates = new HeuristicMetrics()
  readonly #plain = new OpentypeMetrics(style => this.#entryOf(style)?.font, {
    metrics: style => this.#estimates.metrics(style),
    // Only the page knows which font it takes a missing letter from.
    measure: (text, style) => {
      const { bold, italic, fontSizePx } = style
      const family = this.#entryOf(style)?.family ?? style.fontFamily
      return this.shaped.inPage({ text, family, bold, italic }, fontSizePx, () => this.#estimates.measure(text, style))
    },
  })

  constructor(
    private readonly registry: FontRegistry,
    private readonly shaped: ShapedWidths,
    private readonly privateFaces: PrivateFaces,
  ) {
    shaped.initShapedMetrics()
  }

  metrics(style: TextStyle): LineMetrics {
    return this.#plain.metrics(style)
  }

  measure(text: string, style: TextStyle): number {
    const shaped = complexScriptOf(text) && this.shaped.shapedMeasure(text, style.fontSizePx, this.#shapedStyle(style))
    return shaped ?? this.#plain.measure(text, style)
  }

  displayFamily(style: TextStyle, text = ''): string {
    return this.shaped.shapedFamily(text, this.#shapedStyle(style)) ?? this.#entryOf(style)?.family ?? style.fontFamily
  }

  substituted(style: TextStyle): boolean {
    return this.#entryOf(style)?.match.substituted === true
  }

  #shapedStyle(style: TextStyle): ShapedStyle {
    return { bold: style.bold, italic: style.italic, faces: script => this.facesFor(style, script) }
  }

  /** The text's own face, then those that the systems have for the script. */
  private *facesFor(style: TextStyle, script: ComplexScript): Generator<PossibleFace> {
    for (const fontFamily of [style.fontFamily, ...SCRIPT_FAMILIES[script]]) {
      const entry = this.#entryOf({ ...style, fontFamily })
      if (entry && !entry.match.substituted) yield { family: entry.family, open: entry.shaping }
    }
  }

  #entryOf(style: TextStyle): MetricsEntry | undefined {
    const key = `${styleKey(style.fontFamily, style)}|${style.substScript ?? ''}`
    if (this.#isShaping !== this.shaped.isReady) {
      // What was measured without the shaping engine had no kerning.
      this.#entries.clear()
      this.#isShaping = this.shaped.isReady
    }
    if (!this.#entries.has(key)) this.#entries.set(key, this.#resolve(style))
    return this.#entries.get(key)
  }

  #resolve(style: TextStyle): MetricsEntry | undefined {
    const match = this.registry.resolve(style)
    if (!match) return undefined
    const family = match.isPrivate ? match.family : this.#weightNamed(match, style)
    if (match.isPrivate) this.#publish(match, style)
    const shaping = once(() => this.shaped.openFont(match.path, match.offset, style.bold))
    return { font: measuredFont(match.font, family, shaping), family, match, shaping }
  }

  /** A page finds "Foo W3" under "Foo" only, in its usual weight; so it gets the face itself, under the name with the weight. */
  #weightNamed({ family, path, offset }: FontMatch, { fontFamily, bold, italic }: TextStyle): string {
    const [ending, weight] = WEIGHT_NAME.exec(fontNameKey(fontFamily)) ?? []
    if (ending === undefined) return family
    const named = fontNameKey(family).endsWith(ending) ? family : `${family} W${weight}`
    this.privateFaces.publish({ family: named, bold, italic, path, offset })
    return named
  }

  /**
   * Where the family has no face of the style, the one that stands in is published as what it is: the page makes it bold or slanted
   * itself, which it would not do to a face that claims to be so.
   */
  #publish({ font, family, path, offset }: FontMatch, style: TextStyle): void {
    const { bold, italic } = style
    const isSame = (face?: FontMatch): boolean => face?.path === path && face.offset === offset
    const plainer = [
      { bold: false, italic: false },
      { bold: false, italic },
      { bold, italic: false },
    ]
    const own = isOfStyle(font, style) ? style : (plainer.find(other => isSame(this.registry.resolve({ ...style, ...other }))) ?? style)
    this.privateFaces.publish({ family, bold: own.bold || (bold && font.hasWeights), italic: own.italic, path, offset })
  }
}

function isOfStyle({ weightClass, isSlanted }: ParsedFace, { bold, italic }: TextStyle): boolean {
  return weightClass !== undefined && weightClass >= BOLD_FROM === bold && isSlanted === italic
}

/** Also for what could not be made: a font that cannot be read is not tried again for every pair of letters. */
function once<Value>(make: () => Value): () => Value {
  let made: { value: Value } | undefined
  return () => (made ??= { value: make() }).value
}
