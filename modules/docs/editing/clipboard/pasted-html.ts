// HTML of other programs put into the few elements that the editor reads. Everything is built anew, so nothing of the other page comes
// along: no scripts, no handlers, no pictures that would be loaded from outside.

import { readCopiedChart } from '../../../../main/charts/edit'
import type { CellMargins, CharacterFormat, DocRun, ListReference, ParagraphFormat, TabStop } from '../../../../main/docx'
import { presetColorHex } from '../../../../main/office-graphics/colors'
import {
  columnWidths,
  countOf,
  isPasted,
  pastedAddress,
  pastedFormula,
  pastedLook,
  scaleForWords,
  trimSpans,
  writeOutCellLooks,
  type ListLetters,
} from '../../../clipboard'
import { TWIPS_PER_PX } from '../../look/lengths'
import { HIGHLIGHTS } from '../../look/text-css'
import { linePicture } from '../../model/new-picture'
import { newChart } from '../../records/made-blocks'
import type { PieceFields } from '../../records/runs'
import type { ListSort } from '../lists'
import type { PastedNumber } from '../notes'
import { CELL_TEXT } from '../tables'
import { ownFormatOf } from './copied-format'
import { namesOf, pastedReference, referredBookmarks } from './copied-references'
import { markClauses, type PastedItem } from './pasted-clauses'
import { pastedLines } from './pasted-lines'
import { takeNotes, type NoteInPage } from './pasted-notes'

/** Nothing to see, or the blank that word processors and mail programs put into an empty line. */
const FILLS_LINE = /^ *\u00a0? *$/

export interface PasteTarget {
  /** A list of that sort in the document, the same for all that is counted together, and that at the cursor if it is one. */
  listOf(sort: ListSort, item?: PastedItem): string
  newList(sort: ListSort, start?: number, letters?: ListLetters): string
  headingStyle(level: number): string | undefined
  /** The indent of a table that begins where the text does. */
  tableIndent: number
  /** What the page has between its margins, or a column. */
  textTwips: number
  /** Another document of ours often has the same styles, made of the same template. Its numbers are then those of this document. */
  styleNamed(name: string): OwnStyle | undefined
  /** The name here of a bookmark that comes with its clause. */
  newBookmark(name: string): string
}

export interface OwnStyle {
  styleId: string
  /** The one that its paragraphs are in. */
  list?: ListReference
}

/** One item of a list, which may hold several paragraphs: only the first has its number. */
interface Entry {
  isBegun: boolean
}

interface Place {
  format: CharacterFormat
  href?: string
  /** One without an id is that of its sort. */
  list?: { sort: ListSort; ilvl: number; numId?: string; item?: PastedItem; entry?: Entry }
  align?: ParagraphFormat['align']
  heading?: number
  own?: OwnStyle
  bookmarks?: readonly string[]
  /** Its indents and tab stops. */
  places?: ParagraphFormat
  /** What else it has of its own, in another document of ours. */
  ownFormat?: ParagraphFormat
  isPre?: boolean
  isInTable?: boolean
  isQuote?: boolean
}

/** Of a quotation, such as the words of a law. */
const QUOTE_INDENT = 720
/** Where the words of an item begin, on the first level and further in on each other. */
const ITEM_INDENT = 720
const LEVEL_INDENT = 360
const BLOCKS = /^(?:P|DIV|H[1-6]|LI|PRE|BLOCKQUOTE|DT|DD|SECTION|ARTICLE|HEADER|FOOTER|ADDRESS|FIGURE|FIGCAPTION|CENTER)$/
const PARAGRAPHS = 'p, li, dt, dd, h1, h2, h3, h4, h5, h6'
const PARAGRAPH = /^(?:P|H[1-6])$/
const TAB_STOP = /(?<!\S)(\d{1,5}),(left|center|right|decimal),(dot|hyphen|underscore|heavy|middleDot|)(?!\S)/g
const TWIPS: Record<string, number> = { pt: 20, px: TWIPS_PER_PX, in: 1440, cm: 567, mm: 56.7 }
const ALIGNS: Record<string, ParagraphFormat['align']> = {
  center: 'center',
  right: 'right',
  justify: 'justify',
  left: 'left',
  start: 'left',
  end: 'right',
}
/** Of letters and figures of 12 points, which are usual in letters. */
const TEXT = { letter: 125, margins: 230 }
const TEXT_HALF_POINTS = 24
/** Workbooks have more columns than a page has room for. Their numbers get smaller before they break, but not too small to be read. */
const LEAST_SCALE = 14 / TEXT_HALF_POINTS
/** A picture that is higher than a page is seen nowhere as a whole. */
const MAX_PICTURE_HEIGHT_PX = 900
/** What the file format takes. */
const MOST_HALF_POINTS = 3276
/** Word processors open no document with a wider table. */
const MOST_COLUMNS = 63

