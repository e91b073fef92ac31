// Slides that take too long to draw: their frame says so.

import type { TextMetrics } from '../../fonts/text-metrics'
import type { ShapeElement, SlideSize } from '../../pptx/model'
import { buildRenderSlide } from '../render'
import type { RenderSlide } from '../render/channels'
import { tSlides } from '../texts'

/** The largest slides of real presentations take a tenth of it. */
const PATIENCE_MS = 3_000

class TooLate extends Error {}

/**
 * Nothing when it takes too long. Every layout measures again and again, so none goes on for long after the time is up; what holds the
 * thread up without measuring is ended by the host.
 */
export function inTime<Result>(metrics: TextMetrics, layOut: (metrics: TextMetrics) => Result): Result | undefined {
  const end = performance.now() + PATIENCE_MS
  const patient = (): TextMetrics => {
    if (performance.now() > end) throw new TooLate()
    return metrics
  }
  try {
    return layOut({
      metrics: style => patient().metrics(style),
      measure: (text, style) => patient().measure(text, style),
      displayFamily: (style, text) => metrics.displayFamily?.(style, text) ?? style.fontFamily,
      substituted: style => metrics.substituted?.(style) === true,
    })
  } catch (error) {
    if (error instanceof TooLate) return undefined
    throw error
  }
}

export function tooLargeSlide(size: SlideSize, widthPx: number, metrics: TextMetrics): RenderSlide {
  const { cx, cy } = size
  const sentence: ShapeElement = {
    type: 'text',
    id: 'too-large',
    anchor: { originalXml: '' },
    transform: { offset: { x: cx / 8, y: cy / 4, cx: (cx * 3) / 4, cy: cy / 2 }, rot: 0, flipH: false, flipV: false },
    text: {
      anchor: 'middle',
      autofit: 'none',
      wrap: true,
      insets: { l: 0, t: 0, r: 0, b: 0 },
      paragraphs: [{ align: 'center', runs: [{ text: tSlides('slideTooLarge'), fontSize: 28, color: '#595959' }] }],
    },
  }
  const slide = { path: '', originalXml: '', bodyPrefix: '', bodySuffix: '', elements: [], decorations: [sentence] }
  return buildRenderSlide(slide, size, { fitWidthPx: widthPx, metrics })
}
