// Whether pages end where they did in the program that saved a document: it left a mark where each page began. Every page is judged by
// itself, from where it really began, because one wrong line moves all later ends.

import type { Node } from 'prosemirror-model'
import type { DocBlock, ParsedDocx } from '../../main/docx'
import type { PageStarts } from '../../tools/readers/page-starts'
import type { DocsEditor } from '../../modules/docs/editing/editor'
import { columnOf, nextFrame, type PageFrame } from '../../modules/docs/layout/next-frame'
import type { NotesRest, PageStart } from '../../modules/docs/layout/page-places'
import { Sheet } from '../../modules/docs/layout/sheet'
import { bodyOf } from '../../modules/docs/model/stories'
import { cellsIn } from '../../modules/docs/layout/tables/table-rows'

export interface PageEnd {
  page: number
  isRight: boolean
  /** The first words of the page that followed, and of ours. */
  theirs: string
  ours: string
  /** How much higher the page would have to be, or lower. */
  missedPx?: number
  /** How many letters too many, or too few, stand on the page. */
  missedLetters: number
  /** Programs differ in the height of what stands between text and notes. */
  hasNotes: boolean
}

/** A block, and how many letters stand before the place: in the block, or in a row of a table. */
interface Mark {
  block: number
  letters: number
  row?: number
}

/** Letters by which a place is known again. */
const AROUND = 20
const STEPS_PX = [1, 2, 3, 5, 8, 13, 21, 34, 55, 90]
const TOKENS =
  /<w:lastRenderedPageBreak\s*\/>|<w:t(?:\s[^>]*)?>([^<]*)<\/w:t>|<w:(?:noBreakHyphen|sym)[\s/]|<w:vMerge w:val="restart"|<(?:w:txbxContent|mc:Fallback|w:moveFrom|w:tbl|w:tr|w:tc)[\s>]|<\/(?:w:txbxContent|mc:Fallback|w:moveFrom|w:tbl)>/g

/** `told`: what another program says of them, where the file's own marks do not count. */
export function pageEnds(file: ParsedDocx, editor: DocsEditor, sheetElement: HTMLElement, told?: PageStarts): PageEnd[] {
  const doc = bodyOf(editor.view.state.doc)
  const { paged, blocks, look } = editor
  const sheet = new Sheet(sheetElement, blocks, look.defaultTabTwips)
  const marks = told ? toldMarks(doc, told) : marksOf(doc, file.blocks)
  const ends: PageEnd[] = []
  let start: PageStart | undefined = { block: 0, offset: 0, isForced: true }
  let frame: PageFrame | undefined
  let carried: NotesRest | undefined
  marks.forEach((mark, index) => {
    if (!mark) {
      start = undefined
      return
    }
    const theirs = startOf(doc, mark)
    if (start) {
      let from = start
      const endWith = (more: number): PageStart => {
        const { top, bottom } = paged.frames.textEdges(frame!)
        const { widthPx } = columnOf(frame!)
        return sheet.endOfPage({
          doc,
          start: from,
          end: frame!.part.end,
          widthPx,
          heightPx: bottom - top + more,
          topPx: top - frame!.part.box.top,
          notesPx: (one, other) => paged.notes.height(doc, one, other, widthPx, carried),
          canNotesBegin: (one, other, further, mostPx) =>
            paged.notes.canBegin(
              paged.notes.between(doc, one, other, carried),
              paged.notes.between(doc, one, further, carried),
              widthPx,
              mostPx,
            ),
        }).next
      }
      /** Of the notes up to there, once the page was laid out. */
      const restOfNotes = (end: PageStart): NotesRest | undefined => {
        const { top, bottom } = paged.frames.textEdges(frame!)
        return paged.notes.fitBelow(paged.notes.between(doc, from, end, carried), columnOf(frame!).widthPx, bottom - top, sheet.usedPx())
          .rest
      }
      frame = nextFrame(frame, paged.sections.at(doc, from.block), { beginsPage: told !== undefined, textPx: Infinity })
      /** Other programs do not tell where a column ends. */
      const isColumn = (end: PageStart): boolean => told !== undefined && !nextFrame(frame, paged.sections.at(doc, end.block)).isNewPage
      // Pages that begin with an empty paragraph have no mark. Where we end one so, theirs may have ended, too: the next end tells.
      let ours = endWith(0)
      const isOnlyOurs = (end: PageStart): boolean => isAbove(doc, end, mark) && !isSame(doc, end, mark)
      while (isOnlyOurs(ours) && (ours.isForced || isColumn(ours) || beginsBlank(doc, ours))) {
        carried = restOfNotes(ours)
        from = ours
        frame = nextFrame(frame, paged.sections.at(doc, from.block))
        ours = endWith(0)
      }
      for (const other of from === start ? startsAlike(doc, start) : []) {
        if (isSame(doc, ours, mark)) break
        from = other
        const end = endWith(0)
        if (isSame(doc, end, mark)) ours = end
        else from = start
      }
      const isRight = isSame(doc, ours, mark)
      const rest = restOfNotes(ours)
      if (!ours.isForced || !isRight) {
        const step = isRight ? undefined : STEPS_PX.flatMap(px => [px, -px]).find(px => isSame(doc, endWith(px), mark))
        ends.push({
          page: index + 1,
          isRight,
          theirs: wordsAt(doc, theirs ?? { block: mark.block, offset: mark.row!, cells: [], isForced: false }),
          ours: wordsAt(doc, ours),
          missedLetters: lettersBefore(doc, ours) - lettersBefore(doc, placeOf(doc, mark)),
          hasNotes: paged.notes.between(doc, from, ours, carried).notes.length > 0,
          ...(step !== undefined && { missedPx: step }),
        })
      }
      start = isRight ? ours : theirs
      carried = isRight ? rest : undefined
    } else start = theirs
  })
  sheet.clear()
  return ends
}

