// How many rows and columns a new table gets: pointed at in a small grid, or chosen with the arrow keys.

import { useState, type KeyboardEvent } from 'react'
import './table-size.css'

/**
 * Serves both as the side of the drawn grid, 64 cells in all, and as the limit for the arrow keys,
 * so the chosen size cannot outgrow what is drawn.
 */
const MOST = 8

interface TableSize {
  rows: number
  columns: number
}

interface TableSizePanelProps {
  labelOf: (size: TableSize & Record<string, number>) => string
  onPick: (rows: number, columns: number) => void
}

export function TableSizePanel({ labelOf, onPick }: TableSizePanelProps) {
  const [size, setSize] = useState({ rows: 3, columns: 3 })
  const move = (rows: number, columns: number): void => {
    // Holds a count between 1 and MOST: at 8 rows ArrowDown gives min(8, 9) = 8, and at 1 row
    // ArrowUp gives max(1, 0) = 1.
    const within = (count: number): number => Math.min(MOST, Math.max(1, count))
    setSize({ rows: within(size.rows + rows), columns: within(size.columns + columns) })
  }
  const onKeyDown = (event: KeyboardEvent): void => {
    const answers: Record<string, () => void> = {
      ArrowUp: () => move(-1, 0),
      ArrowDown: () => move(1, 0),
      ArrowLeft: () => move(0, -1),
      ArrowRight: () => move(0, 1),
    }
    // Other keys keep their usual effect, so Enter and Space still click the button and pick the
    // current size.
    const answer = answers[event.key]
    if (!answer) return
    event.preventDefault()
    answer()
  }
  const label = labelOf({ ...size })
  return (
    <button type="button" className="table-size" aria-label={label} onKeyDown={onKeyDown} onClick={() => onPick(size.rows, size.columns)}>
      <span className="table-size-grid" aria-hidden>
        {Array.from({ length: MOST * MOST }, (_, index) => {
          // Counts from 1, as size does: index 10 is row floor(10 / 8) + 1 = 2 and column 10 % 8 +
          // 1 = 3.
          const [row, column] = [Math.floor(index / MOST) + 1, (index % MOST) + 1]
          const isIn = row <= size.rows && column <= size.columns
          return (
            <span
              key={index}
              data-in={isIn ? '' : undefined}
              onMouseEnter={() => setSize({ rows: row, columns: column })}
              onClick={event => {
                // A quick click comes before the grid has followed the mouse.
                event.stopPropagation()
                // The cell gives its own place instead of size. If the click went on to the
                // button, onPick would be called twice.
                onPick(row, column)
              }}
            />
          )
        })}
      </span>
      {label}
    </button>
  )
}
