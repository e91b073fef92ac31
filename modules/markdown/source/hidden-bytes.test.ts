/*
 * Opens documents with base64 pictures in them, changes them, and checks after each step which
 * ranges the field holds, by writing "…" in place of every one.
 */
import { EditorState } from '@codemirror/state'
import { expect, test } from 'vitest'
import { hiddenBytes } from './hidden-bytes'

test('the bytes of a picture in the text are hidden, wherever it is changed', () => {
  // 240 letters, well over the 64 from which they are hidden; the four of "AAAA" below stay as
  // they are.
  const bytes = 'iVBORw0KGgo='.repeat(20)
  const picture = `data:image/png;base64,${bytes}`
  const shown = (state: EditorState): string => {
    const places: [number, number][] = []
    state.field(hiddenBytes).between(0, state.doc.length, (from, to) => void places.push([from, to]))
    // From the last to the first: a replacement shortens the text, and would shift the places
    // still to come behind it.
    return places.toReversed().reduce((text, [from, to]) => `${text.slice(0, from)}…${text.slice(to)}`, state.doc.toString())
  }
  const opened = EditorState.create({ doc: `![](${picture}) text\n\n[a]: ${picture}\ndata:image/png;base64,AAAA`, extensions: hiddenBytes })
  expect(shown(opened)).toBe('![](data:image/png;base64,…) text\n\n[a]: data:image/png;base64,…\ndata:image/png;base64,AAAA')
  const typed = opened.update({ changes: { from: 0, insert: 'x ' } }).state
  expect(shown(typed)).toMatch(/^x !\[\]\(data:image\/png;base64,…\) text\n\n\[a\]: data:image\/png;base64,…\n/)
  const pasted = opened.update({ changes: { from: opened.doc.length, insert: `\n<img src="${picture}">\nend` } }).state
  expect(shown(pasted)).toMatch(/\n<img src="data:image\/png;base64,…">\nend$/)
  // What is no picture any more is text.
  const broken = opened.update({ changes: { from: 4, to: 8 } }).state
  // Without "data" the line matches no more, so its old range must go, though the bytes themselves
  // were not touched.
  expect(shown(broken)).toContain(`![](:image/png;base64,${bytes}) text`)
})
