// A block of the document with what its neighbours decide: the space above it, and the numbers of its lists. The editor gets this as
// decorations, the page layout and the printer as elements.

import { fontStack } from '../../../common'
import { DOMSerializer, type Node } from 'prosemirror-model'
import { Decoration } from 'prosemirror-view'
import type { InkRecord, PassthroughBlock, StoryKey } from '../../../main/docx'
import type { NewInk } from '../records/messages'
import { withColumnsOf } from '../look/column-fit'
import { cssText, points } from '../look/css'
import { drawnPicture } from '../look/drawn-picture'
import type { DocumentLook } from '../look/document-look'
import type { ParagraphAttrs } from '../look/paragraph-look'
import { ownLines, withOwnLines } from '../look/style-lines'
import { spaceBetween, type Neighbour } from '../look/space-between'
import type { PictureFields } from '../model/read-document'
import { formatOf } from '../records/runs'
import { paragraphAttrs } from '../model/schema'
import { endsWithBreak, raiseBlankLines } from './blank-lines'
import { listsIn, type ListNumbers } from './numbers/list-numbers'
import { noteNumbers } from './numbers/note-numbers'
import { roomForNumber } from './numbers/number-room'
import type { Sections } from './sections'
import { rowLines, sideLines } from './tables/row-lines'
import { continueCells, listItemsLeft, tablePart } from './tables/split-rows'
import { cellsIn, fullRow, offsetsAbove, staysWhole, type CellOffsets } from './tables/table-rows'

export class BlockDom {
  readonly #look: DocumentLook
  readonly #numbers: ListNumbers
  readonly #inks: readonly InkRecord[]
  readonly #sections: Sections | undefined

  /** Notes and headers have no sections. */
  constructor(look: DocumentLook, numbers: ListNumbers, inks: readonly InkRecord[] = [], sections?: Sections) {
    this.#look = look
    this.#inks = inks
    this.#sections = sections
    this.#numbers = numbers
  }

  markers(doc: Node, index: number): readonly string[] {
    return this.#numbers.of(doc)[index] ?? []
  }