function isAbove(doc: Node, ours: PageStart, mark: Mark): boolean {
  return ours.block < mark.block || (ours.block === mark.block && ours.offset < (mark.row ?? startOf(doc, mark)!.offset))
}

/** Nobody tells on which side of a page's start a picture or an empty paragraph stands: the page may have begun with those that are there. */
function startsAlike(doc: Node, { block, offset, cells, isForced }: PageStart): PageStart[] {
  if (offset > 0 || cells || isForced) return []
  const isWordless = (at: number): boolean => lettersOf(textOf(doc.child(at))) === 0
  let [first, last] = [block, block]
  while (first > 0 && isWordless(first - 1)) first--
  while (last < doc.childCount - 1 && isWordless(last)) last++
  return Array.from({ length: last - first + 1 }, (_, at) => ({ block: first + at, offset: 0, isForced: false })).filter(
    one => one.block !== block,
  )
}

function beginsBlank(doc: Node, { block, offset, cells }: PageStart): boolean {
  if (cells) return false
  let node = doc.child(block)
  if (node.isTextblock) return node.content.size === 0
  node = node.maybeChild(offset) ?? node
  while (!node.isTextblock && node.firstChild) node = node.firstChild
  return node.isTextblock && node.content.size === 0
}

function marksOf(doc: Node, blocks: readonly DocBlock[]): Mark[] {
  const places = new Map(doc.children.map((node, index) => [String(node.attrs.source), index]))
  return blocks.flatMap(({ docxIndex, originalXml }) => {
    const block = places.get(String(docxIndex))
    return block === undefined || !originalXml.includes('lastRenderedPageBreak') ? [] : marksIn(originalXml, block)
  })
}

/** Each is looked for by the letters around it: fields and numbers may be written otherwise. Nothing for one that is not found. */
function toldMarks(doc: Node, { letters, starts }: PageStarts): (Mark | undefined)[] {
  const parts = doc.children.flatMap((node, block): { block: number; row?: number; letters: string }[] =>
    node.type.name === 'table'
      ? node.children.map((row, index) => ({ block, row: index, letters: compact(textOf(row)) }))
      : [{ block, letters: compact(textOf(node)) }],
  )
  const ours = parts.map(part => part.letters).join('')
  const marks: (Mark | undefined)[] = []
  let moved = 0
  for (const start of starts) {
    const places = [
      [AROUND, AROUND],
      [0, 2 * AROUND],
      [2 * AROUND, 0],
    ].flatMap(([before, after]) => {
      const wanted = letters.slice(Math.max(0, start - before!), start + after!)
      const place = wanted.length < AROUND ? undefined : nearest(ours, wanted, start - before! + moved)
      return place === undefined ? [] : [place + Math.min(before!, start)]
    })
    const place = places[0]
    if (place === undefined) {
      marks.push(undefined)
      continue
    }
    moved = place - start
    let above = 0
    const part = parts.find(one => (above += one.letters.length) > place) ?? parts.at(-1)!
    const last = marks.at(-1)
    const mark = { ...part, letters: place - above + part.letters.length }
    // Each cell of a row that goes on has a mark, also where nothing of it is left for the next page: that stands before the next row.
    const isKnown =
      last?.block === mark.block && (last.row === mark.row || (last.row === mark.row! - 1 && last.letters > 0 && mark.letters === 0))
    if (mark.row === undefined || !isKnown) marks.push(mark)
  }
  return marks
}

function nearest(text: string, wanted: string, place: number): number | undefined {
  const later = text.indexOf(wanted, place)
  const earlier = text.lastIndexOf(wanted, place)
  if (later < 0 || earlier < 0) return later < 0 && earlier < 0 ? undefined : Math.max(later, earlier)
  return later - place < place - earlier ? later : earlier
}

