// Rows and columns that come and go in a table with merged cells. The host wants every cell by itself for that, so they are taken apart
// and put together again, all in one script.

import type { EditOp } from '../../../main/hosts/slides/channels'
import type { TableNode } from '../../../main/slides/render/channels'

export interface StructureEdit {
  kind: 'insert-row' | 'insert-col' | 'delete-row' | 'delete-col'
  /** The row or column that goes, or that the new one stands beside and looks like. */
  index: number
  before?: boolean
}

/** Cells that are one. */
interface Block {
  row: number
  col: number
  down: number
  across: number
}

/** Their targets are still to be named. */
export function structureOps({ cells }: Pick<TableNode, 'cells'>, edit: StructureEdit): EditOp[] {
  const op: EditOp = { op: 'tableStructure', ...edit }
  const blocks = cells
    .map(({ row, col, rowSpan: down = 1, gridSpan: across = 1 }): Block => ({ row, col, down, across }))
    .filter(({ down, across }) => down > 1 || across > 1)
  const next = blocksAfter(blocks, edit)
  // The host joins cells in one direction only, and refuses the rest.
  if (!next || blocks.some(({ down, across }) => down > 1 && across > 1)) return [op]
  const merge = (kind: string, { row, col }: Block): EditOp => ({ op: 'tableMerge', kind, row, col })
  return [
    ...blocks.map(block => merge('split', block)),
    op,
    ...next.flatMap(block => [
      ...Array.from({ length: block.across - 1 }, () => merge('merge-right', block)),
      ...Array.from({ length: block.down - 1 }, () => merge('merge-down', block)),
    ]),
  ]
}

/** Nothing when the text of merged cells would go with the row or column in which they begin. */
function blocksAfter(blocks: readonly Block[], { kind, index, before }: StructureEdit): Block[] | undefined {
  const [at, size] = kind.endsWith('-row') ? (['row', 'down'] as const) : (['col', 'across'] as const)
  const isHere = (block: Block): boolean => block[at] === index
  if (kind.startsWith('delete')) {
    if (blocks.some(block => isHere(block) && block[size] > 1)) return undefined
    return blocks
      .filter(block => !isHere(block))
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
