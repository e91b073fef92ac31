// What every node of a slide is built with.

import type { TextMetrics } from '../../../fonts/text-metrics'
import type { MediaResolver } from '../paints'
import type { Viewport } from '../placing/channels'

export interface RenderContext {
  vp: Viewport
  metrics: TextMetrics
  media?: MediaResolver
}
