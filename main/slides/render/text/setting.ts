// How a body of text is set. Shrinking a text that is too long changes its last two fields.

import type { TextMetrics } from '../../../fonts/text-metrics'
import type { MediaResolver } from '../paints'

export interface TextSetting {
  metrics: TextMetrics
  media?: MediaResolver | undefined
  /** Pixels of the viewport for each pixel of 1/96 inch. */
  scale: number
  wrap: boolean
  fontScale: number
  /** The share of every line's height that is taken away. */
  lnSpcReduction: number
}
