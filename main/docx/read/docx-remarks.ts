// What stands beside the text of a document: its notes, what others have said to it, and what is still to be decided.

import type { DocRun, ParsedDocx } from '../model'
import { documentText } from './docx-to-text'
import { parseDocx } from './parse-docx'

/** The text with marks of its structure, and all of that below it. */
export async function annotatedText(bytes: Uint8Array): Promise<string> {
  const document = await parseDocx(bytes)
  const remarks = [
    section(
      'Notes',
      [...document.footnotes, ...document.endnotes].flatMap(({ text }) => (text.trim() ? text.trim() : [])),
    ),
    section('Tracked changes, which the text has as if they were accepted', changesIn(document)),
    section('Comments', commentsIn(document)),
  ]
  return [documentText(document), ...remarks].filter(Boolean).join('\n\n')
}

function section(title: string, lines: readonly string[]): string {
  return lines.length > 0 ? [`${title}:`, ...lines.map(line => `- ${line}`)].join('\n') : ''
}

function commentsIn({ comments }: ParsedDocx): string[] {
  return comments
    .filter(({ parentId }) => parentId === undefined)
    .map(comment => {
      const said = [comment, ...comments.filter(({ parentId }) => parentId === comment.id)]
      return `${said.map(({ author, text }) => `${author}: ${text}`).join(' — ')}${comment.done ? ' (done)' : ''}`
    })
}

/** Words of one author that stand together are one change. */
function changesIn({ blocks }: ParsedDocx): string[] {
  return blocks.flatMap(block => {
    const changes: { by: string; kind: 'added' | 'deleted'; text: string }[] = []
    let isOpen = false
    for (const run of 'runs' in block ? (block.runs as readonly DocRun[]) : []) {
      const info = run.del ?? run.ins
      const last = changes.at(-1)
      const kind = run.del ? 'deleted' : 'added'
      const by = info && [info.author || 'Somebody', info.date?.slice(0, 10)].filter(Boolean).join(', ')
      if (by && isOpen && last?.by === by && last.kind === kind) last.text += run.text
      else if (by && run.text) changes.push({ by, kind, text: run.text })
      isOpen = by !== undefined
    }
    return changes.map(({ by, kind, text }) => `${by}: ${kind} "${text}"`)
  })
}
