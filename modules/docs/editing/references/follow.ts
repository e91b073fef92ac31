// Cross-references follow their clause at once, and say so when it is gone. One that says something else than the page would is left alone
// until its clause changes.

import type { Node } from 'prosemirror-model'
import { Plugin } from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'
import type { ClauseNumbers } from '../../layout/numbers/clause-numbers'
import { noteNumbers } from '../../layout/numbers/note-numbers'
import { changedRange } from '../../layout/touched-range'
import { bookmarkPlaces } from '../../model/bookmarks'
import { withText } from '../../records/field-xml'
import { crossReferences, referenceText, type Reference } from './reference-text'

/** `lost` is what stands in the place of one whose clause is gone, as in other programs. */
export function followReferences(clauses: ClauseNumbers, lost: () => string): Plugin {
  return new Plugin({
    appendTransaction(transactions, { doc: before }, { doc, tr }) {
      if (!transactions.some(({ docChanged }) => docChanged)) return null
      // One document after the other: the numbers of its lists are counted when the first of its references asks.
      const [oldPlaces, places] = [bookmarkPlaces(before), bookmarkPlaces(doc)]
      const others = touchedReferences(before, doc, clauses).flatMap(reference => {
        const { target } = reference
        const isLost = oldPlaces.has(target) && !places.has(target)
        const text = isLost ? lost() : referenceText(doc, reference, clauses)
        return text === undefined || text === reference.fields.text ? [] : { ...reference, text }
      })
      for (const { text, ...reference } of others) {
        const { at, fields } = reference
        const old = referenceText(before, { ...reference, at: Math.min(at, before.content.size) }, clauses)
        if (text !== old) tr.setNodeAttribute(at, 'fields', withText(fields, text))
      }
      return tr.docChanged ? tr : null
    },
  })
}

/** Also when `renumber` changes how the document counts. Undoing that does the same again, so this is no step of its own. */
export function followNewNumbers(view: EditorView, clauses: ClauseNumbers, renumber: () => void): void {
  const textOf = (reference: Reference): string | undefined => referenceText(view.state.doc, reference, clauses)
  const followed = crossReferences(view.state.doc).filter(reference => textOf(reference) === reference.fields.text)
  renumber()
  const { tr } = view.state
  for (const reference of followed) {
    const { at, fields } = reference
    const text = textOf(reference)
    if (text !== undefined && text !== fields.text) tr.setNodeAttribute(at, 'fields', withText(fields, text))
  }
  if (tr.docChanged) view.dispatch(tr.setMeta('addToHistory', false))
}

/** Those that may say something else now: the numbers have changed, or the text that they name or stand in. */
function touchedReferences(before: Node, doc: Node, clauses: ClauseNumbers): readonly Reference[] {
  const references = crossReferences(doc)
  if (references.length === 0) return references
  const [oldClauses, oldNotes] = [clauses.of(before), noteNumbers(before)]
  if (oldClauses !== clauses.of(doc) || oldNotes !== noteNumbers(doc)) return references
  const changed = changedRange(before, doc)
  if (!changed) return []
  const isOutside = (at: number): boolean => at < changed.from || at >= changed.to
  const [oldPlaces, places] = [bookmarkPlaces(before), bookmarkPlaces(doc)]
  return references.filter(({ at, target }) => {
    const place = places.get(target)
    return place ? !(place.paragraph === oldPlaces.get(target)?.paragraph && isOutside(place.at) && isOutside(at)) : oldPlaces.has(target)
  })
}
