// A text that the assistant wrote takes the place of the blank document's one empty paragraph.

import { DOMParser as DocumentParser } from 'prosemirror-model'
import type { EditorView } from 'prosemirror-view'
import { bodyOf } from '../model/stories'

/** Read as pasted text is. Nothing was there before it, so there is nothing to undo. */
export function fillDocument(view: EditorView, html: string): void {
  let readable = html
  view.someProp('transformPastedHTML', read => {
    readable = read(readable, view)
  })
  const { body } = new DOMParser().parseFromString(readable, 'text/html')
  const { tr, doc, schema } = view.state
  const text = DocumentParser.fromSchema(schema).parse(body, { preserveWhitespace: 'full' })
  view.dispatch(tr.replaceWith(0, bodyOf(doc).content.size, text.content).setMeta('addToHistory', false))
}
