// The texts of notes, with their authors.

import {
  element,
  elementsOf,
  findElements,
  rawAttr,
  rootStartTag,
  setAttrs,
  startTagOf,
  withEditedText,
  type TextPiece,
} from '../../../office-graphics/markup'
import { SHEET_NS, XML_DECLARATION } from '../../../office-graphics/package'
import { decodeXmlEntities, escapeXmlText } from '../../../office-graphics/xml'
import type { WorkbookNoteState } from '../../contract'
import { decodeCellText, escapeCellText, toA1Address } from '../../package'

export type Note = WorkbookNoteState['notes'][number]

/** Notes of the stored part keep their look, and so do the letters of one that somebody has written in. */
export function commentsPartXml(notes: readonly Note[], stored = ''): string {
  const old = storedNotes(stored)
  const authors = new Map<string, number>()
  const comments = notes.map(({ row, column, author, text }) => {
    // Numbers follow the first appearance in the list, so those in the stored part no longer hold
    // and kept notes get theirs set again below.
    if (!authors.has(author)) authors.set(author, authors.size)
    const [ref, authorId] = [toA1Address(row, column), authors.get(author)]
    const known = old.get(ref)
    // Stored markup is used again if the author is the same too. Otherwise, or when the edit
    // yields nothing, the note is built from plain text and loses its formatting.
    const edited = known?.author === author ? withEditedText(known.xml, known.pieces, text, textElement) : undefined
    return edited === undefined
      ? element('comment', { ref, authorId }, `<text>${textElement(text)}</text>`)
      : setAttrs(edited, { authorId })
  })
  const names = Array.from(authors.keys(), author => `<author>${escapeXmlText(author)}</author>`)
  // The stored start tag may declare prefixes that kept notes use, such as the one of "xr:uid".
  const startTag = rootStartTag(stored, 'comments', { xmlns: SHEET_NS })
  return `${XML_DECLARATION}\n${startTag}<authors>${names.join('')}</authors><commentList>${comments.join('')}</commentList></comments>`
}

function textElement(text: string): string {
  return `<t xml:space="preserve">${escapeCellText(text)}</t>`
}

interface StoredNote {
  xml: string
  author: string | undefined
  pieces: readonly TextPiece[]
}

function storedNotes(part: string): Map<string | undefined, StoredNote> {
  // An authorId is a position in this list, so its order must stay. A missing or wrong one gives
  // no author, and such a note is built anew.
  const authors = elementsOf(part, 'author').map(contentOf)
  return new Map(
    elementsOf(part, 'comment').map(xml => {
      const tag = startTagOf(xml)
      // Positions count from the start of this note, not of the part.
      const pieces = findElements(xml, 't').map(found => ({
        element: found,
        text: decodeCellText(contentOf(xml.slice(found.from, found.to))),
      }))
      return [rawAttr(tag, 'ref'), { xml, author: authors[Number(rawAttr(tag, 'authorId'))], pieces }]
    }),
  )
}

function contentOf(element: string): string {
  // Tags go before entities are decoded. The other way round, a written "&lt;b&gt;" would be taken
  // for a tag and lost.
  return decodeXmlEntities(element.replaceAll(/<[^>]*>/g, ''))
}
