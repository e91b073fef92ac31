// How far a text was shrunk to fit its shape stands in the file, for programs that do not lay it out themselves.

import { hasTag } from '../../../office-graphics/markup'
import type { OpenedDeck, Slide, SlideElement } from '../../model'
import { patchBodyPrAutofit } from '../../writer'
import { withBodyProperties } from '../elements/body-properties'
import { editElement } from '../elements/edit-element'

/** In fractions. A text that has shrunk as its layout wants it, or for the first time, says so itself from now on. */
export function setTextScale(opened: OpenedDeck, slide: Slide, el: SlideElement, fontScale: number, lnSpcReduction: number): void {
  editElement(opened, { slide, el }, xml => {
    const shrinking = hasTag(xml, 'a:normAutofit') ? xml : withBodyProperties(xml, { autofit: 'shrink' })
    return shrinking && patchBodyPrAutofit(shrinking, fontScale, lnSpcReduction)
  })
}
