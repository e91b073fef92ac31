// What a document says of how it was made: found before it is sent, and taken out.

import type { Node } from 'prosemirror-model'
import type { Command } from 'prosemirror-state'
import type { DocumentSettings } from '../engine/messages'
import { commentsOf, type Comments } from './comments'

/** A stretch of text that was inserted or deleted in one go is one change, with the end of its paragraph. */
export function countChanges(doc: Node): number {
  let count = 0
  let last: string | undefined
  const meet = (change: object | undefined): void => {
    const key = change && JSON.stringify(change)
    if (key !== undefined && key !== last) count++
    last = key
  }
  doc.descendants(node => {
    if (node.isInline) {
      const mark = node.marks.find(({ type }) => type.name === 'inserted' || type.name === 'deleted')
      const { rPrChange } = node.marks.find(({ type }) => type.name === 'format')?.attrs.format ?? {}
      meet(mark ? { kind: mark.type.name === 'inserted' ? 'ins' : 'del', ...mark.attrs.change } : rPrChange)
      return false
    }
    return true
  })
  return count
}

export function deleteAllComments({ stored }: Pick<Comments, 'stored'>): Command {
  return (state, dispatch) => {
    if (commentsOf(state.doc, stored).length === 0) return false
    const { comment } = state.schema.marks
    dispatch?.(state.tr.removeMark(0, state.doc.content.size, comment).setDocAttribute('comments', []))
    return true
  }
}

export const deleteInk: Command = (state, dispatch) => {
  dispatch?.(state.tr.setDocAttribute('settings', { ...state.doc.attrs.settings, inks: [] } satisfies DocumentSettings))
  return true
}
