// Text and tables of other programs. Emphasis, lists and links come along; typefaces, sizes and colours are those of the deck.

import {
  cellsOf,
  columnWidths,
  countOf,
  isPasted,
  pastedAddress,
  pastedLook,
  raisedLook,
  trimSpans,
  writeOutCellLooks,
  writeOutLists,
  type PastedLook,
} from '../../clipboard'
import type { LinkTarget } from './edited-text'

export interface PastedParagraph {
  runs: PastedRun[]
  /** None where a number stands in the text. */
  bullet?: 'none' | 'char' | 'number'
  /** Clauses keep the numbers by which others speak of them: letters, or a list that goes on. */
  numType?: string
  startAt?: number
  level?: number
  marginEmu?: number
  /** In the cell of a table: amounts and dates stand where they did. */
  align?: 'center' | 'right'
}

interface PastedRun extends Look {
  /** A line break is a run of its own. */
  text: string
}

interface Look extends PastedLook {
  baseline?: number
  /** Only of texts that were copied here. */
  color?: string
  link?: LinkTarget
}

export interface PastedTable {
  /** By row and cell. */
  rows: PastedParagraph[][][]
  /** Shares of the table's width. */
  columnShares: number[]
  /** Cells that are one, by their corners. */
  merges: { row: number; col: number; toRow: number; toCol: number }[]
}

export interface PastedContent {
  paragraphs: PastedParagraph[]
  tables: PastedTable[]
  /** Those that came along, as data URLs. */
  pictures: string[]
}

const MAX_LEVEL = 8
/** How far each level of a list usually stands behind the one before. */
const LEVEL_EMU = 457_200
const BLOCKS = /^(?:P|DIV|H[1-6]|LI|UL|OL|PRE|BLOCKQUOTE|DT|DD|SECTION|ARTICLE|HEADER|FOOTER|TR)$/
/** About as many letters as a slide has room for, of the size that is usual in tables. */
const ROOM = { width: 1, letter: 1 / 70, margins: 2 / 70 }
const PICTURE = /^data:image\/(?:png|jpeg|gif);base64,/
const NUMBERS = { lowerLetter: 'alphaLcPeriod', upperLetter: 'alphaUcPeriod', lowerRoman: 'romanLcPeriod', upperRoman: 'romanUcPeriod' }
const BASELINES = { sup: 30, sub: -25 }

/** Nothing of it is loaded or run: the document belongs to no page. */
export function readPasted(html: string): PastedContent {
  const page = new DOMParser().parseFromString(html, 'text/html')
  writeOutCellLooks(page)
  writeOutLists(page)
  trimSpans(page)
  const reader = new Reader()
  reader.read(page.body, {}, undefined)
  return reader.content()
}

type List = Pick<PastedParagraph, 'bullet' | 'level' | 'numType' | 'startAt'>

class Reader {
  readonly #tables: PastedTable[] = []
  readonly #pictures: string[] = []
  #paragraphs: PastedParagraph[] = []
  #isOpen = false

  content(): PastedContent {
    return { paragraphs: fromFirstLevel(this.#paragraphs.flatMap(trimmed)), tables: this.#tables, pictures: this.#pictures }
  }

  read(parent: Node, look: Look, list: List | undefined): void {
    for (const node of parent.childNodes) {
      if (node.nodeType === Node.TEXT_NODE) this.#text((node.nodeValue ?? '').replaceAll(/\s+/g, ' '), look, list)
      else if (node instanceof Element && isPasted(node as HTMLElement)) this.#element(node as HTMLElement, look, list)
    }
  }

  #element(element: HTMLElement, outer: Look, list: List | undefined): void {
    const name = element.tagName
    const look = { ...outer, ...lookOf(element) }
    if (name === 'BR') return this.#text('\n', look, list)
    const source = name === 'IMG' ? (element.getAttribute('src') ?? '') : ''
    if (PICTURE.test(source)) this.#pictures.push(source)
    if (name === 'TABLE') return this.#table(element as HTMLTableElement)
    const inner: List | undefined =
      name === 'UL' || name === 'OL'
        ? { ...(name === 'UL' ? { bullet: 'char' } : numberedAs(element)), level: Math.min(MAX_LEVEL, (list?.level ?? -1) + 1) }
        : (numberedInText(element) ?? (element.style.listStyleType === 'none' ? { ...list, bullet: 'none' } : list))
    if (BLOCKS.test(name)) this.#isOpen = false
    this.read(element, look, inner)
    if (BLOCKS.test(name)) this.#isOpen = false
  }

  #text(text: string, look: Look, list: List | undefined): void {
    if (!this.#isOpen) {
      if (text.trim() === '') return
      this.#paragraphs.push({ runs: [], ...list })
      this.#isOpen = true
    }
    this.#paragraphs.at(-1)!.runs.push({ text, ...look })
  }

