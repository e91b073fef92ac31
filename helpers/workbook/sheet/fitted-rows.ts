// Heights of rows for which the file says none: programs make room there for large letters and for all lines of wrapped texts. Nothing can be
// measured here, so letters count as wide as in the most usual font.

import type { CellArea, CellStyle } from '../../../main/xlsx/contract'
import { child, children, flagAttribute, indexOf, numberAttribute } from '../package'
import { readCells, type CellContext } from './cells'
import type { SheetRow, Worksheet } from './worksheet'

/** In points. */
const USUAL_HEIGHT = 15
const USUAL_SIZE = 11
/** The height of a line, in sizes of its letters. */
const LINE_HEIGHT = 1.28
const MOST_POINTS = 409.5
const CELL_WITH_CONTENT = /<c [^>]*?\bs="(\d+)"[^>]*(?<!\/)>/g
/** In digits of the usual size, as the widths of columns. */
const USUAL_WIDTH = 9.14
const MARGINS = 0.7
const BOLD = 1.05
const WORDS = /[^\s-]*(?:-+|\s+|$)/g

export class FittedRows {
  readonly #sheet: Worksheet
  readonly #merges: readonly CellArea[]
  readonly #styles: readonly CellStyle[]
  readonly #context: CellContext
  /** By formats whose letters need higher rows than the sheet's others, or whose texts may have several lines. */
  readonly #heights: ReadonlyMap<string, number>
  readonly #usual: number
  readonly #widths = new Map<number, number>()

  constructor(sheet: Worksheet, merges: readonly CellArea[], styles: readonly CellStyle[], context: CellContext) {
    this.#sheet = sheet
    this.#merges = merges.filter(({ startRow, endRow, startColumn, endColumn }) => startRow < endRow || startColumn < endColumn)
    this.#styles = styles
    this.#context = context
    const format = child(sheet.frame, 'sheetFormatPr')
    this.#usual = numberAttribute(format, 'defaultRowHeight') ?? USUAL_HEIGHT
    const heights = styles.map((style, at): [string, number] => [String(at), lineHeight(style)])
    const isFixed = flagAttribute(format, 'customHeight')
    this.#heights = new Map(isFixed ? [] : heights.filter(([at, height]) => height > this.#usual || styles[Number(at)]!.wrapText))
  }

  /** Undefined for a row like most others. */
  heightOf(place: SheetRow): number | undefined {
    if (this.#heights.size === 0) return undefined
    let height = 0
    let wraps = false
    const { contentFrom, contentTo } = place.element
    for (const [, style] of this.#sheet.xml.slice(contentFrom, contentTo).matchAll(CELL_WITH_CONTENT)) {
      height = Math.max(height, this.#heights.get(style!) ?? 0)
      wraps ||= this.#styles[Number(style)]?.wrapText === true
    }
    const needed = Math.max(height, wraps ? this.#heightOfTexts(place) : 0)
    return needed > this.#usual ? Math.min(needed, MOST_POINTS) : undefined
  }

  #heightOfTexts(place: SheetRow): number {
    let height = 0
    for (const { row, column, value, styleIndex = 0 } of readCells(this.#sheet, place, this.#context)) {
      const style = this.#styles[styleIndex]
      if (typeof value !== 'string' || !style?.wrapText || style.textRotation) continue
      if (this.#merges.some(one => row >= one.startRow && row <= one.endRow && column >= one.startColumn && column <= one.endColumn))
        continue
      height = Math.max(height, linesOf(value, style, this.#widthOf(column) - MARGINS) * lineHeight(style))
    }
    return height
  }

  #widthOf(column: number): number {
    const known = this.#widths.get(column) ?? this.#readWidth(column)
    this.#widths.set(column, known)
    return known
  }

  #readWidth(column: number): number {
    const { frame } = this.#sheet
    const own = children(child(frame, 'cols'), 'col').find(
      ({ attributes: { min, max } }) => column >= (indexOf(min) ?? 0) - 1 && column < (indexOf(max) ?? 0),
    )
    return (own && numberAttribute(own, 'width')) ?? numberAttribute(child(frame, 'sheetFormatPr'), 'defaultColWidth') ?? USUAL_WIDTH
  }
}

function lineHeight({ fontSize = USUAL_SIZE }: CellStyle): number {
  return Math.ceil(fontSize * LINE_HEIGHT)
}

function linesOf(text: string, { fontSize = USUAL_SIZE, bold }: CellStyle, room: number): number {
  const scale = (fontSize / USUAL_SIZE) * (bold ? BOLD : 1)
  return text.split('\n').reduce((lines, paragraph) => {
    let used = 0
    let count = 1
    for (const [word] of paragraph.matchAll(WORDS)) {
      const width = widthOf(word.trimEnd()) * scale
      if (used > 0 && used + width > room) {
        count++
        used = 0
      }
      // A word that is longer than the column is wide breaks anywhere.
      if (width > room) count += Math.ceil(width / Math.max(1, room)) - 1
      used += widthOf(word) * scale
    }
    return lines + count
  }, 0)
}

/** In digits. */
function widthOf(text: string): number {
  let width = 0
  for (const character of text) {
    if (/[\s.,:;'’|!()[\]ijlftrIJ]/.test(character)) width += 0.56
    else if (/[mwMW@%—]/.test(character)) width += 1.5
    else if (/[\p{Lu}&]/u.test(character)) width += 1.14
    else width += /[\u1100-\uFFDC]/.test(character) ? 2 : 0.97
  }
  return width
}
