// The paper behind the text: one white sheet for each page near the screen, with header, footer and notes.

import { DOMSerializer, type Node } from 'prosemirror-model'
import { formatNumber } from '../../../main/office-graphics/lists'
import type { DocSection, HfImage } from '../../../main/docx'
import type { ShownDocument } from '../engine/messages'
import { cssText, colour } from '../look/css'
import { drawnPicture } from '../look/drawn-picture'
import type { DocumentLook } from '../look/paragraph-look'
import { textWidth, type PageBox } from './geometry'
import { anchorBoxes, setPageCorner } from './page-anchors'
import type { Notes } from './notes'
import type { SectionPart, Sections } from './sections'
import type { PageNumbers, Stories } from './stories'
import { layOutTabs } from './tabs'
import { isInCells, type PagePlace } from './page-places'

export interface PageFrame {
  part: SectionPart
  /** Of its section, from 0. */
  pageOfSection: number
  number: number
}

const NUMBER_FORMATS = new Set(['upperRoman', 'lowerRoman', 'upperLetter', 'lowerLetter', 'decimal'])

export class PageFrames {
  readonly #shown: ShownDocument
  readonly #sections: Sections
  readonly #look: DocumentLook
  readonly #notes: Notes
  readonly #stories: Stories
  readonly #probe: HTMLElement
  readonly #heights = new Map<string, number>()

  constructor(shown: ShownDocument, sections: Sections, look: DocumentLook, stories: Stories, notes: Notes, probe: HTMLElement) {
    this.#shown = shown
    this.#sections = sections
    this.#look = look
    this.#notes = notes
    this.#stories = stories
    this.#probe = probe
  }

