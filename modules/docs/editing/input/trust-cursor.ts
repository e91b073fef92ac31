import type { EditorView } from 'prosemirror-view'

/**
 * For 200 ms after the focus has come, the library takes a cursor at the start of the document for a mistake of the browser, and puts it back
 * to where it was. After a key it is none: the user has pressed Home. The library has no public way to say so.
 */
export function trustCursor(view: EditorView): void {
  const { input } = view as unknown as { input: { lastFocus: number } }
  input.lastFocus = 0
}

/**
 * Dictation and input methods write without a key, perhaps before the library has heard where the cursor went. Where the new words are those
 * that stand there already, they would be taken for the ones behind the cursor, and a bookmark would stay with them. So it hears of that now
 * as it will from the browser.
 */
export function readCursor({ composing, dom }: EditorView): void {
  if (!composing) dom.ownerDocument.dispatchEvent(new Event('selectionchange'))
}
