/*
 * Builds the tool with which the assistant answers or deletes one comment, mark or note on a page.
 * What stands there comes from two sources, the notes that the reader finds in the file and the
 * changes that marking holds, and each is brought to the same form: words to search in, and two
 * functions that answer or remove it. The run method looks for the one remark whose words contain
 * the quotation and calls one of these functions inside answer.change. When none or several match
 * it throws before that, so nothing is changed.
 */
import { searchedText } from '../../../common'
import type { AssistantTool } from '../../assistant'
import type { Reply } from '../marking/answers'
import { notesOfThread, threadsOf } from '../marking/threads'
import { PAGE, type ToolContext } from './tool-context'

interface Remark {
  /** Of the comment and its answers, and those that are marked. */
  words: string
  answer: (reply: Reply) => void
  remove: () => void
}

export function answerCommentTool({ answer, desk, t }: ToolContext): AssistantTool {
  return {
    name: 'answer_comment',
    label: t('changingDocument'),
    description: 'Answers a mark or comment of a page, or deletes it with its answers.',
    inputSchema: {
      type: 'object',
      properties: {
        page: PAGE,
        comment: { type: 'string', description: 'Some of its words, or of those that it marks' },
        answer: { type: 'string' },
        deletes: { type: 'boolean', description: 'Instead of an answer' },
      },
      required: ['page', 'comment'],
    },
    async run({ page, comment, answer: text = '', deletes = false }) {
      const index = answer.page(Number(page))
      // A blank answer counts as none, and deletes has to be true itself, not just truthy, as the
      // input comes from a model. If both are given, the deletion wins.
      if (!String(text).trim() && deletes !== true) throw new Error('Nothing was done: give an "answer", or "deletes" as true')
      const wanted = searchedText(String(comment)).trim()
      const [remark, ...others] = (await remarksOn(desk, index)).filter(({ words }) => searchedText(words).includes(wanted))
      if (!remark) throw new Error(`Page ${String(page)} has no comment or mark with "${String(comment)}", and nothing was done`)
      if (others.length > 0)
        throw new Error(`"${String(comment)}" stands in ${others.length + 1} of them, and nothing was done. Quote more`)
      const reply = { id: crypto.randomUUID(), text: String(text).trim(), author: t('assistant'), createdMs: Date.now() }
      await answer.change([index], () => (deletes === true ? remark.remove() : remark.answer(reply)))
      return deletes === true ? 'It is deleted' : 'The answer stands below it'
    },
  }
}

async function remarksOn({ marking, reader }: ToolContext['desk'], page: number): Promise<Remark[]> {
  const saved = await reader.ask<'readNotes'>({ do: 'readNotes', from: page, to: page + 1 })
  const { marks, drawings, notes } = marking.changes
  const wordsOf = (replies: readonly Reply[] = []): string => replies.map(({ text }) => text).join('\n')
  return [
    ...threadsOf(saved).flatMap((thread): Remark | [] => {
      const { note, excerpt, replies } = thread
      // What marking holds for a note goes before what the file says: changed contents replace the
      // old ones, and a note deleted there is left out though the reader still reports it.
      const { isDeleted = false, contents = note.contents, replies: added = [] } = notes[note.key] ?? {}
      if (isDeleted) return []
      return {
        words: [contents, excerpt, ...replies.map(reply => reply.contents), wordsOf(added)].join('\n'),
        // Hands over all replies added so far with the new one at the end, not the new one alone.
        answer: reply => marking.changeNote(note, { replies: [...added, reply] }),
        remove: () => marking.deleteNotes(notesOfThread(thread)),
      }
    }),
    ...marks.flatMap(({ id, page: own, excerpt, note, replies = [] }): Remark | [] => {
      if (own !== page) return []
      return {
        words: [note, excerpt, wordsOf(replies)].join('\n'),
        // Without a text of its own, a mark has no note below which an answer could stand.
        answer: reply => marking.changeMark(id, note === '' ? { note: reply.text } : { replies: [...replies, reply] }),
        remove: () => marking.remove(id),
      }
    }),
    ...drawings.flatMap((drawing): Remark | [] => {
      if (drawing.kind !== 'note' || drawing.page !== page) return []
      const { id, text, replies = [] } = drawing
      return {
        words: [text, wordsOf(replies)].join('\n'),
        answer: reply => marking.changeDrawing(id, { replies: [...replies, reply] }),
        remove: () => marking.remove(id),
      }
    }),
  ]
}
