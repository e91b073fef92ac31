// Letters above the columns and numbers beside the rows.

import { columnToLetters } from '../../../main/xlsx/package'
import { countHidden, filtersOf } from '../book/filters-now'
import type { Selection } from '../model/selection'
import type { Pane } from './layout'
import { paintOutline } from './paint-outline'
import type { Scene } from './scene'

/**
 * Paints the heading bands of a sheet and the lines along its frozen rows and columns straight
 * onto the scene's canvas. The bands are filled first, then the outline buttons go into their
 * gutters, then each stripe of columns or rows gets its selection fill, gridlines and labels
 * inside its own clip. Stripes are boiled down from the layout's panes, so that panes sharing the
 * same columns or rows don't have them labelled twice. A mirrored sheet has its row band at the
 * right edge, and every horizontal position here follows from that.
 */
const FONT = '12px'
/** Nobody could read what stands in less. */
const LEAST_SIZE = 8

interface HeadingLook {
  isSelected: boolean
  color?: string
  /** As wide as it may be. */
  room?: number
}

export function paintHeadings(scene: Scene, { ranges }: Selection, fontFamily: string): void {
  const { context, layout, palette, book, sheet } = scene
  const { headingWidth, headingHeight, gutterWidth, gutterHeight, options } = layout
  // With headings turned off a band may still have a size, since the gutters of the outline are
  // part of it; hence sizes are asked here and `hasHeadings` further down.
  if (headingWidth + headingHeight === 0) return
  const { width, height, isMirrored, hasHeadings } = options
  const side = isMirrored ? width - headingWidth : 0
  context.textAlign = 'center'
  context.textBaseline = 'middle'
  context.fillStyle = palette.heading
  context.fillRect(0, 0, width, headingHeight)
  context.fillRect(side, 0, headingWidth, height)

  // The gutter lies at the outer edge. With a width of 800, a band of 60 and a gutter of 20,
  // numbers fill 20 to 60, or 740 to 780 when mirrored.
  const numbers = isMirrored ? side : gutterWidth
  const numberWidth = headingWidth - gutterWidth
  // Has to follow the fills of the bands, which would cover the buttons.
  paintOutline(scene)
  // A filter that hides nothing at present leaves its row numbers in their usual colour.
  const filters = filtersOf(book, sheet).filter(filter => countHidden({ book, sheet }, filter) > 0)
  const isSelectedColumn = (column: number): boolean => ranges.some(range => column >= range.startColumn && column <= range.endColumn)
  const isSelectedRow = (row: number): boolean => ranges.some(range => row >= range.startRow && row <= range.endRow)
  const write = (text: string, x: number, y: number, { isSelected, color = palette.muted, room }: HeadingLook): void => {
    context.font = `${isSelected ? '600 ' : ''}${FONT} ${fontFamily}`
    context.fillStyle = isSelected ? palette.accent : color
    context.fillText(text, x, y, room)
  }
  for (const { first, last, clip } of hasHeadings ? stripes(layout.panes, 'column') : []) {
    context.save()
    context.beginPath()
    context.rect(clip.x, gutterHeight, clip.width, headingHeight - gutterHeight)
    context.clip()
    for (let column = first; column <= last; column++) {
      const { x, width: columnWidth } = layout.columnBox(column)
      // Hidden columns have no width; a gridline for them would land on a neighbour.
      if (columnWidth === 0) continue
      const isSelected = isSelectedColumn(column)
      if (isSelected) {
        context.fillStyle = palette.selected
        context.fillRect(x, gutterHeight, columnWidth - 1, headingHeight - gutterHeight - 1)
      }
      context.fillStyle = palette.gridline
      // Starts at 0, but the clip cuts off what would run through the gutter.
      context.fillRect(isMirrored ? x : x + columnWidth - 1, 0, 1, headingHeight)
      if (columnWidth < LEAST_SIZE) continue
      // The letters of narrow columns are made narrower, or they would stand in each other.
      write(columnToLetters(column), x + columnWidth / 2, (gutterHeight + headingHeight) / 2, { isSelected, room: columnWidth - 3 })
    }
    context.restore()
  }
  for (const { first, last, clip } of hasHeadings ? stripes(layout.panes, 'row') : []) {
    context.save()
    context.beginPath()
    context.rect(numbers, clip.y, numberWidth, clip.height)
    context.clip()
    for (let row = first; row <= last; row++) {
      const { y, height: rowHeight } = layout.rowBox(row)
      if (rowHeight === 0) continue
      const isSelected = isSelectedRow(row)
      if (isSelected) {
        context.fillStyle = palette.selected
        context.fillRect(numbers, y, numberWidth - 1, rowHeight - 1)
      }
      context.fillStyle = palette.gridline
      context.fillRect(numbers, y + rowHeight - 1, numberWidth, 1)
      if (rowHeight < LEAST_SIZE) continue
      // The first row of the range holds the filter's header and is left out: a range of rows 4 to
      // 9 colours rows 5 to 9, labelled 6 to 10.
      const isFiltered = filters.some(({ range }) => row > range.startRow && row <= range.endRow)
      write(String(row + 1), numbers + numberWidth / 2, y + rowHeight / 2, { isSelected, ...(isFiltered && { color: palette.accent }) })
    }
    context.restore()
  }
  context.fillStyle = palette.gridline
  context.fillRect(0, headingHeight - 1, width, 1)
  context.fillRect(isMirrored ? side : headingWidth - 1, 0, 1, height)
  // `paintText` places text by its left edge and baseline without setting either, so these
  // defaults must be back before cells are painted.
  context.textAlign = 'start'
  context.textBaseline = 'alphabetic'
}

interface Stripe {
  first: number
  last: number
  clip: Pane['clip']
}

/** One for each frozen part, since panes above each other show the same columns. */
function stripes(panes: readonly Pane[], kind: 'row' | 'column'): Stripe[] {
  const found = new Map<number, Stripe>()
  for (const { cells, clip } of panes) {
    const [first, last] = kind === 'row' ? [cells.startRow, cells.endRow] : [cells.startColumn, cells.endColumn]
    // The first pane's clip stands for the others: columns use its x and width alone, rows its y
    // and height.
    if (!found.has(first)) found.set(first, { first, last, clip })
  }
  return [...found.values()]
}

/** Where the frozen panes end. */
export function paintFrozenEdges({ context, layout, palette }: Scene): void {
  const { frozenRows, frozenColumns, width, height, isMirrored } = layout.options
  context.fillStyle = palette.muted
  if (frozenRows > 0) context.fillRect(0, layout.frozenY - 1, width, 1)
  // `frozenX` counts from the side where the sheet starts: 260 of 800 puts the line at 259, or at
  // 540 when mirrored.
  if (frozenColumns > 0) context.fillRect(isMirrored ? width - layout.frozenX : layout.frozenX - 1, 0, 1, height)
}
