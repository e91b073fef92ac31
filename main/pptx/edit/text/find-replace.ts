// Find and replace in the texts of all slides.

import { loosely } from '../../../../common'
import type { GroupElement, OpenedDeck, Slide, SlideElement, TextParagraph, TextRun } from '../../model'
import { diagramTexts } from '../elements/diagrams'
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
 * Answers how many places it replaced, and where. The new text looks like the first letter of the old one, which spelling checks may
 * have cut into several runs. Fields, notes and charts stay.
 */
export function replaceAllInDeck(opened: OpenedDeck, find: string, replacement: string, options: ReplaceOptions = {}): Replaced {
  const { matchCase = false, firstOnly = false, slideIndex, elementId } = options
  // Whoever looks for words finds them whatever marks are typed around and in them; whoever looks for a mark means that one.
  const isLoose = /[\p{L}\p{N}]/u.test(find)
  const asSearched = (text: string): string => {
    const marked = isLoose ? loosely(text) : text
    return matchCase ? marked : upperCase(marked)
  }
  const wanted = asSearched(find)
  let count = 0
  const slides: Slide[] = []
  const placesIn = (text: string): number[] => {
    const places: number[] = []
    const searched = asSearched(text)
    for (let at = searched.indexOf(wanted); at >= 0 && !(firstOnly && count > 0); at = searched.indexOf(wanted, at + find.length)) {
      places.push(at)
      count++
    }
    return places
  }
  const edit = (paragraph: TextParagraph): TextParagraph => {
    const before = count
    const runs = stretchesOf(paragraph.runs).flatMap(stretch => {
      const places = stretch[0]!.field === undefined ? placesIn(stretch.map(({ text }) => text).join('')) : []
      return places.reduceRight((left, at) => withText(left, at, at + find.length, replacement), stretch)
    })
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

/** Runs that follow each other; each field stands by itself. */
function stretchesOf(runs: readonly TextRun[]): TextRun[][] {
  const stretches: TextRun[][] = []
  for (const run of runs) {
    const last = stretches.at(-1)
    if (last && run.field === undefined && last[0]!.field === undefined) last.push(run)
    else stretches.push([run])
  }
  return stretches
}

function withText(runs: readonly TextRun[], from: number, to: number, text: string): TextRun[] {
  let start = 0
  let isWritten = false
  return runs.flatMap(run => {
    const [first, last] = [Math.max(from - start, 0), Math.min(to - start, run.text.length)]
    start += run.text.length
    if (last <= first) return run
    const changed = { ...run, text: run.text.slice(0, first) + (isWritten ? '' : text) + run.text.slice(last) }
    const isLeftOver = isWritten && changed.text === ''
    isWritten = true
    return isLeftOver ? [] : changed
  })
}

function placesOf(slide: Slide, el: SlideElement): ElementPlace[] {
  const childrenOf = ({ children }: GroupElement): SlideElement[] =>
    children.flatMap(child => (child.type === 'group' ? childrenOf(child) : child))
  if (el.type === 'group') return childrenOf(el).map(child => ({ slide, el: child, group: el }))
  if (el.type === 'passthrough') return diagramTexts(el).map(text => ({ slide, el: text, diagram: el }))
  return [{ slide, el }]
}

/** As long as the text was: letters that grow, such as "ß", stay. */
function upperCase(text: string): string {
  const upper = text.toUpperCase()
  if (upper.length === text.length) return upper
  return Array.from(text, letter => (letter.toUpperCase().length === letter.length ? letter.toUpperCase() : letter)).join('')
}
