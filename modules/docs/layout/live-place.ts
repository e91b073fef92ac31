// Where the header, footer or note with the cursor is edited: on one of the pages that show it, over its copy on the paper.

import type { EditorState } from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'
import { PAGE_FORMATS } from '../look/drawn-text'
import { noteReferences, storyAt, storyKind, type PartKey } from '../model/stories'
import { boxesOf } from '../model/boxes'
import { boxHere } from './live-boxes'
import { liveStory } from './live-story'
import { setPageCorner } from './page-anchors'
import type { PageFrames } from './page-frames'
import { pagesOf } from './pages'
import { pageAt } from './page-places'
import type { Papers } from './papers'
import type { PlacedFrame, PlacedPages } from './placed-pages'

/** From the text to the line that parts it from the header or footer with the cursor. */
const EDGE_PX = 4

/** Nothing while the cursor is in the text. `inSight` is the first page that can be seen. */
export function livePage(state: EditorState, pages: PlacedPages, frames: PageFrames, inSight: () => number): number | undefined {
  const box = boxHere(state)
  if (box && !box.around) return pageAt(pagesOf(state).starts, box.at)
  const story = box?.around ?? storyAt(state.selection.$head)
  if (!story) return undefined
  if (storyKind(story.key) !== 'header') {
    const { starts } = pagesOf(state)
    const reference = noteReferences(state.doc).find(({ key }) => key === story.key)
    const first = reference && (storyKind(story.key) === 'endnote' ? starts.length - 1 : pageAt(starts, reference.at))
    const here = pages.frames.findIndex(
      (_, page) => page >= (first ?? Infinity) && pages.footOf(page).notes.some(({ key }) => key === story.key),
    )
    return here < 0 ? undefined : here
  }
  const isHere = (page: number): boolean => {
    const frame = pages.frames[page]
    return frame !== undefined && frames.headers(frame).some(key => key === story.key)
  }
  const entered = liveStory(state).page
  if (isHere(entered)) return entered
  const from = inSight()
  const others = pages.frames.map((_, page) => page).filter(isHere)
  return others.toSorted((a, b) => Math.abs(a - from) - Math.abs(b - from))[0]
}

interface ShownPages {
  /** The page of the text with the cursor, as `livePage` tells. */
  page: number | undefined
  papers: Papers
  pages: PlacedPages
  frames: PageFrames
  /** The width of the widest paper. */
  width: number
  zoom: number
}

/** Puts the header, footer, note or text box with the cursor where it is edited. */
export function placeLiveText(
  view: EditorView,
  { canvas, pages: layer, papers: holder, bar }: Record<'canvas' | 'pages' | 'papers' | 'bar', HTMLElement>,
  { page, papers, pages, frames, width, zoom }: ShownPages,
): void {
  const story = storyAt(view.state.selection.$head)
  const isHeader = story !== undefined && storyKind(story.key) === 'header'
  canvas.toggleAttribute('data-header', isHeader)
  bar.hidden = !isHeader || page === undefined
  const copyOf = (key: PartKey): HTMLElement | undefined => (page === undefined ? undefined : papers.copyOf(page, key))
  const copy = story && copyOf(story.key)
  for (const old of holder.querySelectorAll<HTMLElement>('[data-live]')) if (old !== copy) delete old.dataset.live
  placeBoxText(view, layer, copyOf, zoom)
  const frame = pages.frames[page ?? -1]
  if (!copy || !frame || !placeStory(view, copy, frame, zoom)) return
  placeBar(bar, frame, frames.headers(frame)[1] === story!.key, width, zoom)
}

