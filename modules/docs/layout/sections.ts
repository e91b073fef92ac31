// Which section a block belongs to, and with which others its text shares columns. A section ends with the block that ends it in the
// file, or with the paragraph before a new section break.

import type { Node } from 'prosemirror-model'
import type { DocSection, HeaderReference, HfType, StoryKey } from '../../../main/docx'
import type { HeaderChoices, ShownDocument } from '../records/messages'
import { endsOfSections, sectionsLeft, withEdit, withReferences, type SectionEdits } from '../records/sections'
import { columnsOf, pageBoxOf, textWidth, widestOf, type Column, type PageBox } from './geometry'
import { type PagePlace, startOfPlace } from './page-places'

export interface SectionPart {
  section: DocSection
  box: PageBox
  columns: readonly Column[]
  /** Among the sections of the document. */
  place: number
  /** Index after its last block. */
  sectionEnd: number
  /** Sections whose text goes on in the same columns have the rest in common. This is the place of the first. */
  index: number
  /** Index of the first block. */
  start: number
  /** Index after the last block that may follow on the same pages. */
  end: number
  /** Begins below the section before it, on the same page. */
  goesOn: boolean
}

type Kind = 'headers' | 'footers'

export class Sections {
  readonly #shown: ShownDocument
  #doc: Node | undefined
  #parts: readonly SectionPart[] = []

  constructor(shown: ShownDocument) {
    this.#shown = shown
  }

  /** The page of most of the document; others are centred on it. */
  get mainBox(): PageBox {
    return this.#parts.at(-1)!.box
  }

