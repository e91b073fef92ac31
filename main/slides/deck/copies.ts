// Slides and elements on their way to another place or deck. Pages put them on the system's clipboard.

import { openPptx } from '../../pptx'
import { copyElementData, runTxn, standingAlone, type ElementClipboardItem } from '../../pptx/edit'
import type { OpenedDeck } from '../../pptx/model'
import { copySlide, createBlankPptx, matchesElementRef, slideDurableId, type SlideBundle } from '../../pptx/writer'
import { childOf, findSlide } from './find-element'

/** For `pasteElements`. */
export function copyElements(opened: OpenedDeck, slideId: string, names: readonly string[]): ElementClipboardItem[] {
  const slide = findSlide(opened.deck.slides, slideId)
  if (!slide) return []
  const copied = slide.elements.flatMap(element => {
    if (names.some(name => matchesElementRef(element, name))) return element
    if (element.type !== 'group') return []
    return names.flatMap(name => childOf(slide, element, name) ?? []).map(child => standingAlone(element, child))
  })
  return copied.map(element => copyElementData(opened, slide, element))
}

/** For `pasteSlide`. */
export function copySlides(opened: OpenedDeck, slideIds: readonly string[]): SlideBundle[] {
  return opened.deck.slides.flatMap((slide, index) => (slideIds.includes(slideDurableId(slide)) ? (copySlide(opened, index) ?? []) : []))
}

/** With nothing but that slide, in its own look. Nothing for what is none. */
export async function deckOfCopy(bundle: SlideBundle): Promise<OpenedDeck | null> {
  const opened = await openPptx(await createBlankPptx())
  const { records = [] } = runTxn(opened, {
    ops: [
      { ...bundle.slideSize, op: 'setSlideSize' },
      { op: 'pasteSlide', afterIndex: -1, bundle, mode: 'source' },
      { op: 'setHidden', target: { slide: 0 }, hidden: false },
    ],
    isolation: 'per_op',
    now: new Date(),
  })
  if (!records.some(({ op }) => op.op === 'pasteSlide')) return null
  opened.deck.slides.splice(1)
  return opened
}
