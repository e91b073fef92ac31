// What pages need of a deck beside its slides.

import { copyElementData, resolveGroupChildId, type ElementClipboardItem } from '../../../pptx/edit'
import type { OpenedDeck, Slide, SlideElement, TextParagraph } from '../../../pptx/model'
import { listSlideLayouts } from '../../../pptx/reader'
import { getSlideNotes, matchesElementRef, slideDurableId } from '../../../pptx/writer'
import type { LayoutEntry, TextTarget } from '../channels'

/** The paragraphs as the file has them: a layout leaves out blanks, and shows small letters as capitals. Nothing for what has no text. */
export function readText({ deck }: OpenedDeck, { slide: slideId, el: name, group: groupName, cell }: TextTarget): TextParagraph[] | null {
  const slide = slideOf(deck.slides, slideId)
  const group = groupName === undefined ? undefined : slide?.elements.find(element => matchesElementRef(element, groupName))
  const element = group ? childOf(slide!, group, name) : slide?.elements.find(candidate => matchesElementRef(candidate, name))
  if (element?.type === 'text' || element?.type === 'shape') return element.text?.paragraphs ?? []
  if (element?.type !== 'table' || !cell) return null
  const found = element.rows[cell.row]?.[cell.col]
  return found ? (found.text?.paragraphs ?? []) : null
}

/** For `pasteElements`, in this deck or another. */
export function copyElements(opened: OpenedDeck, slideId: string, names: readonly string[]): ElementClipboardItem[] {
  const slide = slideOf(opened.deck.slides, slideId)
  const copied = slide?.elements.filter(element => names.some(name => matchesElementRef(element, name))) ?? []
  return copied.map(element => copyElementData(opened, slide!, element))
}

export function readNotes({ deck, archive }: OpenedDeck, slideId: string): string {
  const slide = slideOf(deck.slides, slideId)
  return slide ? getSlideNotes(archive, slide.path) : ''
}

export function readLayouts({ archive }: OpenedDeck): LayoutEntry[] {
  return listSlideLayouts(archive).map(({ path, name }) => ({ path, name }))
}

function slideOf(slides: readonly Slide[], id: string): Slide | undefined {
  return slides.find(slide => slideDurableId(slide) === id)
}

function childOf(slide: Slide, group: SlideElement, name: string): SlideElement | undefined {
  const id = resolveGroupChildId(slide, group.id, name)
  return group.type === 'group' ? group.children.find(child => child.id === id) : undefined
}
