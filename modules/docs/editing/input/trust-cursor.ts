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
 * On a busy computer a command can come before the library has heard what its user has just selected, and so can the words of dictation and
 * input methods, which need no key: where they are those that stand there already, they would be taken for the ones behind the cursor, and a
 * bookmark would stay with them. So it hears of that now as it will from the browser.
 */
export function readCursor({ composing, dom }: EditorView): void {
  if (!composing) dom.ownerDocument.dispatchEvent(new Event('selectionchange'))
}
