// The tracked change of a picture or of a block that the page only shows. It stands in the engine's record.

import type { Node } from 'prosemirror-model'
import type { DocRun, RevisionRecord } from '../../../main/docx'

interface BlockRecord {
  blockRevision?: RevisionRecord
  strayRuns?: DocRun[]
}

export function blockChange(node: Node): RevisionRecord | undefined {
  return recordOf(node)?.blockRevision
}

/** Text that is shown in the block was changed with it. */
export function withBlockChange(node: Node, change: RevisionRecord | undefined): Node {
  const { blockRevision: _, strayRuns, ...record } = recordOf(node) ?? {}
  const changed: BlockRecord = {
    ...record,
    ...(strayRuns && { strayRuns: strayRuns.map(({ ins: _ins, del: _del, ...run }) => run) }),
    ...(change && { blockRevision: change }),
  }
  return node.type.create({ ...node.attrs, [nameOf(node)]: changed })
}

function recordOf(node: Node): BlockRecord | undefined {
  return node.attrs[nameOf(node)] ?? undefined
}

function nameOf({ type }: Node): 'fields' | 'block' {
  return type.name === 'picture' ? 'fields' : 'block'
}
