/*
 * Parses whole documents with the extensions of the editor and compares the nodes found with the
 * expected source. One test collects the blocks directly under the document, the other the bold
 * words at any depth.
 */
import { ensureSyntaxTree } from '@codemirror/language'
import { EditorState } from '@codemirror/state'
import { expect, test } from 'vitest'
import { readMarkdown } from './read-markdown'

test('what stands above a note about it is no heading', () => {
  // The same dashes come twice: at the very start they enclose fields, but further down they are a
  // rule and the underline of a heading.
  const state = EditorState.create({ doc: '---\ntitle: A\ntags: b\n---\n# One\n\n---\nc: d\n---\n', extensions: readMarkdown })
  const blocks: string[] = []
  ensureSyntaxTree(state, state.doc.length, 10_000)!.iterate({
    enter({ name, from, to, node }) {
      if (node.parent?.name === 'Document') blocks.push(`${name} ${state.sliceDoc(from, to)}`)
    },
  })
  expect(blocks).toEqual(['FrontMatter ---\ntitle: A\ntags: b\n---', 'ATXHeading1 # One', 'HorizontalRule ---', 'SetextHeading2 c: d\n---'])
})

test('a paragraph that would take long at every key has no colours, and its neighbours keep theirs', () => {
  // 15 characters 10,000 times make 150,000, well above the 50,000 up to which a paragraph is read
  // for marks.
  const long = '**bold** words\n'.repeat(10_000)
  const state = EditorState.create({ doc: `**one**\n\n> ${long}\n**two** on __/__/____`, extensions: readMarkdown })
  const bold: string[] = []
  ensureSyntaxTree(state, state.doc.length, 10_000)!.iterate({
    enter({ name, from, to }) {
      if (name === 'StrongEmphasis') bold.push(state.sliceDoc(from, to))
    },
  })
  expect(bold).toEqual(['**one**', '**two**'])
})
