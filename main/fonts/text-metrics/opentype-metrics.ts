// Measures with the fonts that a resolver finds; what no font can tell is measured without one.

import { HeuristicMetrics } from './heuristic-metrics'
import type { LineMetrics, TextMetrics, TextStyle } from './text-style'

/** In units of the font, where nothing else is said. */
export interface ResolvedFont {
  unitsPerEm: number
  ascender: number
  /** Below the baseline; either sign serves. */
  descender: number
  lineGap?: number
  /** 0 when the font has no glyph for the character. */
  charToGlyphIndex?(character: string): number
  /** In pixels. */
  getAdvanceWidth(text: string, fontSizePx: number, options: { kerning: boolean }): number
}

type FontResolver = (style: TextStyle) => ResolvedFont | undefined

export class OpentypeMetrics implements TextMetrics {
  constructor(
    private readonly resolve: FontResolver,
    private readonly fallback: TextMetrics = new HeuristicMetrics(),
  ) {}

  metrics(style: TextStyle): LineMetrics {
    const font = this.resolve(style)
    if (!font) return this.fallback.metrics(style)
    const scale = style.fontSizePx / font.unitsPerEm
    const ascent = font.ascender * scale
    const descent = Math.abs(font.descender) * scale
    const externalLeading = (font.lineGap ?? 0) * scale
    return { ascent, descent, lineHeight: ascent + descent, ...(externalLeading > 0 && { externalLeading }) }
  }

  /** One missing character is enough for the whole text to be measured without the font. */
  measure(text: string, style: TextStyle): number {
    const font = this.resolve(style)
    if (!font) return this.fallback.measure(text, style)
    try {
      if (font.charToGlyphIndex && Array.from(text).some(character => font.charToGlyphIndex!(character) === 0)) {
        return this.fallback.measure(text, style)
      }
      return font.getAdvanceWidth(text, style.fontSizePx, { kerning: style.kerning !== false })
    } catch {
      // Fonts come with documents, and a damaged table may show only when a certain glyph is asked for.
      return this.fallback.measure(text, style)
    }
  }
}
