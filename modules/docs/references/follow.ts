// Cross-references follow their clause at once. One that says something else than the page would is left alone until its clause changes.

import { Plugin } from 'prosemirror-state'
import type { ClauseNumbers } from '../layout/clause-numbers'
import type { PieceFields } from '../model/runs'
import { crossReferences, referenceText } from './reference-text'

export function followReferences(clauses: ClauseNumbers): Plugin {
  return new Plugin({
    appendTransaction(transactions, { doc: before }, { doc, tr }) {
      if (!transactions.some(({ docChanged }) => docChanged)) return null
      // One document after the other: the numbers of its lists are counted when the first of its references asks.
      const others = crossReferences(doc).flatMap(reference => {
        const text = referenceText(doc, reference, clauses)
        return text === undefined || text === reference.fields.text ? [] : { ...reference, text }
      })
      for (const { at, fields, text } of others) {
        const old = referenceText(before, { at: Math.min(at, before.content.size), fields }, clauses)
        if (text !== old) tr.setNodeAttribute(at, 'fields', { ...fields, text } satisfies PieceFields)
      }
      return tr.docChanged ? tr : null
    },
  })
}