  get maxWidth(): number {
    return Math.max(...this.#parts.map(({ box }) => box.width))
  }

  /** Text stands in several columns, or in as many as the page has room for. */
  hasColumns(doc: Node): boolean {
    return this.#of(doc).some(({ columns, goesOn }) => columns.length > 1 || goesOn)
  }

  /** The next section goes on below this one. */
  isFollowed(doc: Node, part: SectionPart): boolean {
    return this.#of(doc).find(({ start }) => start === part.end)?.goesOn === true
  }

  /** The section of the page that begins at this place. */
  ofPage(doc: Node, start: PagePlace): SectionPart {
    return this.at(doc, this.#of(doc).length === 1 ? 0 : startOfPlace(doc, start).block)
  }

  at(doc: Node, block: number): SectionPart {
    const parts = this.#of(doc)
    return parts.find(part => block < part.sectionEnd) ?? parts.at(-1)!
  }

  atPlace(doc: Node, place: number): SectionPart {
    return this.#of(doc)[place]!
  }

  /** How far the text of a block stands off the main page's on both sides, as a style for it; empty for most. */
  shiftOf(doc: Node, block: number): string {
    const { box, columns } = this.at(doc, block)
    const main = this.mainBox
    const edge = (page: PageBox, side: 'left' | 'right'): number => (this.maxWidth - page.width) / 2 + page[side]
    const [left, end] = (['left', 'right'] as const).map(side => edge(box, side) - edge(main, side)) as [number, number]
    // All columns lie in the first one; they are moved to their places, and narrower ones end before the widest (see page-decorations.ts).
    const right = end + textWidth(box) - widestOf(columns)
    if (this.isUneven(doc, block)) return `;--shift-left:${left}px;--shift-right:calc(${right}px + var(--narrower))`
    return left === 0 && right === 0 ? '' : `;--shift-left:${left}px;--shift-right:${right}px`
  }

  /** Whether the section's columns are of several widths. */
  isUneven(doc: Node, block: number): boolean {
    const { columns } = this.at(doc, block)
    return columns.some(({ widthPx }) => widthPx !== columns[0]!.widthPx)
  }

  /** The story that the page shows; nothing when it has none. */
  header(kind: Kind, part: SectionPart, pageOfSection: number, pageNumber: number): StoryKey | undefined {
    return this.#headerOf(kind, part.place, this.headerType(part, pageOfSection, pageNumber))
  }

  /** All that pages of the section show, by the kind of page. Some may come from sections before it. */
  headersOf(doc: Node, kind: Kind, place: number): Partial<Record<HfType, StoryKey>> {
    this.#of(doc)
    const types = (['default', 'first', 'even'] as const).map(type => [type, this.#headerOf(kind, place, type)] as const)
    return Object.fromEntries(types.filter(([, story]) => story !== undefined))
  }

  /** The watermark belongs to the header; a new one takes that of the document over. */
  watermarkOf(header: StoryKey | undefined): string | null {
    if (header === undefined) return null
    const { hfParts, watermarkText } = this.#shown
    return (hfParts.get(header.slice('header:'.length)) ?? { watermark: watermarkText }).watermark
  }

  headerType({ section }: SectionPart, pageOfSection: number, pageNumber: number): HfType {
    const { evenPages = this.#shown.evenAndOddHeaders } = (this.#doc?.attrs.headers ?? {}) as Partial<HeaderChoices>
    return pageOfSection === 0 && section.titlePg ? 'first' : evenPages && pageNumber % 2 === 0 ? 'even' : 'default'
  }

  /** A section that names none shows that of the one before it. */
  #headerOf(kind: Kind, place: number, type: HfType): StoryKey | undefined {
    const id = this.#parts.slice(0, place + 1).findLast(({ section }) => section[kind][type] !== undefined)?.section[kind][type]
    return id === undefined ? undefined : `header:${id}`
  }

  #of(doc: Node): readonly SectionPart[] {
    if (this.#doc !== doc) {
      this.#doc = doc
      this.#parts = partsOf(sectionsOf(doc, this.#shown.sections))
    }
    return this.#parts
  }
}

interface SectionPlace {
  section: DocSection
  /** Index after its last block. */
  end: number
}

function sectionsOf(doc: Node, stored: readonly DocSection[]): SectionPlace[] {
  const edits = doc.attrs.sections as SectionEdits
  const references: readonly HeaderReference[] = (doc.attrs.headers as HeaderChoices | null)?.references ?? []
  const storedNames = stored.map(({ lastBlockIndex }) => lastBlockIndex)
  const ends = [...endsOfSections(doc, storedNames), { name: storedNames.at(-1)!, end: doc.childCount }]
  const names = new Set(ends.map(({ name }) => name))
  const left = new Map(sectionsLeft(stored, references, name => names.has(name)).map(section => [section.lastBlockIndex, section]))
  return ends.map(({ name, end }) => {
    const section = left.get(name) ?? withReferences({ ...stored.at(-1)!, lastBlockIndex: name, headers: {}, footers: {} }, references)
    return { section: withEdit(section, edits[name]), end }
  })
}

function partsOf(sections: readonly SectionPlace[]): SectionPart[] {
  const boxes = sections.map(({ section }) => pageBoxOf(section))
  const columns = sections.map(({ section }, place) => columnsOf(section, boxes[place]!))
  const goesOn = (place: number): boolean => {
    const [before, box] = [boxes[place - 1], boxes[place]!]
    return sections[place]!.section.startType === 'continuous' && before?.width === box.width && before.height === box.height
  }
  const isJoined = (place: number): boolean => {
    const [before, here] = [columns[place - 1], columns[place]!]
    const isSame = before?.length === here.length && before.every(({ widthPx }, column) => widthPx === here[column]!.widthPx)
    return goesOn(place) && isSame && boxes[place - 1]!.left === boxes[place]!.left
  }
  const parts: SectionPart[] = []
  for (const [place, { section, end: sectionEnd }] of sections.entries()) {
    const own = { section, box: boxes[place]!, columns: columns[place]!, place, sectionEnd }
    const before = parts.at(-1)
    if (before && isJoined(place)) parts.push({ ...before, ...own, end: sectionEnd })
    else parts.push({ ...own, index: place, start: before?.sectionEnd ?? 0, end: sectionEnd, goesOn: goesOn(place) })
  }
  // Those that are joined end together.
  for (const [place, part] of [...parts.entries()].toReversed())
    if (parts[place + 1]?.index === part.index) part.end = parts[place + 1]!.end
  return parts
}