  /** The space above a block. Paragraphs in one box have it inside, with no line between them. */
  placeCss(doc: Node, index: number, isPageStart = false): string {
    const boxOf = (at: number): string | undefined => (at >= 0 && at < doc.childCount ? this.#boxOf(doc.child(at)) : undefined)
    const box = boxOf(index)
    const space = isPageStart ? 0 : this.#spaceAbove(doc, index)
    const top =
      box && !isPageStart && boxOf(index - 1) === box ? `margin-top:0;border-top:0;padding-top:${space}pt` : `margin-top:${space}pt`
    const above = top + this.#numberCss(doc.child(index), this.markers(doc, index)[0]) + (followsInLine(doc, index) ? ';text-indent:0' : '')
    return box && boxOf(index + 1) === box ? `${above};border-bottom:0;padding-bottom:0` : above
  }

  /** Lines under or through some of its text, which stands at `at`. */
  textLines(block: Node, at: number): Decoration[] {
    return ownLines(block, this.#look).map(({ from, to, css }) => Decoration.inline(at + from, at + to, { style: css }))
  }

  /** The space below the last block, or another one, in points. */
  spaceBelow(doc: Node, index = doc.childCount - 1): number {
    return (this.#neighbour(doc.child(index))?.look.after ?? 0) / 20
  }

  /** What the space above the first block grows by when it stands below the last one of another story, in points. */
  spaceBehind(story: Node, doc: Node): number {
    const [above, below] = [story.lastChild, doc.firstChild].map(block => (block ? this.#neighbour(block) : undefined))
    const space = below ? spaceBetween(above, below, this.#look.addsSpaces) - spaceBetween(undefined, below) : (above?.look.after ?? 0)
    return space / 20
  }

  /** Drawn by hand; it stands where its paragraph begins, and moves along. */
  inks(doc: Node, index: number): HTMLElement[] {
    const { source, inks = [] } = doc.child(index).attrs as { source: string | null; inks?: readonly NewInk[] }
    const isRest = index > 0 && doc.child(index - 1).attrs.source === source
    // The paragraphs before were all deleted.
    const isGone = doc.attrs.settings?.inks !== undefined
    const old = isRest || isGone ? [] : this.#inks.filter(ink => String(ink.anchorIndex) === source)
    return [...old, ...inks].map(drawnInk)
  }

  /** In points. */
  #spaceAbove(doc: Node, index: number): number {
    if (followsInLine(doc, index)) return this.#spaceAbove(doc, index - 1)
    // What floats beside the text is no neighbour of it.
    let before = index - 1
    while (before >= 0 && floats(doc.child(before))) before--
    const block = this.#neighbour(doc.child(index))
    // What the page before ends with is no neighbour either.
    const section = this.#sections?.at(doc, index)
    const isFirst = index > 0 && section?.start === index
    const isOnNewPage = block?.look.pageBreakBefore || (isFirst && !section.goesOn)
    const above = before >= 0 && !isOnNewPage ? this.#neighbour(doc.child(before)) : undefined
    if (index === 0 && block?.look.isAutoBefore) return 0
    const own = block ? spaceBetween(above, block, this.#look.addsSpaces) : (above?.look.after ?? 0)
    const space = (own + this.#lineAfterBreak(doc, before)) / 20
    // All columns of a section begin below the space of the text above them.
    return isFirst && section.goesOn ? Math.max(0, space - this.spaceBelow(doc, index - 1)) : space
  }

  /** Of the paragraph whose end stands on the next page. */
  #lineAfterBreak(doc: Node, index: number): number {
    const node = this.#look.endsBehindBreaks ? doc.maybeChild(index) : undefined
    if (!node) return 0
    const { kind } = (node.attrs.block as PassthroughBlock | undefined)?.fieldDisplay ?? {}
    if (kind !== 'pageBreak' && node.lastChild?.attrs.kind !== 'page') return 0
    const attrs = node.isTextblock ? paragraphAttrs(node) : { styleId: null, list: null, format: {} }
    return this.#look.paragraph(attrs).emptyLine
  }

  /** A list's number looks like the text after it, bold where all of that is. One that is wider than its room pushes it to the next stop. */
  #numberCss(node: Node, marker: string | undefined): string {
    if (!node.attrs.list) return ''
    const format = formatOf(node.firstChild?.marks ?? [])
    const { fontAscii } = this.#look.themed(format)
    const texts = node.children.filter(({ isText }) => isText)
    const isBold = texts.length > 0 && texts.every(({ marks }) => formatOf(marks).bold === true)
    const { number } = this.#look.paragraph(paragraphAttrs(node))
    const room = marker && number ? roomForNumber(marker, number, format.sizeHalfPoints, this.#look.defaultTabTwips) : undefined
    const css = cssText({
      '--text-size': format.sizeHalfPoints && `${format.sizeHalfPoints / 2}pt`,
      '--text-font': fontStack([fontAscii]),
      '--text-weight': isBold && 'bold',
      '--marker-width': room !== undefined && points(room),
    })
    return `;${css}`
  }

  /** The first paragraph of a row says it for all of it. Such a row stays whole where a page has room for it. */
  #keepsNext(row: Node): boolean {
    const first = row.firstChild?.firstChild
    return !staysWhole(row) && first?.type.name === 'paragraph' && this.#look.paragraph(paragraphAttrs(first)).keepNext
  }

  #boxOf(node: Node): string | undefined {
    return node.type.name === 'paragraph' ? this.#look.paragraph(paragraphAttrs(node)).box : undefined
  }

  #neighbour(node: Node): Neighbour | undefined {
    const attrs = node.type.name === 'paragraph' ? paragraphAttrs(node) : drawingAttrs(node)
    return attrs && { look: this.#look.paragraph(attrs), styleId: attrs.styleId, numId: attrs.list?.numId }
  }

  /**
   * The element of a block. Of a table it has only the rows from `from` up to `to`, below those that it repeats on every page, and of a
   * text only what stands there. `cells` tell where the first of the rows goes on when it began on an earlier page; of each there may be
   * only the next `letters`.
   */
  element(doc: Node, index: number, from = 0, to = Infinity, cells?: CellOffsets, letters?: number): HTMLElement {
    const block = doc.child(index)
    const isPart = block.type.name === 'table' && (from > 0 || to < block.childCount || cells !== undefined)
    const part = isPart ? tablePart(block, from, to, cells, letters) : { table: block, repeated: 0 }
    const text = block.isTextblock && (from > 0 || to < block.content.size) ? block.cut(from, Math.min(to, block.content.size)) : block
    const shown = isPart ? withColumnsOf(block, part.table, this.#look) : text
    const lined = ownLines(shown, this.#look).length > 0 ? withOwnLines(shown, this.#look) : shown
    const element = DOMSerializer.fromSchema(block.type.schema).serializeNode(lined) as HTMLElement
    element.style.cssText += `;${this.placeCss(doc, index)}`
    if (from === 0 && !cells && element.matches('p, div')) element.prepend(...this.inks(doc, index))
    if (element instanceof HTMLTableElement) {
      const lines = rowLines(part.table)
      element.style.cssText += sideLines(part.table, part.table.children)
      for (const [at, row] of [...element.rows].entries()) {
        const { css, cells: others } = lines[at]!
        row.style.cssText += css
        for (const [cell, own] of others) row.cells[cell]!.style.cssText += own
        if (at < part.repeated) row.dataset.repeated = ''
        else if (this.#keepsNext(block.child(from + at - part.repeated))) row.dataset.kept = ''
        else if (!staysWhole(block.child(from + at - part.repeated))) row.style.breakInside = 'auto'
      }
    }
    setMarkers(element, block, this.markers(doc, index), { from, repeated: part.repeated, cells })
    setNoteNumbers(element, doc)
    if (cells && element instanceof HTMLTableElement) continueCells(element.rows[part.repeated]!, fullRow(block, from), cells)
    // In a cell they break nothing.
    if (element.matches('p')) for (const end of element.querySelectorAll('.page-break, .column-break')) liftBreak(end)
    for (const paragraph of element.matches('p') ? [element] : element.querySelectorAll('table p')) {
      if (isWithoutLine(paragraph) || endsWithBreak(paragraph)) paragraph.append(document.createElement('br'))
      raiseBlankLines(paragraph)
    }
    return element
  }
}

/** A paragraph in a frame, or a letter as high as several lines. */
function floats(node: Node): boolean {
  if (!node.isTextblock) return false
  const { frameXAlign, dropCap } = paragraphAttrs(node).format
  return dropCap !== undefined || frameXAlign === 'left' || frameXAlign === 'right'
}

/** The paragraph holds nothing, or only what floats. */
function isWithoutLine(paragraph: Element): boolean {
  return [...paragraph.childNodes].every(node => node instanceof Element && node.matches('[data-floats]'))
}

/** The block goes on in the line of the paragraph above. */
function followsInLine(doc: Node, index: number): boolean {
  return index > 0 && doc.child(index).isTextblock && doc.child(index - 1).attrs.runsIn === true
}

/** Only those that differ from what the file was read with. Marks within a note or a header keep that: only those of the text are counted. */
function setNoteNumbers(element: HTMLElement, doc: Node): void {
  if (doc.type.name === 'story') return
  for (const mark of element.querySelectorAll<HTMLElement>('.piece[data-note]')) {
    const number = noteNumbers(doc).get(mark.dataset.note as StoryKey)
    if (number !== undefined && number !== mark.textContent) mark.dataset.shown = number
  }
}

/** Out of the formats around it: from inside them it would end the page only after the whole paragraph. */
function liftBreak(end: Element): void {
  while (!end.parentElement!.matches('p')) {
    const format = end.parentElement!
    const rest = format.cloneNode(false) as Element
    while (end.nextSibling) rest.append(end.nextSibling)
    format.after(end, ...(rest.hasChildNodes() ? [rest] : []))
  }
}

/**
 * The attributes of the paragraph that holds nothing but a drawing; nothing for blocks that are drawn as paragraphs, with the space of
 * these.
 */
function drawingAttrs({ type, attrs }: Node): ParagraphAttrs | undefined {
  const fields = (type.name === 'picture' ? attrs.fields : (attrs.block ?? {})) as Partial<PictureFields & PassthroughBlock>
  const { chartDisplay, diagramDisplay, imageDataUrl, oleProgId, strayFormat, format } = fields
  const isDrawing = type.name === 'picture' || chartDisplay || diagramDisplay || imageDataUrl || oleProgId
  if (!isDrawing) return undefined
  return { styleId: fields.strayStyleId ?? fields.styleId ?? null, list: null, format: { ...strayFormat, ...format } }
}

function drawnInk({ dataUrl, widthPx, heightPx, offsetXPx, offsetYPx }: Omit<InkRecord, 'anchorIndex' | 'payload'>): HTMLElement {
  const picture = drawnPicture({ url: dataUrl ?? '', widthPx, heightPx })
  picture.classList.add('ink')
  picture.style.marginLeft = `${offsetXPx}px`
  picture.style.marginTop = `${offsetYPx}px`
  return picture
}

/** The rows that are shown of a table: those that it repeats, and those from `from` on; `cells` tell where the first of these goes on. */
interface ShownRows {
  from: number
  repeated: number
  cells: CellOffsets | undefined
}

function setMarkers(element: HTMLElement, block: Node, markers: readonly string[], { from, repeated, cells }: ShownRows): void {
  if (markers.length === 0) return
  const itemsIn = (nodes: readonly Node[]): number => nodes.reduce((count, node) => count + listsIn(node).length, 0)
  const rows = block.children
  /** In the order of the elements. */
  const inFirst = (): string[] => {
    const left = listItemsLeft(fullRow(block, from), cells ?? offsetsAbove(block, from))
    const own = cellsIn(block, from).flatMap(({ cell, row, index }) => {
      const above = itemsIn(rows.slice(0, row)) + itemsIn(rows[row]!.children.slice(0, index))
      return markers.slice(above, above + itemsIn([cell]))
    })
    return own.filter((_, item) => left[item])
  }
  const shown =
    block.isTextblock || (from === 0 && !cells)
      ? markers
      : [...markers.slice(0, itemsIn(rows.slice(0, repeated))), ...inFirst(), ...markers.slice(itemsIn(rows.slice(0, from + 1)))]
  const items = element.matches('p') ? [element] : [...element.querySelectorAll<HTMLElement>('p[data-list]')]
  items.forEach((item, at) => (item.dataset.marker = shown[at]))
}