  #table(table: HTMLTableElement): void {
    const cells = cellsOf(table)
    const columns = Math.max(0, ...cells.map(row => row.length))
    const rows = cells.map(row =>
      Array.from({ length: columns }, (_, col): PastedParagraph[] => {
        const cell = row[col]
        if (!cell) return []
        const inside = new Reader()
        inside.read(cell, lookOf(cell), undefined)
        const { paragraphs, tables, pictures } = inside.content()
        this.#pictures.push(...pictures)
        // Web pages lay out their text with tables in tables.
        const align = (['center', 'right'] as const).find(one => one === cell.style.textAlign)
        return [...paragraphs, ...tables.flatMap(inner => inner.rows.flat(2))].map(one => ({ ...one, ...(align && { align }) }))
      }),
    )
    const merges = cells.flatMap((ofRow, row) =>
      ofRow.flatMap((cell, col) =>
        cell && cell.rowSpan * cell.colSpan > 1 ? { row, col, toRow: row + cell.rowSpan - 1, toCol: col + cell.colSpan - 1 } : [],
      ),
    )
    if (rows.some(row => row.some(cell => cell.length > 0)))
      this.#tables.push({ rows, columnShares: columnWidths(table, columns, ROOM), merges })
    this.#isOpen = false
  }
}

function numberedAs(list: HTMLElement): List {
  const { start, letters } = countOf(list)
  return { bullet: 'number', ...(letters && { numType: NUMBERS[letters] }), ...(start > 1 && { startAt: start }) }
}

/** A paragraph of a document of ours whose number no list of HTML counts, such as "3.2" or "a)". */
function numberedInText(element: HTMLElement): List | undefined {
  if (!element.querySelector(':scope > [data-number]')) return undefined
  const level = Number(element.dataset.list?.split(' ')[1]) || 0
  return { bullet: 'none', level: Math.min(MAX_LEVEL, level) }
}

function lookOf(element: HTMLElement): Look {
  const raised = raisedLook(element)
  const url = pastedAddress(element)
  return { ...pastedLook(element), ...(raised && { baseline: BASELINES[raised] }), ...(url && { link: { kind: 'url', url } }) }
}

/** A part of a list begins at its first level, wherever it stood in the whole. */
function fromFirstLevel(paragraphs: readonly PastedParagraph[]): PastedParagraph[] {
  const first = Math.min(...paragraphs.map(({ level = 0 }) => level))
  return paragraphs.map(one => {
    const level = (one.level ?? 0) - first
    return { ...one, ...(one.level !== undefined && { level }), ...(one.bullet === 'none' && { marginEmu: level * LEVEL_EMU }) }
  })
}

/** Without blanks at its ends, which only the layout of the HTML has put there. */
function trimmed({ runs, ...paragraph }: PastedParagraph): PastedParagraph | [] {
  const texts = runs.map(run => run.text)
  const first = texts.findIndex(text => text.trim() !== '')
  if (first < 0) return []
  const last = texts.findLastIndex(text => text.trim() !== '')
  const kept = runs.slice(first, last + 1)
  kept[0] = { ...kept[0]!, text: kept[0]!.text.trimStart() }
  kept[kept.length - 1] = { ...kept.at(-1)!, text: kept.at(-1)!.text.trimEnd() }
  return { ...paragraph, runs: kept }
}
