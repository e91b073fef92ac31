// Presentations with one small change each: another program shows the slides as before, but for that.

import { changedDecks } from '../../test/fakes/deck-changes'
import type { OfficeSlide } from '../readers/office'
import type { PublicCheck } from './public-check'

export const check: PublicCheck = {
  folders: ['public/pptx', 'pptx'],
  async problems({ name, bytes }, office) {
    const before = await office.slidesOf(bytes)
    const found: string[] = []
    for await (const { change, problem, bytes: saved, withoutChange } of changedDecks(name, bytes)) {
      const after = problem === undefined ? await office.slidesOf(saved) : []
      const wrong =
        problem ??
        differenceOf(
          before,
          after.map(slide => ({ ...slide, text: withoutChange(slide.text) })),
        )
      if (wrong !== undefined) found.push(`${change} ${wrong}`)
    }
    return found
  },
  explained: {
    'pptx/broken/fuzz-central-directory-1.pptx': 'damaged on purpose',
    'pptx/broken/fuzz-central-directory-2.pptx': 'damaged on purpose',
    'pptx/broken/fuzz-not-an-archive.pptx': 'no package at all',
    'pptx/encrypted.pptx': 'has a password',
  },
}

function differenceOf(before: readonly OfficeSlide[], after: readonly OfficeSlide[]): string | undefined {
  if (before.length !== after.length) return `changes the number of slides: ${after.length} instead of ${before.length}`
  // An empty paragraph counts in some shapes only.
  const [old, now] = [before, after].map(slides =>
    slides.map(slide => JSON.stringify({ ...slide, text: slide.text.replace(/\n+/g, '\n').trim() })),
  )
  const at = now!.findIndex((slide, index) => slide !== old![index])
  if (at < 0) return undefined
  const from = Array.from(now![at]!).findIndex((letter, place) => letter !== old![at]![place])
  const [is, was] = [now![at]!, old![at]!].map(slide => slide.slice(Math.max(0, from - 30), from + 50))
  return `changes what else a slide shows: "${is}" instead of "${was}" on slide ${at + 1}`
}