export function readableHtml(html: string, target: PasteTarget): string {
  const page = new DOMParser().parseFromString(html, 'text/html')
  writeOutCellLooks(page)
  const starts = trimSpans(page)
  const notes = takeNotes(page)
  const items = markClauses(page)
  const out = page.implementation.createHTMLDocument()
  new Reader(out, target, { starts, notes, items, bookmarks: referredBookmarks(page) }).read(page.body, out.body, { format: {} })
  return out.body.innerHTML
}

interface FoundInPage {
  starts: ReadonlyMap<HTMLTableCellElement, number>
  notes: ReadonlyMap<Element, NoteInPage>
  items: ReadonlyMap<Element, PastedItem>
  /** To which something refers. */
  bookmarks: ReadonlySet<string>
}

class Reader {
  readonly #out: Document
  readonly #target: PasteTarget
  /** The columns in which the cells of tables begin. */
  readonly #starts: ReadonlyMap<HTMLTableCellElement, number>
  readonly #notes: ReadonlyMap<Element, NoteInPage>
  readonly #items: ReadonlyMap<Element, PastedItem>
  readonly #bookmarks: ReadonlySet<string>
  #paragraph: HTMLElement | undefined
  /** The last numbered list. */
  #numbers: { numId?: string; next: number; letters: ListLetters | undefined } | undefined

  constructor(out: Document, target: PasteTarget, { starts, notes, items, bookmarks }: FoundInPage) {
    this.#notes = notes
    this.#bookmarks = bookmarks
    this.#items = items
    this.#out = out
    this.#target = target
    this.#starts = starts
  }

  read(from: Node, to: HTMLElement, place: Place): void {
    for (const node of from.childNodes) {
      if (node.nodeType === Node.TEXT_NODE) this.#text(node.nodeValue ?? '', to, place)
      else if (node.nodeType === Node.ELEMENT_NODE && isPasted(node as HTMLElement)) this.#element(node as HTMLElement, to, place)
    }
  }

  #element(element: HTMLElement, to: HTMLElement, outer: Place): void {
    const name = element.tagName
    // A style that the document has, too, brings its own look.
    const { style } = element.dataset
    const isStyled = style !== undefined && this.#target.styleNamed(style) !== undefined
    const format = isStyled ? { ...outer.format } : formatOf(element, outer.format)
    const place: Place = { ...outer, format, href: pastedAddress(element) ?? outer.href }
    const highlight = BLOCKS.test(name) ? undefined : highlightOf(element)
    if (highlight) place.format.highlight = highlight
    const note = this.#notes.get(element)
    if (note) return this.#note(element, note, to, place)
    const omml = pastedFormula(element)
    if (omml) return this.#piece({ text: '', math: { omml } }, to, place)
    if (name === 'BR') return this.#inline(this.#break(element, place), to, place)
    if (name === 'IMG') return this.#picture(element as HTMLImageElement, to, place)
    if (name === 'TABLE') return this.#table(element as HTMLTableElement, to, place)
    if (name === 'UL' || name === 'OL') {
      const ilvl = outer.list ? Math.min(8, outer.list.ilvl + 1) : 0
      const list =
        name === 'UL' ? { sort: 'bullet' as const, ilvl } : { sort: 'ordered' as const, ilvl, ...this.#numbersOf(element, outer) }
      return this.#block(() => this.read(element, to, { ...place, list }))
    }
    if (this.#bookmarks.has(element.dataset.reference ?? '')) {
      const bookmark = this.#target.newBookmark(element.dataset.reference!)
      return this.#piece(pastedReference(element, bookmark), to, place)
    }
    if (!BLOCKS.test(name)) {
      const tabs = tabsOf(element)
      return tabs ? this.#tabs(tabs, to, place) : this.read(element, to, place)
    }
    this.#textBlock(element, to, this.#placeIn(element, place))
  }

