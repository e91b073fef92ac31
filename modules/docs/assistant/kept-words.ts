// Words that stay as they are, but look otherwise or get a footnote or a comment.

import type { Transaction } from 'prosemirror-state'
import type { ShownDocument } from '../records/messages'
import { commentOn } from '../editing/comments'
import { addNote, takesNotes } from '../editing/notes'
import { formatWords } from '../editing/text-format'
import { liveText } from '../model/live-text'
import { placesOf } from '../proofread/corrections'
import { NotFound, wordsAt, type FoundWords } from './find-words'
import { wordsIn, type ToldDocument } from './told-text'

export interface WordLook {
  bold?: boolean
  italic?: boolean
  underline?: boolean
}

/** Everything else would get into the file as the model has written it. */
const LOOKS: ReadonlySet<string> = new Set<keyof WordLook>(['bold', 'italic', 'underline'])

/** As the model gives it. */
export interface Kept {
  look?: WordLook | undefined
  footnote?: string | undefined
  comment?: string | undefined
}

/** Answers those that have changed. */
export function changeKept(
  tr: Transaction,
  { view, shown }: ToldDocument & { shown: Pick<ShownDocument, 'styles'> },
  found: readonly FoundWords[],
  { look, footnote, comment }: Kept,
  author: string,
): FoundWords[] {
  // This check comes before any step is added, so one unknown field refuses the whole change: {
  // bold: true, color: "red" } leaves ["color"] and throws.
  const others = Object.keys(look ?? {}).filter(field => !LOOKS.has(field))
  if (others.length > 0) {
    throw new NotFound(`"look" only has ${[...LOOKS].join(', ')}, and ${others.join(', ')} cannot be changed. Tell the user so`)
  }
  const { selection, doc } = view.state
  const places = found.map(one => {
    const { text, rangeOf } = liveText(one.node, wordsIn(doc))
    // Without a known start, the cursor's offset from this paragraph goes along to choose among
    // the places where the words occur.
    const start = one.start ?? wordsAt(selection.from - one.at, placesOf(text, one.old), one.old, rangeOf)
    const range = rangeOf(start, start + one.old.length)
    // These positions are not mapped through later steps of `tr`, so nothing below may shift the
    // text before them.
    return { one, from: one.at + range.from, to: one.at + range.to }
  })
  const changed = places.filter(({ from, to }) => {
    const { length } = tr.steps
    // A model may give "false" as a string, which would count as true by itself. Whatever does not
    // read "true" switches the look off.
    if (look) formatWords(tr, from, to, Object.fromEntries(Object.entries(look).map(([field, value]) => [field, String(value) === 'true'])))
    // Words that look so already add no step and drop out here.
    return tr.steps.length > length
  })
  // Of several paragraphs all have one comment, and the last one has the note.
  const [from, to] = [places[0]!.from, places.at(-1)!.to]
  if (comment?.trim()) {
    const signed = { author, date: new Date().toISOString() }
    const isOn = commentOn(tr, { from, to }, comment.trim(), { stored: shown.comments, author: () => signed })
    if (!isOn) throw new NotFound('headers, footers and text boxes have no comments')
  }
  if (footnote?.trim()) {
    // Resolved in `tr.doc`, not in the old document, so that the note takes on marks that were set
    // just above.
    const $end = tr.doc.resolve(to)
    if (!takesNotes($end)) throw new NotFound('headers, footers and notes have no footnotes')
    addNote(tr, to, 'footnote', shown, { marks: $end.marks(), words: footnote.trim() })
  }
  // A comment or footnote concerns the whole range, so all places count even if no look has
  // changed.
  return (comment?.trim() || footnote?.trim() ? places : changed).map(({ one }) => one)
}

/** Models write "**Rent**" for a bold "Rent". */
export function markedLook(written: string | undefined, old: string, plain: (text: string, old: string) => string): WordLook | undefined {
  // The marks have to enclose everything: "<p><strong>Rent</strong></p>" gives the tag "strong",
  // while "**Rent** is due" gives nothing.
  const [, stars, tag = ''] = /^(?:<p>)?(?:(\*\*)[^*]+\*\*|<(b|strong|i|em|u)>[^<]+<\/\2>)(?:<\/p>)?$/i.exec(written?.trim() ?? '') ?? []
  // "**Fee**" for "Rent" changes the words, so it is no mere look.
  if ((!stars && !tag) || plain(written!, old).trim() !== old.trim()) return undefined
  // After b, strong and u, only i and em are left.
  return stars || /^[bs]/i.test(tag) ? { bold: true } : /^u/i.test(tag) ? { underline: true } : { italic: true }
}