  /** Where the text begins and ends: a high header or footer pushes it. */
  textEdges(frame: PageFrame): { top: number; bottom: number } {
    const { box, index } = frame.part
    const heightOf = (kind: 'headers' | 'footers'): number => {
      const id = this.#sections.header(kind, frame.part, frame.pageOfSection, frame.number)
      if (id === undefined) return 0
      const key = `${kind}/${index}/${box.width - box.left - box.right}/${Math.min(1, frame.pageOfSection)}/${frame.number % 2}`
      const known = this.#heights.get(key)
      if (known !== undefined) return known
      const element = this.#headerElement(id, box, { page: '1', pages: '1' })
      this.#probe.style.cssText = `width:${textWidth(box)}px`
      this.#probe.replaceChildren(element)
      this.finish(this.#probe, 1)
      const height = isEmpty(element) ? 0 : element.getBoundingClientRect().height
      this.#heights.set(key, height)
      return height
    }
    const edge = (margin: number, distance: number, height: number): number =>
      height === 0 ? margin : Math.max(margin, Math.min(box.height / 3, distance + height))
    return {
      top: edge(box.top, box.header, heightOf('headers')),
      bottom: box.height - edge(box.bottom, box.footer, heightOf('footers')),
    }
  }

  element(doc: Node, frame: PageFrame, from: PagePlace, to: Pick<PagePlace, 'at' | 'cells'>, pages: number): HTMLElement {
    const { box, section } = frame.part
    const page = document.createElement('div')
    page.className = 'page'
    page.style.cssText = `width:${box.width}px;height:${box.height}px`
    if (hasBorder(section, frame.pageOfSection)) page.append(borderElement(section, box))
    if (this.#shown.watermarkText) page.append(watermarkElement(this.#shown.watermarkText))
    const numbers = { page: pageNumber(section, frame.number), pages: String(pages) }
    const edges = this.textEdges(frame)
    const place = (element: HTMLElement | undefined, css: string): void => {
      if (!element) return
      element.style.cssText += `left:${box.left}px;width:${textWidth(box)}px;${css}`
      setPageCorner(element, { left: box.left, top: edges.top })
      page.append(element)
    }
    const header = this.#sections.header('headers', frame.part, frame.pageOfSection, frame.number)
    const footer = this.#sections.header('footers', frame.part, frame.pageOfSection, frame.number)
    if (header !== undefined) place(this.#headerElement(header, box, numbers), `top:${box.header}px`)
    if (footer !== undefined) place(this.#headerElement(footer, box, numbers), `bottom:${box.footer}px`)
    const notes = this.#notes.element(this.#notes.between(doc, from, to))
    place(notes, `bottom:${box.height - edges.bottom}px`)
    if (isInCells(doc, from)) place(tableEdge(doc, from.at), `top:${edges.top}px`)
    if (to.cells && !notes) place(tableEdge(doc, to.at), `top:${edges.bottom}px`)
    return page
  }

  /** Tabs and boxes can only be laid out once the element is in the page. */
  finish(page: HTMLElement, scale: number): void {
    const { top } = page.getBoundingClientRect()
    for (const element of page.querySelectorAll<HTMLElement>('.header')) {
      layOutTabs(element, this.#look.defaultTabTwips, scale)
      const textTop = parseFloat(element.style.getPropertyValue('--page-top'))
      anchorBoxes(element, box => (box.getBoundingClientRect().top - top) / scale - textTop)
    }
  }

  #headerElement(id: string, box: PageBox, numbers: PageNumbers): HTMLElement {
    const element = document.createElement('div')
    element.className = 'header'
    for (const image of this.#shown.hfParts.get(id)?.images ?? []) if (image.floating) element.append(drawnOnPage(image, box))
    element.append(...this.#stories.elements(`header:${id}`, numbers))
    element.style.paddingBottom = `${this.#stories.spaceBelow(`header:${id}`)}pt`
    return element
  }
}

function drawnOnPage(image: HfImage, box: PageBox): HTMLElement {
  const picture = drawnPicture({ url: image.dataUrl, widthPx: image.widthPx, heightPx: image.heightPx, crop: image.crop })
  if (image.washout) picture.style.opacity = '0.3'
  const isCentred = image.posXPx === undefined && image.posH === 'center'
  picture.style.cssText += cssText({
    position: 'absolute',
    'z-index': image.behind && -1,
    left: isCentred ? '50%' : image.posXPx !== undefined && `${image.posXPx - (image.posHRel === 'page' ? box.left : 0)}px`,
    right: image.posH === 'right' && 0,
    translate: isCentred && '-50%',
    top: image.posYPx !== undefined && `${image.posYPx - (image.posVRel === 'page' ? box.header : 0)}px`,
  })
  return picture
}

/** Empty lines alone do not push the text. */
function isEmpty(element: HTMLElement): boolean {
  return !element.textContent!.trim() && !element.querySelector('img, svg, table, .text-box, .placeholder')
}

function hasBorder({ settings }: DocSection, pageOfSection: number): boolean {
  const { display } = settings.pageBorderProps ?? {}
  return settings.pageBorder === true && (display === undefined || (display === 'firstPage') === (pageOfSection === 0))
}

function pageNumber({ pageNumberFormat = 'decimal' }: DocSection, number: number): string {
  return formatNumber(number, NUMBER_FORMATS.has(pageNumberFormat) ? pageNumberFormat : 'decimal')
}

function borderElement({ settings }: DocSection, { top, right, bottom, left }: PageBox): HTMLElement {
  const { spacePt = 24, widthPt = 0.5, color, offsetFrom } = settings.pageBorderProps ?? {}
  const space = (spacePt * 96) / 72
  const inset = offsetFrom === 'text' ? [top, right, bottom, left].map(margin => `${margin - space}px`).join(' ') : `${space}px`
  const element = document.createElement('div')
  element.className = 'page-border'
  element.style.cssText = `inset:${inset};border:${Math.max(0.5, widthPt)}pt solid ${colour(color) ?? '#000000'}`
  return element
}

/** The line that closes a table on a page where one of its rows goes on. */
function tableEdge(doc: Node, at: number): HTMLElement {
  const table = doc.resolve(at).node(1)
  const { dom } = DOMSerializer.renderSpec(document, table.type.spec.toDOM!(table)) as { dom: HTMLTableElement }
  const cell = dom.createTBody().insertRow().insertCell()
  cell.colSpan = dom.querySelectorAll('col').length || 1
  cell.style.cssText = 'padding:0;border:0;border-top:var(--bottom)'
  const edge = document.createElement('div')
  edge.className = 'table-edge'
  edge.append(dom)
  return edge
}

function watermarkElement(text: string): HTMLElement {
  const element = document.createElement('div')
  element.className = 'watermark'
  element.textContent = text
  return element
}
