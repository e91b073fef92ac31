// The paper behind the text: one white sheet for each page near the screen, with header, footer and notes.

import { DOMSerializer, type Node } from 'prosemirror-model'
import type { DocSection, HfImage, StoryKey } from '../../../main/docx'
import { formatNumber } from '../../../main/office-graphics/lists'
import type { DocumentSettings, ShownDocument } from '../records/messages'
import { cssText } from '../look/css'
import { drawnPicture } from '../look/drawn-picture'
import { PAGE_FORMATS } from '../look/drawn-text'
import { drawnWatermark } from '../look/drawn-watermark'
import type { DocumentLook } from '../look/document-look'
import { type CellFields, lineCss, topLineCss } from '../look/table-css'
import { PAGE_GAP, textWidth, type PageBox } from './geometry'
import { measured } from './measured'
import { columnOf, nextFrame, type PageCounts, type PageFrame } from './next-frame'
import type { Notes, PageNotes } from './notes'
import { anchorBoxes, setPageCorner } from './page-anchors'
import { beginsPage, isInCells, type PagePlace } from './page-places'
import { fillRunningHeads, headsIn, runningHead } from './running-heads'
import type { Sections } from './sections'
import type { Stories } from './stories'
import { cellsIn, type RowCell } from './tables/table-rows'
import { layOutTabs } from '../look/tabs'

export interface PageFoot extends PageNotes {
  /** Set where not all has room. */
  heightPx?: number
  /** From the start of the page's text. Without it they stand at the foot of the page. */
  topPx?: number
  /** Below them stand those of further sections on the page. */
  belowPx?: number
}

interface PageNumbers {
  number: number
  page: string
  pages: string
}

const PAGE_SIDES = ['top', 'right', 'bottom', 'left'] as const
const NUMBER_FORMATS = new Set(['upperRoman', 'lowerRoman', 'upperLetter', 'lowerLetter', 'decimal'])

export class PageFrames {
  readonly #shown: ShownDocument
  readonly #sections: Sections
  readonly #look: DocumentLook
  readonly #notes: Notes
  readonly #stories: Stories
  readonly #probe: HTMLElement
  /** By width. */
  readonly #heights = new WeakMap<Node, Map<number, number>>()

  constructor(shown: ShownDocument, sections: Sections, look: DocumentLook, stories: Stories, notes: Notes, probe: HTMLElement) {
    this.#shown = shown
    this.#sections = sections
    this.#look = look
    this.#notes = notes
    this.#stories = stories
    this.#probe = probe
  }

  /** The frame of the page or column that begins with `starts[index]`. */
  next(before: PageFrame | undefined, doc: Node, starts: readonly PagePlace[], index: number): PageFrame {
    const frame = this.#next(before, doc, starts, index)
    const { vAlign } = frame.part.section.settings
    const { leftPx = 0 } = starts[index]!.laidOut ?? {}
    return { ...frame, movedPx: vAlign === 'bottom' ? leftPx : vAlign === 'center' ? leftPx / 2 : 0 }
  }

  #next(before: PageFrame | undefined, doc: Node, starts: readonly PagePlace[], index: number): PageFrame {
    const start = starts[index]!
    const part = this.#sections.ofPage(doc, start)
    if (!before || !this.#sections.hasColumns(doc)) return nextFrame(before, part)
    const { top, bottom } = this.textEdges(before)
    const { usedPx, rowPx } = starts[index - 1]?.laidOut ?? {}
    const next = nextFrame(before, part, {
      beginsPage: beginsPage(doc, start, part.index !== before.part.index),
      textPx: bottom - top,
      usedPx,
      notesPx: notesOfRow(starts, index - 1 - before.column, index),
    })
    return next.column > 0 && rowPx !== undefined ? { ...next, heightPx: rowPx } : next
  }

  textHeight(frame: PageFrame): number {
    const { top, bottom } = this.textEdges(frame)
    return frame.heightPx ?? bottom - top - frame.topPx - frame.notesPx
  }

  /** What stands above and below the text of the page. */
  headers({ first: { part, pageOfSection, number } }: PageFrame): [header: StoryKey | undefined, footer: StoryKey | undefined] {
    const keyOf = (kind: 'headers' | 'footers'): StoryKey | undefined => this.#sections.header(kind, part, pageOfSection, number)
    return [keyOf('headers'), keyOf('footers')]
  }

  /** Where the text begins and ends: a high header or footer pushes it. */
  textEdges(frame: PageFrame): { top: number; bottom: number } {
    const { box } = frame.first.part
    const heightOf = (key: StoryKey | undefined): number => {
      const story = key && this.#stories.node(key)
      if (!key || !story) return 0
      const width = textWidth(box)
      const heights = this.#heights.get(story) ?? new Map<number, number>()
      this.#heights.set(story, heights)
      const known = heights.get(width)
      if (known !== undefined) return known
      const element = this.#headerElement(key, box, { number: 1, page: '1', pages: '1' })
      const height = measured(this.#probe, width, element, () => {
        this.finish(this.#probe, 1)
        return element.getBoundingClientRect().height
      })
      heights.set(width, height)
      return height
    }
    const [header, footer] = this.headers(frame).map(heightOf) as [number, number]
    const edge = (margin: number, distance: number, height: number): number =>
      height === 0 ? margin : Math.max(margin, Math.min(box.height / 3, distance + height))
    return {
      top: edge(box.top, box.header, header),
      bottom: box.height - edge(box.bottom, box.footer, footer),
    }
  }

