// Which section a block belongs to. A section ends with the block that ends it in the file; when that block is deleted, its text
// joins the section after it.

import type { Node } from 'prosemirror-model'
import type { DocSection, HfType, SectionSettings, StoryKey } from '../../../main/docx'
import type { DocumentSettings, HeaderChoices, ShownDocument } from '../engine/messages'
import { columnsOf, pageBoxOf, textWidth, type Columns, type PageBox } from './geometry'
import { type PagePlace, startOfPlace } from './page-places'

export interface SectionPart {
  section: DocSection
  box: PageBox
  /** Index after the last block that may follow on the same pages. */
  end: number
  /** Index of the first block. */
  start: number
  /** Of `sections`. */
  index: number
  columns: Columns
  /** Begins below the section before it, on the same page. */
  goesOn: boolean
}

/** The only one that the user can change. */
export function lastSection({ sections }: Pick<ShownDocument, 'sections'>, { attrs }: Node): DocSection {
  const last = sections.at(-1)!
  const { sectionStartType, pgNumType } = attrs.settings as DocumentSettings
  return {
    ...last,
    settings: attrs.page ?? last.settings,
    startType: sectionStartType ?? last.startType,
    ...(pgNumType && { pageNumberStart: pgNumType.start, pageNumberFormat: pgNumType.fmt }),
  }
}

export class Sections {
  readonly #shown: ShownDocument
  #boxes: readonly PageBox[]
  /** What the user set for the last section, when that was. */
  #page: SectionSettings | null = null
  #settings: DocumentSettings = {}
  #headers: HeaderChoices | null = null
  /** The last one with what the user set for it. */
  #sections: readonly DocSection[]
  #doc: Node | undefined
  #parts: SectionPart[] = []

  constructor(shown: ShownDocument) {
    this.#shown = shown
    this.#sections = shown.sections
    this.#boxes = shown.sections.map(pageBoxOf)
  }

  /** The page of most of the document; others are centred on it. */
  get mainBox(): PageBox {
    return this.#boxes.at(-1)!
  }

