/*
 * Runs the ops from `structureOps` and `roomOps` on a table in a fake deck and compares the grid
 * that comes out. These tests add a table, merge some cells, read the cells back with their row
 * and column, and give the resulting ops a target, since they come without one. The last test
 * needs no deck: it compares what `mergeOps` returns for a fixed list of cells.
 */
import { expect, test } from 'vitest'
import { editDeck } from '../../../test/fakes/edited-deck'
import { mergeOps, roomOps, structureOps, type StructureEdit } from './merged-cells'

const FRAME = { x: 0, y: 0, cx: 9_000_000, cy: 900_000 }

test('a table with merged cells takes new rows and columns, and loses them', async () => {
  const merges = [
    ['merge-right', 0, 1],
    ['merge-down', 1, 0],
  ] as const
  // Expected rows show `-` for a cell covered by a merge and `.` for an empty one. With
  // `insert-row` at 0, the heading over columns 1 and 2 is copied into the new row 1, and the
  // block that began in row 1 moves to row 2. With `insert-row` at 1, the new row falls inside
  // that block, which grows from two rows to three.
  for (const [kind, index, before, rows] of [
    // A heading over two columns, and a first cell over two rows.
    ['insert-row', 0, false, ['a b -', '. . -', 'c d e', '- f g']],
    ['insert-row', 1, false, ['a b -', 'c d e', '- . .', '- f g']],
    ['insert-row', 2, false, ['a b -', 'c d e', '- f g', '. . .']],
    ['insert-col', 1, false, ['a b - -', 'c d . e', '- f . g']],
    ['insert-col', 0, true, ['. a b -', '. c d e', '- - f g']],
    ['delete-row', 2, undefined, ['a b -', 'c d e']],
    ['delete-col', 2, undefined, ['a b', 'c d', '- f']],
    // The text of merged cells stays when they lose the first of them.
    ['delete-col', 1, undefined, ['a b', 'c e', '- g']],
    ['delete-row', 1, undefined, ['a b -', 'c f g']],
  ] as const) {
    const { opened } = await editDeck({ slides: [''] }, { op: 'addTable', target: { slide: 0 }, rows: 3, cols: 3, offset: FRAME })
    const table = () => {
      const [element] = opened.deck.slides[0]!.elements
      return element?.type === 'table' ? element : expect.fail('the slide has no table')
    }
    const target = { slide: 0, el: table().id }
    const write = (row: number, col: number, text: string) => ({ op: 'setTableCell', target, row, col, paragraphs: [{ runs: [{ text }] }] })
    // Cells (0, 2) and (2, 0) get no text, because the merges cover them.
    const words = [
      write(0, 0, 'a'),
      write(0, 1, 'b'),
      write(1, 0, 'c'),
      write(1, 1, 'd'),
      write(1, 2, 'e'),
      write(2, 1, 'f'),
      write(2, 2, 'g'),
    ]
    await editDeck(opened, ...words, ...merges.map(([merge, row, col]) => ({ op: 'tableMerge', target, kind: merge, row, col })))
    const cells = table().rows.flatMap((cellsOfRow, row) => cellsOfRow.map((cell, col) => ({ ...cell, row, col })))
    const edit = { kind, index, ...(before !== undefined && { before }) } as StructureEdit
    await editDeck(opened, ...structureOps({ cells } as never, edit).map(op => ({ ...op, target })))
    // Merged is asked first, so a covered cell shows as `-` whatever text it holds.
    const wordOf = ({ merged, text }: ReturnType<typeof table>['rows'][number][number]): string =>
      merged ? '-' : text?.paragraphs[0]?.runs[0]?.text || '.'
    const shown = table().rows.map(row => row.map(wordOf).join(' '))
    expect(shown, `${kind} ${index}`).toEqual(rows)
  }
})

