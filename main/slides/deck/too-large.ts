// Slides that take too much to draw: their frame says so.

import type { TextMetrics } from '../../fonts/text-metrics'
import type { ShapeElement, SlideSize } from '../../pptx/model'
import { buildRenderSlide } from '../render'
import type { RenderSlide } from '../render/channels'
import { tSlides } from '../texts'

/** Some seconds where nothing else runs. The largest slides of real presentations take a hundredth of it. */
const MOST_WORK = 500_000
/** Letters that cost as much as being asked about a text. */
const LETTERS = 100

class TooMuch extends Error {}

/**
 * Nothing when it takes too much. Every layout measures again and again, so that tells its work, which the time does not: a busy machine
 * needs longer for the same slide. What holds the thread up without measuring is ended by the host.
 */
export function ifBearable<Result>(metrics: TextMetrics, layOut: (metrics: TextMetrics) => Result): Result | undefined {
  let work = 0
  const counted = (letters = 0): TextMetrics => {
    work += 1 + letters / LETTERS
    if (work > MOST_WORK) throw new TooMuch()
    return metrics
  }
  try {
    return layOut({
      metrics: style => counted().metrics(style),
      measure: (text, style) => counted(text.length).measure(text, style),
      displayFamily: (style, text) => metrics.displayFamily?.(style, text) ?? style.fontFamily,
      substituted: style => metrics.substituted?.(style) === true,
    })
  } catch (error) {
    if (error instanceof TooMuch) return undefined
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
