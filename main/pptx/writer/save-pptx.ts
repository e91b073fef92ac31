// An opened presentation back to a file. Only slides that were edited are written anew; all other parts keep their bytes.

import type { OpenedDeck, Slide } from '../model'
import { wasRead } from '../reader'
import { clearEditMarks, isEdited, patchedElementXml } from './patched-element'

/** The presentation stays marked as edited: `commitSaved` tells it that the file was written. */
export async function savePptx({ deck, archive }: OpenedDeck): Promise<Uint8Array> {
  return archive.write(new Map(deck.slides.filter(slideIsDirty).map(slide => [slide.path, patchSlideXml(slide)])))
}

/** What it finds edited counts as saved, so no edit may come between the save and this. */
export function commitSaved({ deck, archive }: OpenedDeck): void {
  for (const slide of deck.slides.filter(slideIsDirty)) {
    slide.originalXml = patchSlideXml(slide)
    archive.writeText(slide.path, slide.originalXml)
    for (const element of slide.elements) {
      element.anchor.originalXml = patchedElementXml(element)
      clearEditMarks(element)
    }
    delete slide.structureDirty
  }
}

export function slideIsDirty(slide: Slide): boolean {
  return slide.structureDirty === true || (wasRead(slide) && slide.elements.some(isEdited))
}

/** The slide's text as a save writes it. */
export function patchSlideXml(slide: Slide): string {
  const elements = slide.elements.map(element => patchedElementXml(element) + (element.anchor.gapAfter ?? ''))
  return slide.bodyPrefix + elements.join('') + slide.bodySuffix
}
