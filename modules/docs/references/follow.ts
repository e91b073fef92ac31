// Cross-references follow their clause at once. One that says something else than the page would is left alone until its clause changes.

import type { Node } from 'prosemirror-model'
import { Plugin } from 'prosemirror-state'
import type { ClauseNumbers } from '../layout/clause-numbers'
import type { PieceFields } from '../model/runs'
import { crossReferences, referenceText } from './reference-text'

export function followReferences(clauses: ClauseNumbers): Plugin {
  return new Plugin({
    appendTransaction(transactions, { doc: before }, { doc, tr }) {
      if (!transactions.some(({ docChanged }) => docChanged)) return null
      for (const reference of crossReferences(doc)) {
        const { at, fields } = reference
        const text = referenceText(doc, reference, clauses)
        if (text === undefined || text === fields.text || text === oldText(before, reference, clauses)) continue
        tr.setNodeAttribute(at, 'fields', { ...fields, text } satisfies PieceFields)
      }
      return tr.docChanged ? tr : null
    },
  })
}

function oldText(before: Node, reference: { at: number; fields: PieceFields & { refField: string } }, clauses: ClauseNumbers) {
  return referenceText(before, { ...reference, at: Math.min(reference.at, before.content.size) }, clauses)
}
