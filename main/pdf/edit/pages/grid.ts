export interface Grid {
  columns: number
  rows: number
}

/** Two stand beside each other; any other number makes the grid that is most nearly square. */
export function gridOf(count: number): Grid {
  if (count === 2) return { columns: 2, rows: 1 }
  const columns = Math.ceil(Math.sqrt(count))
  return { columns, rows: Math.ceil(count / columns) }
}
