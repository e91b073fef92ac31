// The texts of elements: that of a shape, and those of the cells of a table.

import { editFirst, rawAttr, setAttrs } from '../../../office-graphics/markup'
import type { OpenedDeck, ShapeElement, TextBody, TextParagraph } from '../../model'
import { hasWords, moveParagraphAnimations, patchTextElementXml, withLevelStyles } from '../../writer'
import { writeDiagramText } from '../elements/diagram-text'
import { editElement, type ElementPlace } from '../elements/edit-element'
import { cellTexts, withCellTexts } from '../tables/cells'

const NO_TEXT = ['chart', 'tbl', 'dgm', 'pic', 'media', 'clipArt']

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
  const { diagram } = place
  if (diagram) return writeDiagramText(opened, { ...place, diagram }, el, text)
  const isPrompt = el.placeholder !== undefined && !opened.deck.slides.includes(place.slide)
  const sources = text.paragraphs.map(({ source }) => source?.index)
  const isWritten = editElement(opened, place, xml => {
    const changed = patchTextElementXml({ ...el, text }, xml)
    if (isPrompt) return withLevelStyles(xml, changed)
    return hasWords(text) ? editFirst(changed, 'p:ph', forAnything) : changed
  })
  const isSame = sources.length === el.text?.paragraphs.length && sources.every((source, index) => source === index)
  if (isWritten && !isSame) moveParagraphAnimations(place.slide, el, sources)
  return isWritten
}

/** Other programs show no words in a place for charts, tables or pictures alone. Its number still leads to the layout. */
function forAnything(placeholder: string): string {
  return NO_TEXT.includes(rawAttr(placeholder, 'type') ?? '') ? setAttrs(placeholder, { type: null }) : placeholder
}
