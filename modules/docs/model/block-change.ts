// The tracked change of a picture or of a block that the page only shows. It stands in the engine's record.

import type { Node } from 'prosemirror-model'
import type { RevisionRecord } from '../../../main/docx'

interface BlockRecord {
  blockRevision?: RevisionRecord
}

export function blockChange(node: Node): RevisionRecord | undefined {
  return recordOf(node)?.blockRevision
}

export function withBlockChange(node: Node, change: RevisionRecord | undefined): Node {
  const { blockRevision: _, ...record } = recordOf(node) ?? {}
  const changed: BlockRecord = { ...record, ...(change && { blockRevision: change }) }
  return node.type.create({ ...node.attrs, [nameOf(node)]: changed })
}

function recordOf(node: Node): BlockRecord | undefined {
  return node.attrs[nameOf(node)] ?? undefined
}

function nameOf({ type }: Node): 'fields' | 'block' {
  return type.name === 'picture' ? 'fields' : 'block'
}
