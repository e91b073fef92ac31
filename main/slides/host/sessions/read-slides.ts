// Slides as pages show them.

import { recordOf } from '../../../../common'
import { SLIDES, type ShownSlide } from '../channels'
import { sessionOf, type SlidesContext, type SlidesView } from '../context'

const MEASURING_MS = 5_000
/** More would be no slide, but a way to fill the memory. */
const MAX_WIDTH_PX = 10_000

export function readSlides(context: SlidesContext, view: SlidesView, ids: readonly string[], widthPx: number): ShownSlide[] {
  if (widthPx < 1 || widthPx > MAX_WIDTH_PX) throw new RangeError(`no slide is ${widthPx} pixels wide`)
  const session = sessionOf(view)
  const metrics = context.fonts.getFontMetrics()
  const slides = ids.flatMap(id => session.draw(id, widthPx, metrics) ?? [])
  void measureTexts(context, view)
  return slides
}

/** Some scripts are laid out by an estimate until the page has measured them. */
async function measureTexts({ fonts, sessions }: SlidesContext, { page }: SlidesView): Promise<void> {
  const isRefined = await fonts.refineComplexWidths(async texts => {
    const widths = await page.ask(SLIDES.questions.measureTexts, { check: recordOf as never, patienceMs: MEASURING_MS }, texts)
    return widths ?? {}
  })
  if (isRefined) for (const session of sessions) session.redraw()
}
