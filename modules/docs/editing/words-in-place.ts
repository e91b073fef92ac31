// Words that take the place of others keep their look, their link and what was said of them. What is typed at the end of these would
// leave them, and a comment without words is deleted.

import { Fragment, Mark, type Node, type Schema } from 'prosemirror-model'
import { commentIdsOf } from '../model/comment-ranges'
import { contentOf } from '../records/runs'
import { asks, controlAt } from './input/controls'

/** The text that takes the place of what begins and ends there, in one paragraph. */
export function wordsInPlace(doc: Node, { from, to }: { from: number; to: number }, text: string): Fragment {
  const { schema } = doc.type
  if (from === to) return writtenText(schema, text, doc.resolve(from).marks())
  const comments = new Set<string>()
  doc.nodesBetween(from, to, node => commentIdsOf(node).forEach(id => comments.add(id)))
  // The answer to a question of a form is not as pale as that.
  const control = controlAt(doc, from)
  const isAnswer = control !== undefined && asks(control) && from <= control.from && to >= control.to
  const marks = doc.nodeAt(from)!.marks.filter(({ type }) => type !== schema.marks.comment && !(isAnswer && type === schema.marks.format))
  const comment = comments.size > 0 ? [schema.mark('comment', { ids: [...comments].toSorted() })] : []
  return writtenText(schema, text, Mark.setFrom([...marks, ...comment]))
}

/** The ends of its lines are breaks in the paragraph. */
export function writtenText(schema: Schema, text: string, marks: readonly Mark[] = []): Fragment {
  return Fragment.fromArray(contentOf([{ text }], schema).content.map(node => node.mark(marks)))
}