  get maxWidth(): number {
    return Math.max(...this.#boxes.map(box => box.width), ...this.#parts.map(({ box }) => box.width))
  }

  /** Text stands in several columns, or in as many as the page has room for. */
  hasColumns(doc: Node): boolean {
    if (this.#doc !== doc) this.#read(doc)
    return this.#parts.some(({ columns, goesOn }) => columns.count > 1 || goesOn)
  }

  /** The next section goes on below this one. */
  isFollowed(doc: Node, part: SectionPart): boolean {
    if (this.#doc !== doc) this.#read(doc)
    return this.#parts.find(({ start }) => start === part.end)?.goesOn === true
  }

  /** By which the file names the first section. */
  get firstBlockIndex(): number {
    return this.#shown.sections[0]!.lastBlockIndex
  }

  /** Of the page that begins at this place. */
  ofPage(doc: Node, start: PagePlace): SectionPart {
    return this.at(doc, this.#isSingle(doc) ? 0 : startOfPlace(doc, start).block)
  }

  /** How far the text of a block stands off the main page's on both sides, as a style for it; empty for most. */
  shiftOf(doc: Node, block: number): string {
    const { box, columns } = this.at(doc, block)
    if (this.#isSingle(doc) && columns.count === 1) return ''
    const main = this.mainBox
    const edge = (page: PageBox, side: 'left' | 'right'): number => (this.maxWidth - page.width) / 2 + page[side]
    const [left, end] = (['left', 'right'] as const).map(side => edge(box, side) - edge(main, side)) as [number, number]
    // All columns lie in the first one; they are moved to their places (see pages.ts).
    const right = end + textWidth(box) - columns.widthPx
    return left === 0 && right === 0 ? '' : `;--shift-left:${left}px;--shift-right:${right}px`
  }

  #isSingle(doc: Node): boolean {
    if (this.#doc !== doc) this.#read(doc)
    return this.#parts.length === 1
  }

  at(doc: Node, block: number): SectionPart {
    if (this.#doc !== doc) this.#read(doc)
    return this.#parts.find(part => block < part.end) ?? this.#parts.at(-1)!
  }

  /** The story that the page shows; nothing when it has none. */
  header(kind: 'headers' | 'footers', part: SectionPart, pageOfSection: number, pageNumber: number): StoryKey | undefined {
    return this.#headerOf(kind, part.index, this.headerType(part, pageOfSection, pageNumber))
  }

  /** That of most pages of the section, which may come from one before it. */
  usualHeader(doc: Node, kind: 'headers' | 'footers', index: number): StoryKey | undefined {
    if (this.#doc !== doc) this.#read(doc)
    return this.#headerOf(kind, index, 'default')
  }

  headerType({ index, section }: SectionPart, pageOfSection: number, pageNumber: number): HfType {
    const { sections, evenAndOddHeaders } = this.#shown
    const { firstPage, evenPages = evenAndOddHeaders } = this.#headers ?? {}
    const hasFirst = index === sections.length - 1 ? (firstPage ?? section.titlePg) : section.titlePg
    return pageOfSection === 0 && hasFirst ? 'first' : evenPages && pageNumber % 2 === 0 ? 'even' : 'default'
  }

  /** A section that names none shows that of the one before it. */
  #headerOf(kind: 'headers' | 'footers', section: number, type: HfType): StoryKey | undefined {
    for (let at = section; at >= 0; at--) {
      const { lastBlockIndex, [kind]: stored } = this.#shown.sections[at]!
      const chosen = this.#headers?.references.find(
        reference => reference.lastBlockIndex === lastBlockIndex && `${reference.kind}s` === kind && reference.type === type,
      )
      if (chosen) return chosen.story
      if (stored[type] !== undefined) return `header:${stored[type]}`
    }
    return undefined
  }

  #read(doc: Node): void {
    this.#doc = doc
    this.#headers = doc.attrs.headers
    if (this.#page !== doc.attrs.page || this.#settings !== doc.attrs.settings) {
      this.#page = doc.attrs.page
      this.#settings = doc.attrs.settings
      const last = lastSection(this.#shown, doc)
      this.#sections = this.#shown.sections.with(-1, last)
      this.#boxes = this.#boxes.with(-1, pageBoxOf(last))
    }
    const sections = this.#sections
    this.#parts = []
    let start = 0
    let first = 0
    const breaks = newSectionEnds(doc)
    const put = (section: DocSection, box: PageBox, end: number, index: number, goesOn: boolean): void => {
      this.#parts.push({ section, box, start, end, index, columns: columnsOf(section, box), goesOn })
      start = end
    }
    const add = (index: number, end: number): void => {
      const section = sections[index]!
      let goesOn = this.#goesOn(first)
      for (const { at, settings } of breaks.filter(one => one.at >= start && one.at < end)) {
        const old = { ...section, settings }
        put(old, pageBoxOf(old), at + 1, index, goesOn)
        goesOn = section.startType === 'continuous'
      }
      put(section, this.#boxes[index]!, end, index, goesOn)
      first = index + 1
    }
    if (sections.length > 1) {
      const last = new Map(sections.slice(0, -1).map(({ lastBlockIndex }, index) => [String(lastBlockIndex), index]))
      doc.forEach((node, _, block) => {
        const index = last.get(node.attrs.source)
        if (index === undefined) return
        // A paragraph that was split ends its section with its last piece.
        if (block + 1 < doc.childCount && doc.child(block + 1).attrs.source === node.attrs.source) return
        if (this.#joins(index)) return
        add(index, block + 1)
      })
    }
    add(sections.length - 1, doc.childCount)
  }

  /** The next section goes on where this one ends, and its text is as wide. */
  #joins(index: number): boolean {
    const [columns, next] = [index, index + 1].map(at => columnsOf(this.#sections[at]!, this.#boxes[at]!)) as [Columns, Columns]
    return this.#goesOn(index + 1) && columns.count === next.count && columns.gapPx === next.gapPx
  }

  #goesOn(index: number): boolean {
    const [before, box] = [this.#boxes[index - 1], this.#boxes[index]!]
    return this.#sections[index]!.startType === 'continuous' && before?.width === box.width && before.height === box.height
  }
}

/** Of the pieces of a paragraph that was split since, the last one ends the section. */
function newSectionEnds(doc: Node): { at: number; settings: SectionSettings }[] {
  const ends: { at: number; settings: SectionSettings }[] = []
  doc.forEach((node, _, at) => {
    const settings = node.attrs.sectionEnd as SectionSettings | null | undefined
    if (settings && doc.maybeChild(at + 1)?.attrs.sectionEnd !== settings) ends.push({ at, settings })
  })
  return ends
}
