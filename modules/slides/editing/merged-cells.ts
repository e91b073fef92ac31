// Rows and columns that come and go in a table with merged cells. The host wants every cell by itself for that, so they are taken apart
// and put together again, all in one script.

import type { EditOp } from '../../../main/hosts/slides/channels'
import type { RenderTableCell, TableNode } from '../../../main/slides/render/channels'

export interface StructureEdit {
  kind: 'insert-row' | 'insert-col' | 'delete-row' | 'delete-col'
  /** The row or column that goes, or that the new one stands beside and looks like. */
  index: number
  before?: boolean
}

type PlacedCell = Pick<RenderTableCell, 'row' | 'col' | 'rowSpan' | 'gridSpan'>

/** Cells that are one. */
interface Block {
  row: number
  col: number
  down: number
  across: number
}

/** Their targets are still to be named. */
export function structureOps({ cells }: Pick<TableNode, 'cells'>, edit: StructureEdit): EditOp[] {
  const blocks = cells.map(blockOf).filter(isMerged)
  return [
    ...blocks.map((block): EditOp => ({ ...splitOp(block), ...heirOf(block, edit) })),
    { op: 'tableStructure', ...edit },
    ...blocksAfter(blocks, edit).filter(isMerged).map(mergeOp),
  ]
}

/** What lets each of many values have a cell: the rows and columns that the table lacks, and no merged cells in their place. */
export function roomOps({ cells, gridX, gridY }: Pick<TableNode, 'cells' | 'gridX' | 'gridY'>, values: Block): EditOp[] {
  const { row, col, down, across } = values
  const edits = [...linesMissing('insert-row', gridY.length - 1, row + down), ...linesMissing('insert-col', gridX.length - 1, col + across)]
  const isInTheWay = (block: Block): boolean => {
    const [below, right] = [Math.min(block.row + block.down, row + down), Math.min(block.col + block.across, col + across)]
    const isTouched = below > Math.max(block.row, row) && right > Math.max(block.col, col)
    return isTouched && (below > block.row + 1 || right > block.col + 1)
  }
  const blocks = cells.map(blockOf).filter(isMerged)
  if (edits.length === 0) return blocks.filter(isInTheWay).map(splitOp)
  const left = edits.reduce(blocksAfter, blocks).filter(block => isMerged(block) && !isInTheWay(block))
  return [...blocks.map(splitOp), ...edits.map(edit => ({ op: 'tableStructure', ...edit })), ...left.map(mergeOp)]
}

function linesMissing(kind: 'insert-row' | 'insert-col', count: number, wanted: number): StructureEdit[] {
  return Array.from({ length: Math.max(0, wanted - count) }, (_, more) => ({ kind, index: count - 1 + more, before: false }))
}

const isMerged = ({ down, across }: Block): boolean => down > 1 || across > 1

function splitOp({ row, col }: Block): EditOp {
  return { op: 'tableMerge', kind: 'split', row, col }
}

function mergeOp({ row, col, down, across }: Block): EditOp {
  return { op: 'tableMerge', kind: 'merge-block', row, col, toRow: row + down - 1, toCol: col + across - 1 }
}

/** What makes the selected cells one, with all that lies between them. Nothing for a single cell. */
export function mergeOps({ cells }: Pick<TableNode, 'cells'>, selected: readonly PlacedCell[]): EditOp[] {
  const all = cells.map(blockOf)
  let whole = around(selected.map(blockOf))
  for (;;) {
    const { row, col, down, across } = whole
    // Merged cells reach out of what was selected.
    const touched = all.filter(
      one => one.row < row + down && one.row + one.down > row && one.col < col + across && one.col + one.across > col,
    )
    const next = around([whole, ...touched])
    if (next.down === down && next.across === across) return touched.length > 1 ? [mergeOp(whole)] : []
    whole = next
  }
}

function around(blocks: readonly Block[]): Block {
  const [row, col] = [Math.min(...blocks.map(one => one.row)), Math.min(...blocks.map(one => one.col))]
  const down = Math.max(...blocks.map(one => one.row + one.down)) - row
  return { row, col, down, across: Math.max(...blocks.map(one => one.col + one.across)) - col }
}

function blockOf({ row, col, rowSpan: down = 1, gridSpan: across = 1 }: PlacedCell): Block {
  return { row, col, down, across }
}

/** The text of merged cells stays when the row or column goes in which they begin. */
function heirOf({ row, col, down, across }: Block, { kind, index }: StructureEdit): { toRow?: number; toCol?: number } {
  if (kind === 'delete-row' && row === index && down > 1) return { toRow: row + 1, toCol: col }
  return kind === 'delete-col' && col === index && across > 1 ? { toRow: row, toCol: col + 1 } : {}
}

function blocksAfter(blocks: readonly Block[], { kind, index, before }: StructureEdit): Block[] {
  const [at, size] = kind.endsWith('-row') ? (['row', 'down'] as const) : (['col', 'across'] as const)
  const isHere = (block: Block): boolean => block[at] === index
  if (kind.startsWith('delete')) {
    return blocks
      .filter(block => !isHere(block) || block[size] > 1)
      .map(block => {
        if (block[at] > index) return { ...block, [at]: block[at] - 1 }
        return block[at] + block[size] > index ? { ...block, [size]: block[size] - 1 } : block
      })
  }
  const place = before ? index : index + 1
  const moved = blocks.map(block => {
    if (block[at] >= place) return { ...block, [at]: block[at] + 1 }
    return block[at] + block[size] > place ? { ...block, [size]: block[size] + 1 } : block
  })
  const alike = blocks.filter(block => isHere(block) && block[size] === 1).map(block => ({ ...block, [at]: place }))
  return [...moved, ...alike]
}
