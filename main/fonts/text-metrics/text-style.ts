// What the layout of slides asks of whoever measures its texts.

export type SubstScript = 'sc' | 'tc' | 'ja' | 'ko'

export interface TextStyle {
  fontFamily: string
  /** Which East Asian fonts may stand in for the family. */
  substScript?: SubstScript
  fontSizePx: number
  bold: boolean
  italic: boolean
  /** On when not given. */
  kerning?: boolean
}

/** In pixels, both above 0. */
export interface LineMetrics {
  ascent: number
  descent: number
  lineHeight: number
  /** What the font wants between two lines. */
  externalLeading?: number
}

export interface TextMetrics {
  metrics(style: TextStyle): LineMetrics
  /** The width in pixels of a text that is drawn in one piece. */
  measure(text: string, style: TextStyle): number
  /** The family to draw with, so that what is drawn is what was measured. */
  displayFamily?(style: TextStyle, text?: string): string
  /** Whether another family stands in for the style's own. */
  substituted?(style: TextStyle): boolean
}
