// What a cross-reference says: the number of its clause, the number of a note, or the words of a bookmark.

import { Fragment, type Node } from 'prosemirror-model'
import type { StoryKey } from '../../../../main/docx'
import type { ClauseNumbers } from '../../layout/numbers/clause-numbers'
import { noteNumbers } from '../../layout/numbers/note-numbers'
import { bookmarkPlaces, type BookmarkPlace } from '../../model/bookmarks'
import { markedPiece, unitText } from '../../records/bookmarks'
import { isDeleted } from '../../model/live-text'
import { inAllFields } from '../../model/once-per-node'
import { instructionOf, isLocked } from '../../records/field-xml'
import { runsOf, type PieceFields } from '../../records/runs'

export interface Reference {
  at: number
  fields: PieceFields
  /** The name of a bookmark. */
  target: string
  instruction: string
}

const SIMPLE_REFERENCE = /^(?:NOTE)?REF\s+(?:"([^"]+)"|([^\s\\]+))/

export const crossReferences = inAllFields((fields, at): Reference | undefined => {
  const { refField, refInstr = '', fieldXml } = fields
  const simple = fieldXml?.startsWith('<w:fldSimple') && !isLocked(fields) ? instructionOf(fields) : ''
  const [, quoted, plain] = SIMPLE_REFERENCE.exec(simple) ?? []
  const target = refField ?? quoted ?? plain
  return target ? { at, fields, target, instruction: refField === undefined ? simple : refInstr } : undefined
})

/** What other programs write for a clause that has lost its number. */
const NO_NUMBER = '0'

/** Nothing where the page cannot tell. */
export function referenceText(doc: Node, { at, target, instruction }: Reference, clauses: ClauseNumbers): string | undefined {
  const place = bookmarkPlaces(doc).get(target)
  if (!place) return undefined
  if (/\\p/.test(instruction)) return undefined
  if (/^\s*NOTEREF/.test(instruction)) return noteNumber(doc, place)
  const [, kind] = /\\([rnw])/.exec(instruction) ?? []
  // Some programs refer to a note in this way, too.
  if (!kind) return markedWords(place) ?? noteNumber(doc, place)
  // Other programs say so, too.
  if (!place.paragraph.attrs.list) return NO_NUMBER
  const number = clauses.at(doc, place.at + 1)
  const own = clauses.ownAt(doc, place.at + 1)
  if (kind === 'n') return own || undefined
  // Within the same clause, "(a)" is enough.
  const clause = number.slice(0, number.length - own.length)
  const isNear = kind === 'r' && clause !== '' && clauses.at(doc, Math.min(at, doc.content.size)).startsWith(clause)
  return (isNear ? own : number) || undefined
}

/** As they are read: what was deleted is no part of them. */
export function markedWords({ bookmark, paragraph }: Omit<BookmarkPlace, 'at'>): string | undefined {
  const units = unitText(runsOf(paragraph.content))
  const [from, to] = markedPiece(bookmark, units)
  let at = 0
  let words = ''
  paragraph.forEach(node => {
    const text = node.isText ? node.text! : unitText(runsOf(Fragment.from(node)))
    if (!isDeleted(node)) words += text.slice(Math.max(0, from - at), Math.max(0, to - at))
    at += text.length
  })
  return words.replaceAll('\ufffc', '') || undefined
}

function noteNumber(doc: Node, { bookmark, paragraph }: BookmarkPlace): string | undefined {
  const runs = runsOf(paragraph.content)
  const [from] = markedPiece(bookmark, unitText(runs))
  const index = runs.findIndex((run, at) => run.noteRef && unitText(runs.slice(0, at)).length >= from)
  const { kind, id } = runs[index]?.noteRef ?? {}
  return kind && noteNumbers(doc).get(`${kind}:${id}` as StoryKey)
}
