import type { EditorView } from 'prosemirror-view'

/**
 * For 200 ms after the focus has come, the library takes a cursor at the start of the document for a mistake of the browser, and puts it back
 * to where it was. After a key it is none: the user has pressed Home. The library has no public way to say so.
 */
export function trustCursor(view: EditorView): void {
  const { input } = view as unknown as { input: { lastFocus: number } }
  input.lastFocus = 0
}
