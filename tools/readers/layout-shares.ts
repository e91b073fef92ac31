// How much of what a document says was found again in its PDF.

import { PAGE_MARK } from '../../common'
import type { IrDocument, IrTextBlock } from '../../main/pdf/layout'
import { withoutSpace, type PrintedText } from './printed-text'

/** `borders`: paragraphs that begin and end where they should; `whole`: those of them without a line break that is not theirs. */
export const MEASURES = ['borders', 'whole', 'order', 'levels', 'cells', 'notes', 'running'] as const
export type Measure = (typeof MEASURES)[number]

/** Found, and all there is. */
export type Shares = Record<Measure, [found: number, all: number]>

/** What an editor shows as the label of a paragraph, such as "3.1" or "a)". */
const LABEL = /^[\p{L}\d]{0,4}(?:[.)][\p{L}\d]{0,3})*$|^[^\p{L}\d]$/u

export function sharesOf(truth: PrintedText, { irPages, furnitureHf }: IrDocument): Shares {
  const blocks = irPages.flatMap(page => page.blocks)
  const pieces = blocks.flatMap(block => (block.kind === 'text' ? piecesOf(block) : []))
  const matched = matchInOrder(truth.paragraphs, pieces)
  const found = matched.flatMap(match => match ?? [])
  const items = truth.paragraphs.flatMap(({ level }, index) =>
    level !== undefined && matched[index] ? [[level, matched[index]] as const] : [],
  )
  const cells = blocks.flatMap(block => (block.kind === 'table' ? block.rows.flat().map(cell => cell.blocks.map(textOf).join('')) : []))
  const notes = irPages.flatMap(page => page.footnotes?.map(note => note.blocks.map(textOf).join('')) ?? [])
  const headers = furnitureHf.map(entry => masked(entry.text))
  // Fewer pages cannot tell what runs over all of them.
  const running = irPages.length < 3 ? [] : [...new Set(truth.running.map(masked))]
  return {
    borders: [found.length, truth.paragraphs.length],
    whole: [found.filter(({ from, to }) => to === from + 1).length, found.length],
    order: [found.slice(1).filter(({ from }, index) => from > found[index]!.from).length, Math.max(0, found.length - 1)],
    levels: [items.filter(([level, { from }]) => pieces[from]!.level === level).length, items.length],
    cells: [countFound(truth.tables.flat(), cells), truth.tables.flat().length],
    notes: [countFound(truth.notes, notes), truth.notes.length],
    running: [countFound(running, headers), running.length],
  }
}

/** Lines of a paragraph up to a break. */
interface Piece {
  text: string
  level?: number
}

function piecesOf(block: IrTextBlock): Piece[] {
  const pieces: IrTextBlock[] = []
  for (const line of block.lines) {
    if (pieces.length === 0 || line.hardBreakBefore) pieces.push({ ...block, lines: [line] })
    else pieces.at(-1)!.lines.push(line)
  }
  const { list, tocEntry } = block
  // Numbers that were typed before a heading count as well.
  const label = list?.kind === 'ordered' ? withoutSpace(list.marker) : ''
  return pieces.map((piece, at) => ({
    text: (at === 0 ? label : '') + textOf(piece) + (tocEntry?.pageNumber ?? ''),
    level: list?.level,
  }))
}

function textOf({ lines }: IrTextBlock): string {
  return lines
    .map(line => {
      const text = withoutSpace(line.spans.map(span => span.text).join(''))
      return line.endsWithHyphen ? text.replace(/[-\u2010\u00AD]$/, '') : text
    })
    .join('')
}

function masked(text: string): string {
  return withoutSpace(text).replaceAll(new RegExp(`\\d+|${PAGE_MARK}`, 'g'), '#')
}

/** The pieces that a paragraph was found in. */
interface Match {
  from: number
  to: number
}

/** For each paragraph the nearest place after the one before it, else any other. */
function matchInOrder(paragraphs: PrintedText['paragraphs'], pieces: readonly Piece[]): (Match | undefined)[] {
  const taken = new Set<number>()
  let next = 0
  return paragraphs.map(({ text }) => {
    const order = [...pieces.keys()].slice(next).concat([...pieces.keys()].slice(0, next))
    for (const from of order) {
      const to = taken.has(from) ? undefined : endOf(text, pieces, from)
      if (to === undefined) continue
      for (let index = from; index < to; index++) taken.add(index)
      next = to
      return { from, to }
    }
    return undefined
  })
}

function endOf(text: string, pieces: readonly Piece[], from: number): number | undefined {
  let joined = ''
  for (let to = from; to < pieces.length && joined.length < text.length; to++) {
    joined += pieces[to]!.text
    if (isSame(text, joined)) return to + 1
  }
  return undefined
}

function isSame(text: string, found: string): boolean {
  return found.endsWith(text) && LABEL.test(found.slice(0, found.length - text.length))
}

function countFound(wanted: readonly string[], found: readonly string[]): number {
  const left = [...found]
  return wanted.filter(text => {
    const place = left.findIndex(other => isSame(text, other))
    if (place >= 0) left.splice(place, 1)
    return place >= 0
  }).length
}