  /** What holds in a paragraph, an item of a list, or a block around some. */
  #placeIn(element: HTMLElement, outer: Place): Place {
    const { tagName: name, dataset } = element
    const item = this.#items.get(element)
    const level = /^H([1-6])$/.exec(name)
    const place: Place = {
      ...outer,
      ...(level && { heading: Number(level[1]) }),
      align: alignOf(element) ?? outer.align,
      isQuote: name === 'BLOCKQUOTE' || outer.isQuote,
      isPre: name === 'PRE' || /pre/.test(element.style.whiteSpace) || outer.isPre,
      own: dataset.style ? this.#target.styleNamed(dataset.style) : undefined,
      ownFormat: ownFormatOf(dataset.format ?? ''),
      bookmarks: namesOf(element).filter(bookmark => this.#bookmarks.has(bookmark)),
    }
    // Files of other programs often have no style for it.
    if (level && !place.own && !this.#headingStyle(place)) place.format = { bold: true, ...place.format }
    if (PARAGRAPH.test(name) && (!place.own || dataset.placed !== undefined))
      place.places = { ...this.#indentsOf(element), ...tabStopsOf(element) }
    if (dataset.clause !== undefined)
      place.list = { sort: 'legal', ilvl: /^[0-8]$/.test(dataset.clause) ? Number(dataset.clause) : 0, item }
    else if (item) place.list = { sort: item.sort, ilvl: item.ilvl, item }
    // One without a bullet or number stands like the further paragraphs of others.
    if (name === 'LI' && place.list && !item) place.list = { ...place.list, entry: { isBegun: element.style.listStyleType === 'none' } }
    return place
  }

  #textBlock(element: HTMLElement, to: HTMLElement, place: Place): void {
    const name = element.tagName
    const isNumbered = this.#items.has(element) || element.dataset.clause !== undefined
    if (place.own?.list || isNumbered) element.querySelector(':scope > [data-number]')?.remove()
    else if (name !== 'LI') place.own &&= { styleId: place.own.styleId }
    this.#block(() => {
      const before = to.childElementCount
      this.read(element, to, place)
      // Word processors fill an empty line with a blank that does not break. Cells may have nothing but their number.
      const isLine = isNumbered || element.childElementCount === 0 || element.textContent === '\u00a0'
      if (isLine && to.childElementCount === before && /^(?:P|LI|H\d)$/.test(name)) this.#open(to, place)
    })
  }

  /**
   * Every list begins with its own number: a further one counts anew, unless it goes on where the last one ended. Only one with which the
   * text begins may go on with the numbers at the cursor.
   */
  #numbersOf(element: HTMLElement, { list: outer }: Place): { numId?: string } {
    if (outer?.sort === 'ordered') return outer.numId === undefined ? {} : { numId: outer.numId }
    const { start, letters } = countOf(element)
    const last = this.#numbers
    const isBelowText = !outer && this.#out.body.hasChildNodes()
    const isNew = last ? start !== last.next || letters !== last.letters : isBelowText || start !== 1 || letters !== undefined
    const numId = isNew ? this.#target.newList('ordered', start, letters) : last?.numId
    this.#numbers = { numId, next: start + element.querySelectorAll(':scope > li').length, letters }
    return numId === undefined ? {} : { numId }
  }

  /** What stands before and after a block does not belong to its paragraph. */
  #block(read: () => void): void {
    this.#paragraph = undefined
    read()
    this.#paragraph = undefined
  }

  #text(text: string, to: HTMLElement, place: Place): void {
    const shown = place.isPre ? text : text.replace(/[ \t\r\n]+/g, ' ')
    if (!this.#paragraph && FILLS_LINE.test(shown) && !(place.isPre && /^ +$/.test(shown))) return
    const isFirst = !this.#paragraph || (!place.isPre && endsWithBreak(this.#paragraph))
    const clean = isFirst ? (place.isPre ? shown.replace(/^\s*\n/, '') : shown.replace(/^ +/, '')) : shown
    for (const part of clean.split(/([\t\n])/)) {
      if (part === '\n') this.#inline(this.#make('br'), to, place)
      else if (part === '\t') this.#tabs(1, to, place)
      else if (part) this.#inline(this.#out.createTextNode(part), to, place)
    }
  }

  #tabs(count: number, to: HTMLElement, place: Place): void {
    for (let index = 0; index < count; index++) this.#inline(Object.assign(this.#make('span'), { className: 'tab' }), to, place)
  }

  #inline(node: Node, to: HTMLElement, { format, href, ...place }: Place): void {
    let wrapped = node
    if (Object.keys(format).length > 0) {
      const span = this.#make('span', { format })
      span.className = 'text'
      span.append(wrapped)
      wrapped = span
    }
    if (href) {
      const link = this.#make('a', { link: { href } })
      link.append(wrapped)
      wrapped = link
    }
    this.#open(to, { format, ...place }).append(wrapped)
  }

  /** Of quotations, for example. What leaves too little room for words is the layout of a web page. */
  #indentsOf({ style }: HTMLElement): ParagraphFormat {
    const [indentLeft, indentRight, indentFirstLine] = [style.marginLeft, style.marginRight, style.textIndent].map(twipsOf)
    const inner = [indentLeft, indentRight].map(indent => Math.max(0, indent!)) as [number, number]
    if (inner[0] + inner[1] > this.#target.textTwips / 2 || inner[0] + indentFirstLine! < 0) return {}
    return {
      ...(inner[0] > 0 && { indentLeft: inner[0] }),
      ...(inner[1] > 0 && { indentRight: inner[1] }),
      ...(indentFirstLine !== 0 && { indentFirstLine }),
    }
  }

  #headingStyle({ heading }: Pick<Place, 'heading'>): string | undefined {
    return heading === undefined ? undefined : this.#target.headingStyle(heading)
  }

  #open(to: HTMLElement, place: Place): HTMLElement {
    if (this.#paragraph) return this.#paragraph
    const { align, heading, own, bookmarks = [], places, ownFormat, isInTable, isQuote } = place
    const isMore = place.list?.entry?.isBegun === true
    if (place.list?.entry) place.list.entry.isBegun = true
    const list = isMore ? undefined : place.list
    const headingStyle = this.#headingStyle({ heading })
    const attrs = {
      styleId: own?.styleId ?? headingStyle ?? null,
      list: own?.list ?? (list ? { numId: list.numId ?? this.#target.listOf(list.sort, list.item), ilvl: list.ilvl } : null),
      format: {
        ...(isInTable && !own && CELL_TEXT),
        ...(isQuote && !list && !own && { indentLeft: QUOTE_INDENT }),
        ...(align && align !== 'left' && { align }),
        ...(!list && !own?.list && places),
        ...ownFormat,
        ...(isMore && !own && !isInTable && { indentLeft: ITEM_INDENT + place.list!.ilvl * LEVEL_INDENT + (isQuote ? QUOTE_INDENT : 0) }),
        ...(heading && !own && !headingStyle && { keepNext: true }),
      },
      ...(bookmarks.length > 0 && { bookmarks: bookmarks.map(name => ({ name: this.#target.newBookmark(name) })) }),
    }
    this.#paragraph = this.#make('p', attrs)
    to.append(this.#paragraph)
    return this.#paragraph
  }

  /** Its text comes with the number, and a note is made of it in the document (see notes.ts). */
  #note(link: HTMLElement, { kind, body }: NoteInPage, to: HTMLElement, place: Place): void {
    const read = this.#make('div')
    new Reader(this.#out, this.#target, { starts: this.#starts, notes: new Map(), items: this.#items, bookmarks: new Set() }).read(
      body,
      read,
      { format: {} },
    )
    const number = (link.textContent ?? '').replaceAll(/[[\]\s]/g, '')
    const id = `pasted-${Array.from(this.#notes.keys()).indexOf(link) + 1}`
    const fields: PastedNumber = { text: number || '*', noteRef: { kind, id }, pastedNote: Array.from(read.querySelectorAll('p'), runsIn) }
    this.#piece(fields, to, { ...place, format: { ...place.format, vertAlign: 'superscript' } })
  }

  #piece(fields: PieceFields, to: HTMLElement, place: Place): void {
    const piece = this.#make('span', { fields })
    piece.className = 'piece'
    this.#inline(piece, to, place)
  }

  #picture(image: HTMLImageElement, to: HTMLElement, place: Place): void {
    const url = image.getAttribute('src') ?? ''
    // The engine can save these; pictures of other pages stay there.
    if (!/^data:image\/(?:png|jpeg|gif);base64,/.test(url)) return
    const { widthPx, heightPx } = this.#onPage(...sizePx(image))
    if (place.isInTable || image.closest(PARAGRAPHS)?.textContent?.trim()) {
      return this.#piece(linePicture(url, widthPx, heightPx), to, { ...place, format: {} })
    }
    this.#block(() => to.append(this.#make('figure', { url, widthPx, heightPx })))
  }

  #table(table: HTMLTableElement, to: HTMLElement, place: Place): void {
    const chart = place.isInTable ? undefined : readCopiedChart(table.dataset.chart ?? '')
    if (chart)
      return this.#block(() => to.append(this.#make('aside', newChart({ ...chart, ...this.#onPage(chart.widthPx, chart.heightPx) }))))
    const endOf = (cell: HTMLTableCellElement | undefined): number => (cell ? this.#starts.get(cell)! + cell.colSpan : 1)
    const columns = [...table.rows].reduce((most, { cells }) => Math.max(most, endOf([...cells].at(-1))), 1)
    if (columns > MOST_COLUMNS) return this.#tabbedLines(table, to, place)
    this.#block(() => {
      // Web pages and mails lay out their text with tables in tables; an inner one is as wide as its cell.
      const { table: borders, ofCell } = pastedLines(table, hexOf)
      const own = ownMeasuresOf(table, this.#target.textTwips)
      const room = { ...TEXT, width: this.#target.textTwips }
      const scale = own || place.isInTable ? 1 : Math.max(LEAST_SCALE, scaleForWords(table, columns, room))
      const format = scale < 1 ? { sizeHalfPoints: Math.floor(TEXT_HALF_POINTS * scale), ...place.format } : place.format
      const width = place.isInTable
        ? { model: { borders, widthPct: 100 } }
        : {
            columns: columnWidths(table, columns, { ...room, letter: TEXT.letter * scale, own: own?.widthTwips }).map(Math.floor),
            model: { borders, indentTwips: this.#target.tableIndent, isFixedLayout: true, ...(own && { cellMarTwips: own.margins }) },
          }
      const copy = this.#make('table', width)
      for (const row of table.rows) {
        const rowCopy = this.#make('tr')
        for (const cell of row.cells) {
          const { colSpan: colspan, rowSpan: rowspan } = cell
          const isGap = cell.dataset.gap !== undefined
          const lines = ofCell(cell)
          const look = { fill: fillOf(cell) ?? null, ...(lines && { model: { borders: lines } }) }
          const cellCopy = this.#make('td', { colspan, rowspan, isGap, ...look })
          this.#block(() =>
            this.read(cell, cellCopy, {
              format: formatOf(cell, format),
              align: alignOf(cell),
              isInTable: true,
            }),
          )
          if (!cellCopy.hasChildNodes()) cellCopy.append(this.#make('p', { format: CELL_TEXT }))
          rowCopy.append(cellCopy)
        }
        copy.append(rowCopy)
      }
      if (!copy.hasChildNodes()) return
      // Other programs make one table of two that touch.
      if (to.lastElementChild?.tagName === 'TABLE') to.append(this.#make('p'))
      to.append(copy)
    })
  }

  /** What is wider than a table can be, as spreadsheets are, keeps its cells in their order. */
  #tabbedLines({ rows }: HTMLTableElement, to: HTMLElement, place: Place): void {
    for (const { cells } of rows) {
      const texts = [...cells].map(cell => (cell.textContent ?? '').replaceAll(/\s+/g, ' ').trim())
      this.#block(() => {
        this.#open(to, place)
        this.#text(texts.join('\t'), to, { ...place, isPre: true })
      })
    }
  }

  /** As large as a page shows as a whole. */
  #onPage(width: number, height: number): { widthPx: number; heightPx: number } {
    const scale = Math.min(1, this.#target.textTwips / TWIPS_PER_PX / width, MAX_PICTURE_HEIGHT_PX / height)
    return { widthPx: Math.max(1, Math.round(width * scale)), heightPx: Math.max(1, Math.round(height * scale)) }
  }

  #break({ style }: HTMLElement, { isInTable }: Place): HTMLElement {
    const isPage = style.pageBreakBefore === 'always' && !isInTable
    return isPage ? Object.assign(this.#make('span'), { className: 'page-break' }) : this.#make('br')
  }

  #make(name: string, attrs?: object): HTMLElement {
    const element = this.#out.createElement(name)
    if (attrs) element.dataset.attrs = JSON.stringify(attrs)
    return element
  }
}

/** As a document of ours shows it. Other programs have other pages. */
function ownMeasuresOf({ style }: HTMLTableElement, textTwips: number): { widthTwips: number; margins: CellMargins } | undefined {
  const [, points, share] = /^(?:calc\(([\d.]+)pt|([\d.]+)%$)/.exec(style.width) ?? []
  const margins = (['top', 'left', 'bottom', 'right'] as const).flatMap(side => {
    const told = style.getPropertyValue(`--margin-${side}`).trim()
    return told === '' ? [] : [[side, Math.max(0, twipsOf(told))] as const]
  })
  if (margins.length === 0 || (points ?? share) === undefined) return undefined
  const widthTwips = points === undefined ? (Number(share) * textTwips) / 100 : Number(points) * TWIPS.pt!
  return { widthTwips, margins: Object.fromEntries(margins) }
}

/** How many tabs the element stands for. Word processors tell their number and fill it with spaces; we and browsers leave them as they are. */
function tabsOf(element: HTMLElement): number {
  const [, told] = /mso-tab-count:\s*(\d{1,2})\b/.exec(element.getAttribute('style') ?? '') ?? []
  if (told !== undefined) return Number(told)
  const text = element.textContent ?? ''
  return /pre/.test(element.style.whiteSpace) && /^\t+$/.test(text) ? text.length : 0
}

/** Of a paragraph that was read. */
function runsIn(paragraph: HTMLElement): DocRun[] {
  const read = (node: Node, around: Omit<DocRun, 'text'>): DocRun[] => {
    if (node.nodeType === Node.TEXT_NODE) return [{ ...around, text: node.nodeValue ?? '' }]
    const element = node as HTMLElement
    if (element.tagName === 'BR' || element.className === 'tab') return [{ ...around, text: element.tagName === 'BR' ? '\n' : '\t' }]
    if (element.className === 'piece') return []
    const { format, link } = JSON.parse(element.dataset.attrs ?? '{}') as { format?: CharacterFormat; link?: DocRun['link'] }
    return Array.from(element.childNodes).flatMap(child => read(child, { ...around, ...format, ...(link && { link }) }))
  }
  return Array.from(paragraph.childNodes).flatMap(child => read(child, {}))
}

/** Some programs tell it in the style, others in attributes. */
function sizePx({ style, width, height }: HTMLImageElement): [width: number, height: number] {
  const read = (length: string): number =>
    Number.parseFloat(length) * (length.endsWith('pt') ? 4 / 3 : length.endsWith('px') ? 1 : Number.NaN)
  return [width || read(style.width) || 320, height || read(style.height) || 240]
}

function endsWithBreak(paragraph: Node): boolean {
  let last = paragraph
  while (last.lastChild) last = last.lastChild
  return last.nodeName === 'BR'
}

/** Of our own documents: lines for signatures are drawn up to them. */
function tabStopsOf({ dataset }: HTMLElement): Pick<ParagraphFormat, 'tabStops'> {
  const tabStops = Array.from((dataset.tabs ?? '').matchAll(TAB_STOP), ([, pos, val, leader]) => ({
    pos: Number(pos),
    val: val as TabStop['val'],
    ...(leader && { leader: leader as TabStop['leader'] }),
  }))
  return tabStops.length > 0 ? { tabStops } : {}
}

/** 0 for all lengths that depend on others. */
function twipsOf(length: string): number {
  const [, number, unit] = /^(-?[\d.]+)(pt|px|in|cm|mm)$/.exec(length) ?? []
  return Math.round(Number(number ?? 0) * (TWIPS[unit ?? ''] ?? 0)) || 0
}

function alignOf(element: HTMLElement): ParagraphFormat['align'] {
  return ALIGNS[element.style.textAlign || (element.getAttribute('align') ?? '')]
}

/** The format of words in the element, where those around it have the format `outer`. */
function formatOf(element: HTMLElement, outer: CharacterFormat): CharacterFormat {
  const format: CharacterFormat = { ...outer, ...pastedLook(element) }
  const { verticalAlign, fontFamily, fontSize } = element.style
  const color = element.style.color || (element.tagName === 'FONT' && element.getAttribute('color')) || ''
  if (verticalAlign === 'super' || element.tagName === 'SUP') format.vertAlign = 'superscript'
  // How far its own editor has moved a word up, or down.
  const halfPointsUp = /^(-?[\d.]+)pt$/.test(verticalAlign) ? Math.round(Number.parseFloat(verticalAlign) * 2) : 0
  if (halfPointsUp !== 0) format.rawRPr = `<w:rPr><w:position w:val="${halfPointsUp}"/></w:rPr>`
  if (verticalAlign === 'sub' || element.tagName === 'SUB') format.vertAlign = 'subscript'
  const family = fontFamily.split(',')[0]?.replace(/["']/g, '').trim()
  if (family && !/^(?:inherit|initial|var\(|-apple|system-ui|sans-serif|serif|monospace)/i.test(family))
    format.font = format.fontAscii = family
  const size = /^([\d.]+)(pt|px)$/.exec(fontSize)
  const halfPoints = size ? Math.round(Number(size[1]) * (size[2] === 'px' ? 1.5 : 2)) : 0
  if (halfPoints > 0 && halfPoints <= MOST_HALF_POINTS) format.sizeHalfPoints = halfPoints
  const hex = hexOf(color)
  if (hex && hex !== '000000') format.color = hex
  return Object.fromEntries(Object.entries(format).filter(([, value]) => value !== false))
}

/** Only the colours of markers: others are the ground of a web page. */
function highlightOf(element: HTMLElement): string | undefined {
  if (element.tagName === 'MARK') return 'yellow'
  const hex = hexOf(element.style.backgroundColor)?.toLowerCase()
  return Object.keys(HIGHLIGHTS).find(name => !/black|white/.test(name) && HIGHLIGHTS[name] === `#${hex}`)
}

/** Also that of its row or of the whole table, which web pages and spreadsheets colour at once. */
function fillOf(cell: HTMLTableCellElement): string | undefined {
  for (let element: HTMLElement | null = cell; element; element = element.parentElement) {
    const fill = hexOf(element.style.backgroundColor || (element.getAttribute('bgcolor') ?? ''))
    if (fill) return fill
    if (element.tagName === 'TABLE') return undefined
  }
  return undefined
}

/** Word processors write their standard colours by name. */
function hexOf(color: string): string | undefined {
  const numbers = /^rgba?\((\d+),\s*(\d+),\s*(\d+)(?:,\s*([\d.]+))?\)$/.exec(color)
  const share = Number(numbers?.[4] ?? 1)
  // Stripes of web pages are often a trace of black: here they lie on white paper.
  if (numbers && share > 0)
    return [1, 2, 3]
      .map(index =>
        Math.round(255 - share * (255 - Number(numbers[index])))
          .toString(16)
          .padStart(2, '0'),
      )
      .join('')
      .toUpperCase()
  const short = /^#([\da-f])([\da-f])([\da-f])$/i.exec(color)
  if (short)
    return short
      .slice(1)
      .map(digit => digit.repeat(2))
      .join('')
      .toUpperCase()
  return /^#[\da-f]{6}$/i.test(color) ? color.slice(1).toUpperCase() : presetColorHex(color)
}
