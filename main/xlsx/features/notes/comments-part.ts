// The texts of notes, with their authors.

import { element } from '../../../office-graphics/markup'
import { SHEET_NS, XML_DECLARATION } from '../../../office-graphics/package'
import { escapeXmlText } from '../../../office-graphics/xml'
import type { WorkbookNoteState } from '../../contract'
import { escapeCellText, toA1Address } from '../../package'

export type Note = WorkbookNoteState['notes'][number]

export function commentsPartXml(notes: readonly Note[]): string {
  const authors = new Map<string, number>()
  const comments = notes.map(({ row, column, author, text }) => {
    if (!authors.has(author)) authors.set(author, authors.size)
    const content = `<text><t xml:space="preserve">${escapeCellText(text)}</t></text>`
    return element('comment', { ref: toA1Address(row, column), authorId: authors.get(author) }, content)
  })
  const names = Array.from(authors.keys(), author => `<author>${escapeXmlText(author)}</author>`)
  return (
    `${XML_DECLARATION}\n<comments xmlns="${SHEET_NS}"><authors>${names.join('')}</authors>` +
    `<commentList>${comments.join('')}</commentList></comments>`
  )
}
