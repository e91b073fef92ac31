// What a document says of how it was made: found before it is sent, and taken out.

import type { Command } from 'prosemirror-state'
import type { DocumentSettings } from '../records/messages'
import { commentsOf, type Comments } from './comments'

export function deleteAllComments({ stored }: Pick<Comments, 'stored'>): Command {
  return (state, dispatch) => {
    if (commentsOf(state.doc, stored).length === 0) return false
    const { comment } = state.schema.marks
    dispatch?.(state.tr.removeMark(0, state.doc.content.size, comment).setDocAttribute('comments', []))
    return true
  }
}

export const deleteInk: Command = (state, dispatch) => {
  const { tr } = state
  state.doc.forEach((node, at) => {
    if (node.attrs.inks?.length > 0) tr.setNodeAttribute(at, 'inks', [])
  })
  dispatch?.(tr.setDocAttribute('settings', { ...state.doc.attrs.settings, inks: [] } satisfies DocumentSettings))
  return true
}