/** Over its copy, which hides meanwhile. Answers whether the copy is there. */
function placeStory(view: EditorView, copy: HTMLElement, frame: PlacedFrame, zoom: number): boolean {
  const story = storyAt(view.state.selection.$head)
  const element = story && view.nodeDOM(story.at)
  if (!(element instanceof HTMLElement)) return false
  copy.dataset.live = ''
  const shown = getComputedStyle(copy)
  for (const name of ['number', 'count', ...Object.keys(PAGE_FORMATS)].map(own => `--page-${own}`))
    element.style.setProperty(name, shown.getPropertyValue(name))
  const [place, origin] = [copy.getBoundingClientRect(), view.dom.getBoundingClientRect()]
  element.style.left = `${(place.left - origin.left) / zoom}px`
  element.style.top = `${(place.top - origin.top) / zoom}px`
  element.style.width = `${place.width / zoom}px`
  // All is there of a note that goes on on the next page, above the foot of its first.
  const foot = copy.closest('.notes')?.getBoundingClientRect()
  const isCut = foot !== undefined && (place.bottom > foot.bottom + 1 || place.top < foot.top - 1)
  element.toggleAttribute('data-whole', isCut)
  if (isCut) element.style.top = `${(foot.bottom - origin.top) / zoom - element.offsetHeight}px`
  setPageCorner(element, frame.part.box)
  return true
}

/** Over the text in its box, as wide as that; a turned box keeps its middle. `copyOf` gives what the paper shows of a header or a note. */
function placeBoxText(view: EditorView, layer: HTMLElement, copyOf: (key: PartKey) => HTMLElement | undefined, zoom: number): void {
  const story = storyAt(view.state.selection.$head)
  const element = story && view.nodeDOM(story.at)
  const box = shownBox(view, copyOf)
  for (const old of layer.querySelectorAll<HTMLElement>('.text-box[data-live]')) if (old !== box) delete old.dataset.live
  if (!(element instanceof HTMLElement) || !box) return
  box.dataset.live = ''
  const shown = getComputedStyle(box)
  const [seen, origin] = [box.getBoundingClientRect(), view.dom.getBoundingClientRect()]
  const [width, height] = [box.offsetWidth, box.offsetHeight]
  const inset = (side: string): number =>
    Number.parseFloat(shown.getPropertyValue(`padding-${side}`)) + Number.parseFloat(shown.getPropertyValue(`border-${side}-width`))
  const left = ((seen.left + seen.right) / 2 - origin.left) / zoom - width / 2
  const top = ((seen.top + seen.bottom) / 2 - origin.top) / zoom - height / 2
  // Some rules for text hold in boxes alone.
  element.dataset.box = ''
  const { style } = element
  style.width = `${width - inset('left') - inset('right')}px`
  for (const name of ['color', 'rotate', 'white-space']) style.setProperty(name, shown.getPropertyValue(name))
  const room = height - inset('top') - inset('bottom')
  const leftOver = Math.max(0, room - element.offsetHeight)
  const down = shown.alignContent === 'center' ? leftOver / 2 : shown.alignContent === 'end' ? leftOver : 0
  style.left = `${left + inset('left')}px`
  style.top = `${top + inset('top') + down}px`
  style.transformOrigin = `${width / 2 - inset('left')}px ${height / 2 - inset('top') - down}px`
  // What has no room in the box is seen as long as somebody writes there.
  element.toggleAttribute('data-whole', element.offsetHeight > room + 1)
}

function shownBox(view: EditorView, copyOf: (key: PartKey) => HTMLElement | undefined): HTMLElement | undefined {
  const place = boxHere(view.state)
  if (!place) return undefined
  const { at, index, around } = place
  const drawing = around ? copyOf(around.key) : view.nodeDOM(at)
  let before = 0
  around?.node.descendants((node, offset) => {
    if (around.at + 1 + offset < at) before += boxesOf(node.attrs).length
  })
  return drawing instanceof HTMLElement ? drawing.querySelectorAll<HTMLElement>('.text-box')[before + index] : undefined
}

/** The line between the text and the header or footer, with what can be done there. */
function placeBar(
  bar: HTMLElement,
  { part, top, textTop, textBottom }: PlacedFrame,
  isFooter: boolean,
  maxWidth: number,
  zoom: number,
): void {
  bar.toggleAttribute('data-footer', isFooter)
  // Above a footer that is higher than the margin there is no room.
  const isHigh = Math.round(textBottom) < Math.round(top + part.box.height - part.box.bottom)
  bar.style.top = `${(isFooter ? textBottom + (isHigh ? 0 : EDGE_PX) : textTop - EDGE_PX) * zoom}px`
  bar.style.left = `${((maxWidth - part.box.width) / 2 + part.box.left) * zoom}px`
  bar.style.setProperty('--line-start', `${part.box.left * zoom}px`)
  bar.style.setProperty('--line-width', `${part.box.width * zoom}px`)
}
