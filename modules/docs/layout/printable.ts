// The document as a page of its own for the printer: every page a box of its size, cut where the editor cuts it.

import type { Node } from 'prosemirror-model'
import type { EditorView } from 'prosemirror-view'
import { escapeXmlText } from '../../../main/office-graphics/xml'
import { sharpenPictures, type LongTask } from '../../editor'
import documentCss from '../document.css?inline'
import type { DocumentLook } from '../look/document-look'
import { shippedFontsCss } from '../look/shipped-fonts'
import { bodyOf } from '../model/stories'
import type { BlockDom } from './block-dom'
import type { PageBox } from './geometry'
import { columnOf, pageCounts } from './next-frame'
import { hasNumbers, linesOnPage, numberBefore, numbersBeside } from './numbers/line-numbers'
import { furtherColumns, hideNext } from './own-text'
import { anchorBoxes, setPageCorner } from './page-anchors'
import { type PagePlace, type PageStart, placeOfStart } from './page-places'
import type { PagedView } from './paged-view'
import { heightAboveNotes, MOST_HANGING_PX, prepareStart } from './sheet'
import { columnCss } from './sheet-columns'
import { alignTop } from './tables/split-rows'
import { layOutTabs } from '../look/tabs'

const PRINT_CSS = `
html, body { margin: 0 }
.printed { position: relative; overflow: hidden; break-after: page; break-inside: avoid }
.printed:last-child { break-after: auto }
.page { position: absolute; inset: 0; overflow: hidden }
.printed > .sheet { position: absolute }
.later, .paper :is(.mark-ins, .mark-del)::after { visibility: hidden }
.rest .later { height: 0; margin: 0; overflow: hidden }
.rest tr.later { visibility: collapse }
`
/** Under this one, as in the editor's own page, only the text in a line decides how high it is, and not the font of its paragraph. */
const DOCTYPE = '<!DOCTYPE html PUBLIC "-//W3C//DTD XHTML 1.0 Transitional//EN" "http://www.w3.org/TR/xhtml1/DTD/xhtml1-transitional.dtd">'
/** Time for the user's keys between two pieces of work. */
const PAGES_AT_ONCE = 10

export interface PrintSource {
  view: EditorView
  paged: PagedView
  blocks: BlockDom
  look: DocumentLook
  /** In the page, but out of sight. */
  hidden: HTMLElement
}

export async function printablePages(source: PrintSource, title: string, task?: LongTask): Promise<string> {
  // The printer has a look of its own: the user may write on meanwhile, and what he writes is measured.
  const room = document.createElement('div')
  room.className = 'paper'
  source.hidden.append(room)
  try {
    return await drawnPages(source, room, title, task)
  } finally {
    room.remove()
  }
}

