// Measures without any font, by what characters are like in most of them.

import { clusterAdvanceEm, graphemes } from './graphemes'
import type { LineMetrics, TextMetrics, TextStyle } from './text-style'

const ASCENT = 0.8
const DESCENT = 0.2
const LINE_HEIGHT = 1.2
const BOLD = 1.04

export class HeuristicMetrics implements TextMetrics {
  metrics({ fontSizePx }: TextStyle): LineMetrics {
    return { ascent: ASCENT * fontSizePx, descent: DESCENT * fontSizePx, lineHeight: LINE_HEIGHT * fontSizePx }
  }

  /**
   * "mi" in bold at 10 px is (0.82 + 0.28) × 10 × 1.04 = 11.44; an empty text is 0.
   */
  measure(text: string, { fontSizePx, bold }: TextStyle): number {
    const advance = graphemes(text).reduce((sum, cluster) => sum + clusterAdvanceEm(cluster), 0)
    return advance * fontSizePx * (bold ? BOLD : 1)
  }
}
