// The texts of notes, with their authors.

import { element, elementsOf, firstElement, rawAttr, rootStartTag, setAttrs, startTagOf } from '../../../office-graphics/markup'
import { SHEET_NS, XML_DECLARATION } from '../../../office-graphics/package'
import { decodeXmlEntities, escapeXmlText } from '../../../office-graphics/xml'
import type { WorkbookNoteState } from '../../contract'
import { decodeCellText, escapeCellText, toA1Address } from '../../package'

export type Note = WorkbookNoteState['notes'][number]

/** A note that says what it said in the stored part keeps its look. */
export function commentsPartXml(notes: readonly Note[], stored = ''): string {
  const old = storedNotes(stored)
  const authors = new Map<string, number>()
  const comments = notes.map(({ row, column, author, text }) => {
    if (!authors.has(author)) authors.set(author, authors.size)
    const [ref, authorId] = [toA1Address(row, column), authors.get(author)]
    const known = old.get(ref)
    if (known?.author === author && known.text === text) return setAttrs(known.xml, { authorId })
    const content = `<text><t xml:space="preserve">${escapeCellText(text)}</t></text>`
    return element('comment', { ref, authorId }, content)
  })
  const names = Array.from(authors.keys(), author => `<author>${escapeXmlText(author)}</author>`)
  const startTag = rootStartTag(stored, 'comments', { xmlns: SHEET_NS })
  return `${XML_DECLARATION}\n${startTag}<authors>${names.join('')}</authors><commentList>${comments.join('')}</commentList></comments>`
}

function storedNotes(part: string): Map<string | undefined, { xml: string; author: string | undefined; text: string }> {
  const authors = elementsOf(part, 'author').map(contentOf)
  return new Map(
    elementsOf(part, 'comment').map(xml => {
      const tag = startTagOf(xml)
      const text = elementsOf(firstElement(xml, 'text') ?? '', 't').map(contentOf)
      return [rawAttr(tag, 'ref'), { xml, author: authors[Number(rawAttr(tag, 'authorId'))], text: decodeCellText(text.join('')) }]
    }),
  )
}

function contentOf(element: string): string {
  return decodeXmlEntities(element.replaceAll(/<[^>]*>/g, ''))
}
