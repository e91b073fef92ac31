// Find and replace in the texts of all slides.

import type { OpenedDeck, Slide, SlideElement, TextParagraph, TextRun } from '../../model'
import type { ElementPlace } from '../elements/edit-element'
import { editTexts } from './edit-texts'

export interface ReplaceOptions {
  matchCase?: boolean
  /** Only the first place in the order of the slides. */
  firstOnly?: boolean
  /** Only this slide. */
  slideIndex?: number
  /** Only this element. */
  elementId?: string
}

export interface Replaced {
  count: number
  /** In the order of the deck. */
  slides: Slide[]
}

/**
 * Answers how many places it replaced, and where. A place lies within one run, so that the new text has one look. Fields, notes, charts and
 * groups inside of groups stay.
 */
export function replaceAllInDeck(opened: OpenedDeck, find: string, replacement: string, options: ReplaceOptions = {}): Replaced {
  const { matchCase = false, firstOnly = false, slideIndex, elementId } = options
  const wanted = matchCase ? find : upperCase(find)
  let count = 0
  const slides: Slide[] = []
  const replaced = (run: TextRun): TextRun => {
    if (run.field !== undefined) return run
    const searched = matchCase ? run.text : upperCase(run.text)
    let text = ''
    let from = 0
    for (let at = searched.indexOf(wanted); at >= 0 && !(firstOnly && count > 0); at = searched.indexOf(wanted, from)) {
      text += run.text.slice(from, at) + replacement
      from = at + find.length
      count++
    }
    return from === 0 ? run : { ...run, text: text + run.text.slice(from) }
  }
  const edit = (paragraph: TextParagraph): TextParagraph => {
    const before = count
    const runs = paragraph.runs.map(replaced)
    return count === before ? paragraph : { ...paragraph, runs }
  }
  for (const [index, slide] of opened.deck.slides.entries()) {
    if (find === '' || (slideIndex !== undefined && slideIndex !== index)) continue
    const before = count
    const elements = slide.elements.filter(({ id }) => elementId === undefined || id === elementId)
    for (const place of elements.flatMap(el => placesOf(slide, el))) editTexts(opened, place, edit)
    if (count > before) slides.push(slide)
  }
  return { count, slides }
}

function placesOf(slide: Slide, el: SlideElement): ElementPlace[] {
  return el.type === 'group' ? el.children.map(child => ({ slide, el: child, group: el })) : [{ slide, el }]
}

/** As long as the text was: letters that grow, such as "ß", stay. */
function upperCase(text: string): string {
  const upper = text.toUpperCase()
  if (upper.length === text.length) return upper
  return Array.from(text, letter => (letter.toUpperCase().length === letter.length ? letter.toUpperCase() : letter)).join('')
}
