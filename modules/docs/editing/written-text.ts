// Texts that the assistant writes as HTML, read as pasted ones are.

import { DOMParser as DocumentParser, type Fragment } from 'prosemirror-model'
import type { EditorView } from 'prosemirror-view'
import { bodyOf } from '../model/stories'

/** A document that begins with it has nothing before it, so there is nothing to undo. */
export function fillDocument(view: EditorView, html: string): void {
  const { tr, doc } = view.state
  view.dispatch(tr.replaceWith(0, bodyOf(doc).content.size, readWritten(view, html)).setMeta('addToHistory', false))
}

export function readWritten(view: EditorView, html: string): Fragment {
  let readable = html
  view.someProp('transformPastedHTML', read => {
    readable = read(readable, view)
  })
  const { body } = new DOMParser().parseFromString(readable, 'text/html')
  return DocumentParser.fromSchema(view.state.schema).parse(body, { preserveWhitespace: 'full' }).content
}