async function drawnPages({ view, paged, blocks, look }: PrintSource, room: HTMLElement, title: string, task?: LongTask): Promise<string> {
  task?.tell(0, 0)
  const { starts, frames, feet, lines } = await paged.whole()
  const doc = bodyOf(view.state.doc)
  const sizes = new Map<string, string>()
  const pages: string[] = []
  let last: HTMLElement | undefined
  for (const [index, frame] of frames.entries()) {
    task?.signal.throwIfAborted()
    task?.tell(index, frames.length)
    const start = starts[index] ?? { block: doc.childCount, offset: 0, isForced: true }
    const { box } = frame.part
    const next = starts[index + 1] ?? { block: doc.childCount, offset: 0, isForced: true }
    const end: Pick<PagePlace, 'at' | 'cells'> = next.block < doc.childCount ? placeOfStart(doc, next) : { at: doc.content.size }
    // Columns stand on the page of the first.
    const isColumn = !frame.isNewPage && index > 0
    const page = isColumn ? last! : document.createElement('div')
    last = page
    const sheet = `printed paper ${sizeName(box, sizes)}`
    page.className = sheet
    if (frame.isAfterBlank) pages.push(`<div class="${sheet}" style="width:${box.width}px;height:${box.height}px"></div>`)
    page.style.cssText = `width:${box.width}px;height:${box.height}px`
    const edges = paged.frames.textEdges(frame)
    const text = document.createElement('div')
    text.className = 'sheet'
    const { leftPx, widthPx: width } = columnOf(frame)
    const foot = feet[index]!
    const notesPx = foot.heightPx ?? paged.notes.heightOf(foot, width)
    const elements = elementsOf(doc, start, next, blocks)
    // What the spacing of its last line adds has no room on the page, but would else move it to another.
    const hangingPx = elements.at(-1)?.matches('p') ? MOST_HANGING_PX + 1 : 0
    const height = heightAboveNotes(paged.frames.textHeight(frame), notesPx) + hangingPx
    const left = box.left + leftPx
    const top = edges.top + frame.topPx + frame.movedPx
    text.style.cssText = `left:${left}px;top:${top}px;${columnCss(width, height)}`
    text.append(...elements)
    page.append(paged.frames.element(doc, frame, placeOfStart(doc, start), end, pageCounts(frames, frame), foot), text)
    room.replaceChildren(page)
    paged.frames.finish(page, 1)
    layOutTabs(text, look.defaultTabTwips)
    setPageCorner(text, box)
    const textTop = top - box.top
    anchorBoxes(text, element => element.getBoundingClientRect().top - text.getBoundingClientRect().top + textTop)
    hideNext(text, doc, start, next)
    if (hasNumbers(frame.part.section)) {
      const down = top - text.getBoundingClientRect().top
      const onPage = linesOnPage(text).map(line => ({ ...line, top: line.top + down, bottom: line.bottom + down }))
      page.append(...numbersBeside(frame, onPage, numberBefore(frames, lines, index), look))
    }
    for (const link of page.querySelectorAll<HTMLElement>('a[data-href]')) link.setAttribute('href', link.dataset.href!)
    await sharpenPictures(page)
    if (isColumn) pages.pop()
    pages.push(page.outerHTML)
    text.classList.add('rest')
    for (const further of frames[index + 1]?.isNewPage === false || isColumn ? [] : furtherColumns(text)) {
      text.style.left = `${left - further}px`
      pages.push(page.outerHTML)
    }
    if (index % PAGES_AT_ONCE === PAGES_AT_ONCE - 1) await new Promise(resolve => setTimeout(resolve))
  }
  task?.tell(frames.length, frames.length)
  const rules = [...sizes].map(([name, size]) => `@page ${name} { size: ${size}; margin: 0 } .${name} { page: ${name} }`).join('\n')
  return `${DOCTYPE}<html><head><meta charset="utf-8"><title>${escapeXmlText(title)}</title><style>${await shippedFontsCss()}${documentCss}${PRINT_CSS}${rules}</style></head><body>${pages.join('')}</body></html>`
}

/** The last block may go on; it is there as a whole. */
function elementsOf(doc: Node, start: PageStart, next: PageStart, blocks: BlockDom): HTMLElement[] {
  const last = next.offset > 0 || next.cells ? next.block : next.block - 1
  const elements: HTMLElement[] = []
  for (let index = start.block; index <= Math.min(last, doc.childCount - 1); index++) {
    const isTable = doc.child(index).type.name === 'table'
    const to = isTable && index === next.block ? next.offset + (next.cells ? 1 : 0) : undefined
    const [from, cells] = isTable && index === start.block ? [start.offset, start.cells] : [0]
    const element = blocks.element(doc, index, from, to, cells)
    if (index === start.block) prepareStart(element, start)
    if (index === next.block && next.cells) alignTop([...(element as HTMLTableElement).rows].at(-1)!)
    elements.push(element)
  }
  return elements
}

function sizeName(box: PageBox, sizes: Map<string, string>): string {
  const size = `${box.width}px ${box.height}px`
  const name = [...sizes].find(([, known]) => known === size)?.[0] ?? `size-${sizes.size}`
  sizes.set(name, size)
  return name
}
