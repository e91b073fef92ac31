// How far a text was shrunk to fit its shape stands in the file, for programs that do not lay it out themselves.

import type { OpenedDeck, Slide, SlideElement } from '../../model'
import { patchBodyPrAutofit } from '../../writer'
import { editElement } from '../elements/edit-element'

/** In fractions. For texts that shrink. */
export function setTextScale(opened: OpenedDeck, slide: Slide, el: SlideElement, fontScale: number, lnSpcReduction: number): void {
  editElement(opened, { slide, el }, xml => patchBodyPrAutofit(xml, fontScale, lnSpcReduction))
}