test('a block over rows and columns grows with them', async () => {
  const { opened } = await editDeck({ slides: [''] }, { op: 'addTable', target: { slide: 0 }, rows: 3, cols: 3, offset: FRAME })
  const rows = () => {
    const [element] = opened.deck.slides[0]!.elements
    return element?.type === 'table' ? element.rows : expect.fail('the slide has no table')
  }
  const target = { slide: 0, el: opened.deck.slides[0]!.elements[0]!.id }
  await editDeck(opened, { op: 'tableMerge', target, kind: 'merge-block', row: 0, col: 0, toRow: 1, toCol: 1 })
  for (const kind of ['insert-row', 'insert-col'] as const) {
    // Covered cells are left out, and the spans are read anew for each edit: the column edit must
    // see the three rows that the row edit left.
    const cells = rows().flatMap((ofRow, row) => ofRow.flatMap((cell, col) => (cell.merged ? [] : { ...cell, row, col })))
    await editDeck(opened, ...structureOps({ cells } as never, { kind, index: 0 }).map(op => ({ ...op, target })))
  }
  expect(rows()[0]![0]).toMatchObject({ gridSpan: 3, rowSpan: 3 })
  // The 4 by 4 table has a 3 by 3 block at its top left: row 0 keeps the block and column 3, rows
  // 1 and 2 only column 3, and row 3 all four cells.
  expect(rows().map(row => row.filter(({ merged }) => !merged).length)).toEqual([2, 1, 1, 4])
})

test('copied values get a cell each, and leave the merged cells beside them', async () => {
  const { opened } = await editDeck({ slides: [''] }, { op: 'addTable', target: { slide: 0 }, rows: 2, cols: 3, offset: FRAME })
  const rows = () => {
    const [element] = opened.deck.slides[0]!.elements
    return element?.type === 'table' ? element.rows : expect.fail('the slide has no table')
  }
  const target = { slide: 0, el: opened.deck.slides[0]!.elements[0]!.id }
  const merged = [0, 1].map(row => ({ op: 'tableMerge', target, kind: 'merge-right', row, col: 0 }))
  await editDeck(opened, ...merged)
  // The cases share one table, so their order matters: the first makes it 3 by 4, and the others
  // find room enough.
  for (const [place, shown] of [
    // Below the heading, with a row and a column more than there are.
    [{ row: 1, col: 1, down: 2, across: 3 }, ['.-..', '....', '....']],
    // One value for the heading leaves it whole.
    [{ row: 0, col: 0, down: 2, across: 1 }, ['.-..', '....', '....']],
    [{ row: 0, col: 1, down: 1, across: 1 }, ['....', '....', '....']],
  ] as const) {
    const cells = rows().flatMap((ofRow, row) => ofRow.flatMap((cell, col) => (cell.merged ? [] : { ...cell, row, col })))
    // Grid lines number one more than the columns or rows, so three columns give `[0, 1, 2, 3]`.
    // `roomOps` reads only how many there are.
    const [gridX, gridY] = [rows()[0]!, rows()].map(lines => [0, ...lines.map((_, at) => at + 1)])
    await editDeck(opened, ...roomOps({ cells, gridX, gridY } as never, place).map(op => ({ ...op, target })))
    expect(rows().map(row => row.map(cell => (cell.merged ? '-' : '.')).join(''))).toEqual(shown)
  }
})

test('selected cells become one with those that reach into them', () => {
  const cells = [
    { row: 0, col: 0 },
    { row: 0, col: 1, gridSpan: 2 },
    { row: 1, col: 0, rowSpan: 2 },
    { row: 1, col: 1 },
    { row: 1, col: 2 },
    { row: 2, col: 1 },
    { row: 2, col: 2 },
  ]
  // The merge spans the whole rectangle around the selection: `cells[1]` and `cells[3]` also take
  // in the unselected cell (1, 2). One merged cell by itself gives no op.
  for (const [selected, to] of [
    [[cells[3], cells[4]], { row: 1, col: 1, toRow: 1, toCol: 2 }],
    [[cells[0], cells[1]], { row: 0, col: 0, toRow: 0, toCol: 2 }],
    [[cells[1], cells[3]], { row: 0, col: 1, toRow: 1, toCol: 2 }],
    [[cells[2], cells[3]], { row: 1, col: 0, toRow: 2, toCol: 1 }],
    [[cells[1]], undefined],
  ] as const) {
    expect(mergeOps({ cells } as never, selected as never)).toEqual(to ? [{ op: 'tableMerge', kind: 'merge-block', ...to }] : [])
  }
})
