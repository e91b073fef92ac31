// The assistant answers comments, as the user would beside the text.

import { loosely } from '../../../common'
import type { AssistantTool } from '../../assistant'
import { answerComment } from '../editing/comments'
import type { DocsEditor } from '../editing/editor'
import { entriesOf } from '../editing/review/entries'
import { quoted, type Outcome } from './outcomes'
import { toldClause, type ToldDocument } from './told-text'

interface Signature {
  author: string
  label: string
  /** What one answer changes is undone together. */
  answer: () => object
  onOutcome: (outcome: Outcome) => void
}

export function answerCommentTool(
  editor: ToldDocument & Pick<DocsEditor, 'suggest'>,
  { author, label, answer, onOutcome }: Signature,
): AssistantTool {
  return {
    name: 'answer_comment',
    label,
    description: 'Writes an answer below a comment of the open document. Use it only when the user wants comments answered.',
    inputSchema: {
      type: 'object',
      properties: {
        comment: { type: 'string', description: 'The words of the comment, without its author' },
        answer: { type: 'string' },
      },
      required: ['comment', 'answer'],
    },
    run({ comment: words, answer: text }) {
      const { state } = editor.view
      // Both sides go through loosely and trim, so the given words and those of the comments are
      // compared in the same form.
      const wanted = loosely(String(words)).trim()
      const all = entriesOf(state.doc, editor.shown.comments).filter(entry => 'comment' in entry)
      // A thread fits when its comment or one of its answers does, so the words of an answer also
      // lead to the comment above them.
      const says = (fits: (said: string) => boolean) =>
        all.filter(({ comment, answers }) => [comment, ...answers].some(one => fits(loosely(one.text).trim())))
      const same = says(said => said === wanted)
      // Equal words win over a part: "Agreed" means the comment that says just this, even where
      // another says "Agreed in May". Empty words are kept out of the search by part, since every
      // string includes the empty one.
      const found = same.length > 0 ? same : says(said => wanted !== '' && said.includes(wanted))
      const [one, ...others] = found
      if (!one) throw new Error(`No comment says "${String(words)}". Copy its words as they stand there`)
      // Both refusals come before the command runs, so nothing has changed when the model hears
      // them.
      if (others.length > 0) throw new Error(`${found.length} comments say this. Give more of the words of the one that is meant`)
      const signed = { author, date: new Date().toISOString() }
      const command = answerComment(one.comment.id, String(text).trim(), { stored: editor.shown.comments, author: () => signed })
      // The command runs on the state in which the entry was found, so the comment's id still
      // belongs to it.
      command(state, tr => editor.suggest(tr, author, answer()))
      const place = toldClause(editor, one.from)
      onOutcome({ isDone: true, place: () => quoted(one.comment.text), old: one.comment.text, call: one })
      return `The answer stands below the comment on ${place}`
    },
  }
}
