// The texts of elements: that of a shape, and those of the cells of a table.

import type { OpenedDeck, TextParagraph } from '../../model'
import { patchTextElementXml } from '../../writer'
import { editElement, type ElementPlace } from '../elements/edit-element'
import { cellTexts, withCellTexts } from '../tables/cells'

/** Passes every paragraph through `edit`, which answers the same record for what stays. False when nothing changed. */
export function editTexts(opened: OpenedDeck, place: ElementPlace, edit: (paragraph: TextParagraph) => TextParagraph): boolean {
  const { el } = place
  const edited = (paragraphs: readonly TextParagraph[]): TextParagraph[] | undefined => {
    const changed = paragraphs.map(edit)
    return changed.some((paragraph, index) => paragraph !== paragraphs[index]) ? changed : undefined
  }
  if (el.type === 'table') {
    const changed = cellTexts(el).flatMap(text => {
      const paragraphs = edited(text.paragraphs)
      return paragraphs ? { ...text, paragraphs } : []
    })
    return changed.length > 0 && editElement(opened, place, xml => withCellTexts(xml, changed))
  }
  if ((el.type !== 'text' && el.type !== 'shape') || !el.text) return false
  const { text } = el
  const paragraphs = edited(text.paragraphs)
  return paragraphs !== undefined && editElement(opened, place, xml => patchTextElementXml({ ...el, text: { ...text, paragraphs } }, xml))
}
