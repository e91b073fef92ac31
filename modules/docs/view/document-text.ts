// The document as plain text, for whoever reads it and does not see it. What change tracking has deleted stays out.

import type { Node } from 'prosemirror-model'
import { isDeleted } from '../editing/tracked-changes'
import { bodyOf } from '../model/stories'

export function documentText(doc: Node): string {
  const lines: string[] = []
  bodyOf(doc).descendants(block => {
    if (!block.isTextblock) return true
    let line = ''
    block.descendants(node => {
      if (isDeleted(node)) return false
      line += node.text ?? node.type.spec.leafText?.(node) ?? ''
      return !node.isLeaf
    })
    lines.push(line)
    return false
  })
  return lines.join('\n')
}
