// Blocks that the page has made and only shows: lines of a table of contents, charts, text boxes. Their records tell how they are saved.

import type { Node, ResolvedPos } from 'prosemirror-model'
import type { ChartDisplay, DocRun, ParagraphFormat, PassthroughBlock } from '../../../main/docx'
import { escapeXmlText } from '../../../main/office-graphics/xml'
import type { SavedBlock } from './messages'

export interface ContentsLine {
  kind: 'contents-line'
  styleId: string
  level: number
  /** The number of the clause; empty for headings without one. */
  number: string
  words: string
  page: string
  bookmark: string
  /** Where it begins and its tabs lead, if the style does not say so. */
  format: Pick<ParagraphFormat, 'indentLeft' | 'tabStops'>
  /** The field of the whole table: by it other programs bring it up to date. */
  instruction: string
}

export type MadeBlock = ContentsLine | { kind: 'chart' } | { kind: 'text-box' }

/** The fields of a block with a chart that the file does not have yet. */
export function newChart(chart: Omit<ChartDisplay, 'partPath'>): { block: Partial<PassthroughBlock>; made: MadeBlock } {
  return { block: { type: 'passthrough', label: 'Chart', chartDisplay: { partPath: '', ...chart } }, made: { kind: 'chart' } }
}

/** The border of new text boxes. */
export const BOX_BORDER = '7F7F7F'
/** What a box with one line of text takes, for programs that do not measure it at once. */
const LINE_BOX_PX = 32

/** The reader's names for what begins a table of contents, or ends it, in a paragraph of its own. */
const FIELD_START = /^Auto TOC/
const FIELD_END = /^Field end marker/

export function savedMade({ attrs }: Node, place: ResolvedPos): Exclude<SavedBlock, { kind: 'kept' }> {
  const made = attrs.made as MadeBlock
  const block = attrs.block as PassthroughBlock
  switch (made.kind) {
    case 'chart':
      return { kind: 'chart', chart: { ...block.chartDisplay!, xml: block.chartDisplay!.xml! } }
    case 'text-box': {
      const { widthPx = 0, heightPx = LINE_BOX_PX } = block.textboxes![0]!
      return { kind: 'text-box', widthPx, heightPx, edit: attrs.edit ?? {} }
    }
    case 'contents-line':
      return savedLine(made, place)
  }
}

/** The field begins in the first line and ends in the last. */
function savedLine(line: ContentsLine, place: ResolvedPos): Exclude<SavedBlock, { kind: 'kept' }> {
  const { styleId, format, number, words, page, bookmark, instruction } = line
  const next = place.parent.maybeChild(place.index() + 1)
  const isFirst = !isLineOf(instruction, place.nodeBefore) && !FIELD_START.test(labelOf(place.nodeBefore))
  const isLast = !isLineOf(instruction, next) && !FIELD_END.test(labelOf(next))
  const link = { href: `#${bookmark}`, isInside: true } as const
  const runs: DocRun[] = [
    ...(isFirst ? [{ text: '', rangeMarkXml: fieldStart(instruction) }] : []),
    { text: `${number && `${number}\t`}${words}\t`, link },
    { text: page, link, instrField: `PAGEREF ${bookmark} \\h` },
    ...(isLast ? [{ text: '', rangeMarkXml: mark('end') }] : []),
  ]
  return { kind: 'paragraph', edit: { styleId, format }, runs }
}

/** A list of figures may follow right behind a table of contents. */
function isLineOf(instruction: string, node: Node | null | undefined): boolean {
  const made = node?.attrs.made as MadeBlock | null | undefined
  return made?.kind === 'contents-line' && made.instruction === instruction
}

function labelOf(node: Node | null | undefined): string {
  return (node?.attrs.block as PassthroughBlock | null | undefined)?.label ?? ''
}

/** All of a field before its result, which may go on in other paragraphs. */
export function fieldStart(instruction: string): string {
  return `${mark('begin')}<w:r><w:instrText xml:space="preserve"> ${escapeXmlText(instruction)} </w:instrText></w:r>${mark('separate')}`
}

export const fieldEnd = (): string => mark('end')

function mark(kind: 'begin' | 'separate' | 'end'): string {
  return `<w:r><w:fldChar w:fldCharType="${kind}"/></w:r>`
}
