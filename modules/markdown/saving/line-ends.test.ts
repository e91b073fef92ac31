import { EditorState, type ChangeSpec } from '@codemirror/state'
import { expect, test } from 'vitest'
import { LINE_ENDS, lineEndsOf, writtenText } from './line-ends'

test('every line that nobody has joined with the next keeps its end, and new ones have the usual', () => {
  const file = 'one\r\ntwo\nthree\r\nfour\rfive\r\n'
  for (const [changes, text] of [
    [[], file],
    // Typed at the end of "two", and a line below it.
    [{ from: 7, insert: '!' }, file.replace('two', 'two!')],
    [{ from: 7, insert: '\nnew' }, file.replace('two', 'two\r\nnew')],
    [{ from: 8, insert: 'new\n' }, file.replace('three', 'new\r\nthree')],
    // "two" and "three" become one line, and "three" goes.
    [{ from: 7, to: 8 }, file.replace('two\n', 'two')],
    [{ from: 8, to: 14 }, file.replace('three\r\n', '')],
    [{ from: 0, to: 24, insert: 'a\nb' }, 'a\r\nb'],
  ] satisfies [ChangeSpec, string][]) {
    const opened = EditorState.create({ doc: file, extensions: LINE_ENDS }).update({ effects: lineEndsOf(file) }).state
    expect(writtenText(opened.update({ changes }).state)).toBe(text)
  }
})