  element(
    doc: Node,
    frame: PageFrame,
    from: PagePlace,
    to: Pick<PagePlace, 'at' | 'cells'>,
    counts: PageCounts,
    foot: PageFoot,
  ): HTMLElement {
    const { box, section } = frame.part
    const column = columnOf(frame)
    const page = document.createElement('div')
    page.className = 'page'
    page.style.cssText = `width:${box.width}px;height:${box.height}px;--to-blank:${-box.height - PAGE_GAP}px`
    page.toggleAttribute('data-after-blank', frame.isAfterBlank)
    const edges = this.textEdges(frame)
    const place = (element: HTMLElement | undefined, css: string, left = 0, width = textWidth(box)): void => {
      if (!element) return
      element.style.cssText += `left:${box.left + left}px;width:${width}px;${css}`
      setPageCorner(element, box)
      page.append(element)
    }
    const notes = this.#notes.element(foot)
    // What is left of them stands on the next page.
    const height = foot.heightPx === undefined ? '' : `;height:${foot.heightPx}px;overflow:hidden`
    const notesCss =
      (foot.topPx === undefined
        ? `bottom:${box.height - edges.bottom + (foot.belowPx ?? 0)}px`
        : `top:${edges.top + frame.topPx + foot.topPx}px`) + height
    place(notes, notesCss, column.leftPx, column.widthPx)
    // Another column on the same paper.
    page.toggleAttribute('data-column', !frame.isNewPage)
    if (frame.column > 0 && section.settings.colSep) {
      const { leftPx, widthPx } = columnOf({ ...frame, column: frame.column - 1 })
      const line = Object.assign(document.createElement('div'), { className: 'column-line' })
      place(line, `top:${edges.top + frame.topPx}px;height:${this.textHeight(frame)}px`, (leftPx + widthPx + column.leftPx) / 2, 0)
    }
    if (!frame.isNewPage) return page
    if (hasBorder(section, frame.pageOfSection)) page.append(borderElement(section, box))
    const [header, footer] = this.headers(frame)
    const { watermark = this.#sections.watermarkOf(header), pageColor = this.#shown.pageColor } = doc.attrs.settings as DocumentSettings
    if (watermark) page.append(drawnWatermark(watermark))
    if (pageColor) page.style.backgroundColor = `#${pageColor}`
    const numbers = { number: frame.number, page: pageNumber(section, frame.number), pages: String(counts.all) }
    const headerOf = (key: StoryKey, isFooter: boolean): HTMLElement => {
      const element = this.#headerElement(key, box, numbers, isFooter)
      fillRunningHeads(element, instruction => this.#runningHead(instruction, doc, counts, from.at, to.at))
      return element
    }
    if (header !== undefined) place(headerOf(header, false), `top:${box.header}px`)
    if (footer !== undefined) place(headerOf(footer, true), `bottom:${box.footer}px`)
    if (isInCells(doc, from)) place(tableEdge(doc, from.at), `top:${edges.top}px`)
    if (to.cells && !notes) place(tableEdge(doc, to.at), `top:${edges.bottom}px`)
    return page
  }

  /** What the headers of a page say of its text. */
  runningHeads(doc: Node, frame: PageFrame, counts: PageCounts, from: number, to: number): (string | undefined)[] {
    const instructions = this.headers(frame).flatMap(key => (key ? headsIn(this.#stories.node(key)) : []))
    return instructions.map(instruction => this.#runningHead(instruction, doc, counts, from, to))
  }

  #runningHead(instruction: string, doc: Node, { ofSection }: PageCounts, from: number, to: number): string | undefined {
    if (/^SECTIONPAGES\b/i.test(instruction)) return String(ofSection)
    return runningHead(doc, this.#shown.styles, instruction, { from, to })
  }

  /** Tabs and boxes can only be laid out once the element is in the page. */
  finish(page: HTMLElement, scale: number): void {
    const { top } = page.getBoundingClientRect()
    for (const element of page.querySelectorAll<HTMLElement>('.header')) {
      layOutTabs(element, this.#look.defaultTabTwips, scale)
      const margin = parseFloat(element.style.getPropertyValue('--page-top'))
      anchorBoxes(element, box => (box.getBoundingClientRect().top - top) / scale - margin)
    }
  }

  #headerElement(key: StoryKey, box: PageBox, numbers: PageNumbers, isFooter = false): HTMLElement {
    const element = document.createElement('div')
    element.className = 'header'
    const { images = [] } = this.#shown.hfParts.get(key.slice('header:'.length)) ?? {}
    for (const image of images) if (image.floating) element.append(drawnOnPage(image, box, isFooter))
    element.append(this.#stories.element(key))
    element.style.paddingBottom = `${this.#stories.spaceBelow(key)}pt`
    element.style.setProperty('--page-number', JSON.stringify(numbers.page))
    element.style.setProperty('--page-count', JSON.stringify(numbers.pages))
    for (const [name, format] of Object.entries(PAGE_FORMATS))
      element.style.setProperty(`--page-${name}`, JSON.stringify(formatNumber(numbers.number, format)))
    return element
  }
}

/** The height of the notes; of columns beside each other, the highest. */
export function notesOfRow(starts: readonly PagePlace[], from: number, to: number): number {
  return Math.max(0, ...starts.slice(from, to).map(({ laidOut }) => laidOut?.notes.heightPx ?? 0))
}

function drawnOnPage(image: HfImage, box: PageBox, isFooter: boolean): HTMLElement {
  const picture = drawnPicture({ url: image.dataUrl, widthPx: image.widthPx, heightPx: image.heightPx, crop: image.crop })
  if (image.washout) picture.style.opacity = '0.3'
  const isCentred = image.posXPx === undefined && image.posH === 'center'
  picture.style.cssText += cssText({
    position: 'absolute',
    'z-index': image.behind && -1,
    left: isCentred ? '50%' : image.posH !== 'right' && `${(image.posXPx ?? 0) - (image.posHRel === 'page' ? box.left : 0)}px`,
    right: image.posH === 'right' && 0,
    translate: isCentred && '-50%',
    top: topOnPage(image, box, isFooter),
  })
  return picture
}

/** From where the header begins. A footer's own place is known by its end. */
function topOnPage({ posV, posYPx = 0, posVRel, heightPx = 0 }: HfImage, box: PageBox, isFooter: boolean): string {
  if (posVRel === 'paragraph' || (!posVRel && !posV)) return `${posYPx}px`
  const [top, bottom] = posVRel === 'page' ? [0, 0] : [box.top, box.bottom]
  const room = box.height - top - bottom - heightPx
  const onPage = top + (posV === 'bottom' ? room : posV === 'center' ? room / 2 : posYPx)
  return isFooter ? `calc(100% - ${box.height - box.footer - onPage}px)` : `${onPage - box.header}px`
}

function hasBorder({ settings }: DocSection, pageOfSection: number): boolean {
  const { display } = settings.pageBorderProps ?? {}
  return settings.pageBorder === true && (display === undefined || (display === 'firstPage') === (pageOfSection === 0))
}

export function pageNumber({ pageNumberFormat = 'decimal' }: DocSection, number: number): string {
  return formatNumber(number, NUMBER_FORMATS.has(pageNumberFormat) ? pageNumberFormat : 'decimal')
}

/** Lines of sides that have no other beside them reach from one end of the text, or of the paper, to the other. */
function borderElement({ settings }: DocSection, margins: PageBox): HTMLElement {
  const { spacePt = 24, widthPt = 0.5, color, offsetFrom, style = 'single', sides } = settings.pageBorderProps ?? {}
  const lines = sides ?? Object.fromEntries(PAGE_SIDES.map(side => [side, { spacePt, widthPt, color, style }]))
  const element = document.createElement('div')
  element.className = 'page-border'
  element.style.cssText = PAGE_SIDES.map(side => {
    const line = lines[side]
    const space = line ? (line.spacePt * 96) / 72 : 0
    const css = line ? lineCss({ style: line.style, color: line.color, szEighths: line.widthPt * 8 }) : '0'
    return `${side}:${offsetFrom === 'text' ? margins[side] - space : space}px;border-${side}:${css}`
  }).join(';')
  return element
}

/** The line that closes a table on a page where one of its rows goes on. */
function tableEdge(doc: Node, at: number): HTMLElement {
  const place = doc.resolve(at)
  const [table, row] = [place.node(1), place.index(1)]
  const { dom } = DOMSerializer.renderSpec(document, table.type.spec.toDOM!(table)) as { dom: HTMLTableElement }
  const element = dom.createTBody().insertRow()
  const cells = cellsIn(table, row)
  const lineAbove = ({ cell }: RowCell): string => (cell.attrs.isGap ? '0' : topLineCss(cell.attrs.model as CellFields))
  // Merged cells from above are open where the row itself has no line.
  const isClosed = cells.every(cell => cell.row < row || lineAbove(cell) !== '0')
  for (const cell of cells) {
    const edge = element.insertCell()
    edge.colSpan = cell.cell.attrs.colspan
    edge.style.cssText = `padding:0;border:0;border-top:${isClosed || cell.row === row ? lineAbove(cell) : '0'}`
  }
  const edge = document.createElement('div')
  edge.className = 'table-edge'
  edge.append(dom)
  return edge
}
