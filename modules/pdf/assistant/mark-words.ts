/*
 * Offers the assistant a tool that marks quoted words of one page. A run turns the told page
 * number into an index, reads the text shown there, finds the one place where the quote stands,
 * and adds a mark for that range through the running answer. A quote that is missing or stands
 * several times throws in findQuoted, before anything is changed.
 */
import type { AssistantTool } from '../../assistant'
import { markText, type Mark, type MarkKind } from '../marking/marks'
import { readShown } from '../in-place/read-shown'
import { colorFor } from '../selection/mark-selected'
import { findQuoted } from './found-words'
import { PAGE, type ToolContext } from './tool-context'

const KINDS: readonly MarkKind[] = ['highlight', 'underline', 'strikeout']

export function markWordsTool({ answer, desk, t }: ToolContext): AssistantTool {
  return {
    name: 'mark_words',
    label: t('changingDocument'),
    description: 'Marks words of a page, and puts a comment beside them if there is one. The words themselves stay.',
    inputSchema: {
      type: 'object',
      properties: {
        page: PAGE,
        words: { type: 'string', description: 'As they stand there' },
        kind: { type: 'string', enum: KINDS, description: 'Without it they are highlighted' },
        comment: { type: 'string' },
      },
      required: ['page', 'words'],
    },
    async run({ page, words, kind: wanted = 'highlight', comment = '' }) {
      const index = answer.page(Number(page))
      const kind = wanted as MarkKind
      const text = await readShown(desk, index)
      const { start, end } = findQuoted([text], one => one.text, String(words), `on page ${String(page)}`)
      const look = { kind, color: colorFor(desk, kind), author: t('assistant') }
      // Trimmed, so that a comment of nothing but blanks counts as none: the empty note then also
      // leaves the last part of the message below out.
      const mark: Mark = { ...markText(text, { page: index, start, end }, look), note: String(comment).trim() }
      await answer.change([index], () => desk.marking.addMarks(mark))
      return `"${mark.excerpt}" is marked${mark.note && ', with the comment beside it'}`
    },
  }
}
