// How far a text was shrunk to fit its shape stands in the file, for programs that do not lay it out themselves.

import { hasTag } from '../../../office-graphics/markup'
import type { OpenedDeck } from '../../model'
import { patchBodyPrAutofit } from '../../writer'
import { withBodyProperties } from '../elements/body-properties'
import { editDiagramShape } from '../elements/diagram-text'
import { editElement, type ElementPlace } from '../elements/edit-element'

/** In fractions. A text that has shrunk as its layout wants it, or for the first time, says so itself from now on. */
export function setTextScale(opened: OpenedDeck, place: ElementPlace, fontScale: number, lnSpcReduction: number): void {
  const { diagram } = place
  const edit = (xml: string): string | undefined => {
    const shrinking = hasTag(xml, 'a:normAutofit') ? xml : withBodyProperties(xml, { autofit: 'shrink' })
    return shrinking && patchBodyPrAutofit(shrinking, fontScale, lnSpcReduction)
  }
  if (diagram) editDiagramShape(opened, { ...place, diagram }, edit)
  else editElement(opened, place, edit)
}
