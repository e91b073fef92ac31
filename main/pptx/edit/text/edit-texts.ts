// The texts of elements: that of a shape, and those of the cells of a table.

import type { OpenedDeck, ShapeElement, TextBody, TextParagraph } from '../../model'
import { patchTextElementXml, withLevelStyles } from '../../writer'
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
  if ((el.type !== 'text' && el.type !== 'shape') || !el.text || el.standsIn) return false
  const { text } = el
  const paragraphs = edited(text.paragraphs)
  return paragraphs !== undefined && writeText(opened, place, el, { ...text, paragraphs })
}

/** In the placeholder of a layout or master it is the prompt, and its look becomes that of what is written there. */
export function writeText(opened: OpenedDeck, place: ElementPlace, el: ShapeElement, text: TextBody): boolean {
  const isPrompt = el.placeholder !== undefined && !opened.deck.slides.includes(place.slide)
  return editElement(opened, place, xml => {
    const changed = patchTextElementXml({ ...el, text }, xml)
    return isPrompt ? withLevelStyles(xml, changed) : changed
  })
}
