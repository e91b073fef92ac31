// Where a point of a sheet lies: objects that are placed by measures need cells, as the others have.

import { EMU_PER_PT, EMU_PER_PX } from '../../../main/office-graphics/geometry'
import type { DrawingAnchor, WorksheetMetadata } from '../../../main/xlsx/contract'
import { LAST_COLUMN, LAST_ROW } from '../../../main/xlsx/contract'
import { USUAL_WIDTH_UNIT, charactersToPx, usualColumnPx } from '../../../main/xlsx/package'
import { rawAttr } from '../../../main/office-graphics/markup'
import { flagOf, numberOf } from '../package'
import { rowsBetween, type FittedRows, type Worksheet } from '../sheet'

export interface Frame {
  x: number
  y: number
  width: number
  height: number
}

const DEFAULT_ROW_POINTS = 15

type SheetLayout = Pick<WorksheetMetadata, 'columnWidths' | 'defaultRowHeight' | 'defaultColumnWidth' | 'baseColumnWidth'>
type Axis = 'row' | 'column'

/** Neighbours of one size, in EMU. */
interface Sized {
  first: number
  last: number
  size: number
}

export class SheetGrid {
  readonly #sheet: Worksheet
  readonly #layout: SheetLayout
  readonly #fitted: FittedRows | undefined
  #rows: readonly Sized[] | undefined

  constructor(sheet: Worksheet, layout: SheetLayout, fitted?: FittedRows) {
    this.#sheet = sheet
    this.#layout = layout
    this.#fitted = fitted
  }

  /** Everything in EMU, from the sheet's first cell. */
  frameOf({ fromRow, fromColumn, fromRowOffset, fromColumnOffset, toRow, toColumn, toRowOffset, toColumnOffset }: DrawingAnchor): Frame {
    const x = this.#positionOf('column', fromColumn) + fromColumnOffset
    const y = this.#positionOf('row', fromRow) + fromRowOffset
    return {
      x,
      y,
      width: this.#positionOf('column', toColumn) + toColumnOffset - x,
      height: this.#positionOf('row', toRow) + toRowOffset - y,
    }
  }

  anchorOf({ x, y, width, height }: Frame): DrawingAnchor {
    const [left, right] = [this.#cellAt('column', x), this.#cellAt('column', x + width)]
    const [top, bottom] = [this.#cellAt('row', y), this.#cellAt('row', y + height)]
    return {
      fromRow: top.index,
      fromColumn: left.index,
      fromRowOffset: top.offset,
      fromColumnOffset: left.offset,
      toRow: bottom.index,
      toColumn: right.index,
      toRowOffset: bottom.offset,
      toColumnOffset: right.offset,
    }
  }

  #positionOf(axis: Axis, index: number): number {
    const usual = this.#usual(axis)
    let position = index * usual
    for (const { first, last, size } of this.#sized(axis)) {
      if (first < index) position += (Math.min(last + 1, index) - first) * (size - usual)
    }
    return position
  }

  #cellAt(axis: Axis, position: number): { index: number; offset: number } {
    const usual = this.#usual(axis)
    const end = axis === 'row' ? LAST_ROW : LAST_COLUMN
    let index = 0
    let left = Math.max(0, position)
    for (const { first, last, size } of this.#sized(axis)) {
      if (left < (first - index) * usual) break
      left -= (first - index) * usual
      const count = Math.min(last - first + 1, size === 0 ? Infinity : Math.floor(left / size))
      index = first + count
      left -= count * size
      if (index <= last) return { index, offset: Math.round(left) }
    }
    const more = Math.min(end - index, usual === 0 ? 0 : Math.floor(left / usual))
    return { index: index + more, offset: Math.round(left - more * usual) }
  }

  #usual(axis: Axis): number {
    if (axis === 'row') return (this.#layout.defaultRowHeight || DEFAULT_ROW_POINTS) * EMU_PER_PT
    return usualColumnPx(this.#layout, USUAL_WIDTH_UNIT) * EMU_PER_PX
  }

  /** Rows and columns with a size of their own, in order. */
  #sized(axis: Axis): readonly Sized[] {
    if (axis === 'column') {
      return this.#layout.columnWidths
        .filter(({ width, hidden }) => hidden || width !== undefined)
        .map(({ startColumn, endColumn, width = 0, hidden }) => ({
          first: startColumn,
          last: endColumn,
          size: hidden ? 0 : columnEmu(width),
        }))
        .toSorted((a, b) => a.first - b.first)
    }
    return (this.#rows ??= rowsBetween(this.#sheet, 0, LAST_ROW).flatMap(place => {
      const { row, element } = place
      const tag = this.#sheet.xml.slice(element.from, element.contentFrom)
      const points = flagOf(rawAttr(tag, 'hidden')) ? 0 : (numberOf(rawAttr(tag, 'ht')) ?? this.#fitted?.heightOf(place))
      return points === undefined ? [] : [{ first: row, last: row, size: points * EMU_PER_PT }]
    }))
  }
}

function columnEmu(characters: number): number {
  return charactersToPx(characters, USUAL_WIDTH_UNIT) * EMU_PER_PX
}