function marksIn(xml: string, block: number): Mark[] {
  const marks: Mark[] = []
  let letters = 0
  let hidden = 0
  let depth = 0
  let row = -1
  let isMerged = false
  /** Rows with a mark in a merged cell, or in what goes on from an earlier row. */
  const split = new Set<number>()
  for (const [token, text] of xml.matchAll(TOKENS)) {
    if (text !== undefined) letters += hidden > 0 ? 0 : lettersOf(text.replace(/&#?\w+;/g, '&'))
    else if (/^<w:(?:no|sym)/.test(token)) letters += hidden > 0 ? 0 : 1
    else if (token.startsWith('<w:tbl')) depth++
    else if (token === '</w:tbl>') depth--
    else if (token.startsWith('<w:tr') && depth === 1) [row, letters] = [row + 1, 0]
    else if (token.startsWith('<w:tc')) isMerged = false
    else if (token.startsWith('<w:vMerge')) isMerged = true
    else if (token.startsWith('</')) hidden--
    else if (/txbx|Fallback|moveFrom/.test(token)) hidden++
    else if (token.startsWith('<w:last') && hidden === 0) {
      // A merged cell goes on beside the next row, with which the page begins.
      if (isMerged) split.add(row)
      const last = marks.at(-1)
      // Each cell of a row that goes on has a mark, and so has the next row.
      const isKnown = row < 0 ? last?.letters === letters : last?.row === row || (last?.row === row - 1 && split.has(last.row))
      if (isKnown || isMerged) continue
      if (letters > 0 || split.has(row - 1)) split.add(row)
      marks.push({ block, letters, ...(row >= 0 && { row }) })
    }
  }
  return marks
}

/** Soft hyphens are elements in the file. */
function lettersOf(text: string): number {
  return compact(text).length
}

function compact(text: string): string {
  return text.replace(/[\s\u00ad]/g, '')
}

/** Nothing for a place inside a row of a table. */
function startOf(doc: Node, { block, letters, row }: Mark): PageStart | undefined {
  if (row !== undefined) return letters > 0 ? undefined : { block, offset: row, isForced: false }
  if (letters === 0) return { block, offset: 0, isForced: false }
  const node = doc.child(block)
  let offset = 0
  for (let count = 0; offset < node.content.size && (count < letters || /\s/.test(textAt(node, offset))); offset++) {
    count += lettersOf(textAt(node, offset))
  }
  return { block, offset, isForced: false }
}

function textAt(node: Node, offset: number): string {
  return textOf(node, offset, offset + 1)
}

/** As the file has it: numbers of notes are not there, and equations are no text. */
function textOf(node: Node, from = 0, to = node.content.size): string {
  const textOfPiece = (piece: Node): string =>
    piece.attrs.fields?.noteRef || piece.attrs.fields?.math ? '' : (piece.type.spec.leafText?.(piece) ?? '')
  return node.textBetween(from, to, '', textOfPiece)
}

/** Blank lines around the end of a page do not count. */
function isSame(doc: Node, ours: PageStart, mark: Mark): boolean {
  if (mark.row !== undefined && ours.block === mark.block) {
    const cells = cellsIn(doc.child(ours.block), ours.offset)
    const isBegun = cells.some(({ row }, cell) => row === ours.offset && Math.max(...(ours.cells?.[cell] ?? [0])) > 0)
    if (isBegun || mark.letters > 0) return isBegun && mark.letters > 0 && ours.offset === mark.row
  }
  return lettersBefore(doc, ours) === lettersBefore(doc, placeOf(doc, mark))
}

function placeOf(doc: Node, mark: Mark): PageStart {
  return startOf(doc, mark) ?? { block: mark.block, offset: mark.row!, isForced: false }
}

function lettersBefore(doc: Node, { block, offset }: PageStart): number {
  const node = doc.maybeChild(block)
  const above = doc.children.slice(0, block).reduce((sum, one) => sum + lettersOf(textOf(one)), 0)
  if (!node || offset === 0) return above
  if (node.isTextblock) return above + lettersOf(textOf(node, 0, offset))
  return node.children.slice(0, offset).reduce((sum, row) => sum + lettersOf(textOf(row)), above)
}

function wordsAt(doc: Node, { block, offset, cells }: PageStart): string {
  const node = doc.maybeChild(block)
  const text = node?.isTextblock ? node.textBetween(offset, node.content.size) : (node?.maybeChild(offset)?.textContent ?? node?.type.name)
  return `${block}: ${cells ? 'inside ' : ''}${text?.slice(0, 50) ?? 'the end'}`
}
