/*
 * Checks the formatting commands as text before and text after, with the selection written into
 * both. `run` turns the marked text into an editor state, gives the command that state and writes
 * the resulting state back in the same notation. The cases therefore pin down where the selection
 * ends up as well as what is written. A command that dispatches nothing shows up as unchanged
 * text.
 */
import { ensureSyntaxTree } from '@codemirror/language'
import { EditorSelection, EditorState, type StateCommand } from '@codemirror/state'
import { expect, test } from 'vitest'
import { endAddress, insertBlock, insertLink, setHeading, toggleQuote } from './formats'
import { toggleMark } from './marks'
import { readMarkdown } from './read-markdown'
import { toggleList } from './toggle-list'

/** "«" and "»" stand around the selection, "|" at a cursor. */
function run(command: StateCommand, marked: string): string {
  // Without "«" the first "|" is the cursor. A text with a table has other "|" signs, so its
  // cursor is written "«»", an empty selection.
  const isCursor = !marked.includes('«')
  const from = marked.indexOf(isCursor ? '|' : '«')
  // The "«" before it goes too, which moves the end by one: in "a «b» c" the signs stand at 2 and
  // 4, and the selection in "a b c" is 2 to 3.
  const to = isCursor ? from : marked.indexOf('»') - 1
  let state = EditorState.create({
    doc: marked.replace(isCursor ? '|' : /[«»]/g, ''),
    selection: EditorSelection.range(from, to),
    extensions: readMarkdown,
  })
  // On a busy machine the editor has not read all of it in its first moment.
  ensureSyntaxTree(state, state.doc.length, 10_000)
  // The finished tree is seen by `syntaxTree` only in a state made after the parse, so an empty
  // transaction makes one.
  state = state.update({}).state
  command({ state, dispatch: transaction => void (state = transaction.state) })
  // Only the main selection is written back, and without its direction. An empty one comes out as
  // "|", even where it went in as "«»".
  const { from: start, to: end } = state.selection.main
  const text = state.doc.toString()
  return start === end
    ? `${text.slice(0, start)}|${text.slice(start)}`
    : `${text.slice(0, start)}«${text.slice(start, end)}»${text.slice(end)}`
}

test('commands write their marks, and take them back when they are given again', () => {
  // Some cases look alike but differ in the tree or the signs: `endAddress` leaves "[0](x)" in
  // code alone because no link is there, and a heading swallows "- " but keeps "1. " as words. For
  // "see «this»" the link starts at 4, and its address is selected from 4 + 4 + 3 = 11.
  for (const [command, before, after] of [
    [toggleMark('**'), 'a «b» c', 'a **«b»** c'],
    [toggleMark('**'), 'a **«b»** c', 'a «b» c'],
    [toggleMark('*'), '**«b»**', '***«b»***'],
    [toggleMark('*'), '***«b»***', '**«b»**'],
    [toggleMark('`'), 'some wo|rd', 'some `wo|rd`'],
    [toggleMark('~~'), '|', '~~|~~'],
    [setHeading(2), '# ti|tle', '## ti|tle'],
    [setHeading(0), '## ti|tle', 'ti|tle'],
    [setHeading(1), '«a\n\nb»', '# «a\n\n# b»'],
    [setHeading(2), 'ti|tle\n===\ntext', '## ti|tle\ntext'],
    [setHeading(0), '«title\n---»', '«title»'],
    [toggleList('bullet'), '|', '- |'],
    [toggleList('number'), '«- a\n\n- b»', '«1. a\n\n2. b»'],
    [toggleList('task'), '- a|', '- [ ] a|'],
    [toggleList('bullet'), '- [ ] a|', '- a|'],
    [toggleList('task'), '## a|', '- [ ] a|'],
    [toggleMark('**'), '|- a b', '- **|a** b'],
    [toggleMark('**'), '|**a** b', '|a b'],
    [toggleMark('~~'), '|**a** b', '**~~|a~~** b'],
    [insertLink('text'), '|- a', '- [a](«https://»)'],
    [toggleMark('**'), '|# ', '# **|**'],
    [toggleList('bullet'), '  - a|', '  a|'],
    [toggleQuote, '> a|', 'a|'],
    [toggleQuote, '- a|', '> - a|'],
    [toggleQuote, '«a\n\nb»', '> «a\n>\n> b»'],
    [toggleQuote, '«> a\n>\n> b»', '«a\n\nb»'],
    [setHeading(2), '- a|', '## a|'],
    [setHeading(2), '1. a|', '## 1. a|'],
    [setHeading(2), '> a|', '> ## a|'],
    [setHeading(0), '> ## a|', '> a|'],
    [toggleList('number'), '> - a|', '> 1. a|'],
    [toggleList('bullet'), '> - a|', '> a|'],
    [insertLink('text'), 'see «this»', 'see [this](«https://»)'],
    [insertLink('text'), '«https://x.example»', '[«text»](https://x.example)'],
    [insertLink('text'), 'see thi|s', 'see [this](«https://»)'],
    [insertLink('text'), '|', '[«text»](https://)'],
    [insertLink('text'), '«- a \n\nb»', '- [a](«https://») \n\nb'],
    [insertLink('text'), 'see [th|is](x.md)', 'see [this](«x.md»)'],
    [endAddress, 'see [this](https://a.example|) now', 'see [this](https://a.example)| now'],
    [endAddress, '[th|is](a.md)', '[th|is](a.md)'],
    [endAddress, '`list[0](x|)`', '`list[0](x|)`'],
    [insertBlock('```\n\0\0\n```'), 'a\n«b»', 'a\n\n```\n«b»\n```\n'],
    [insertBlock('---'), 'a|b', 'a\n\n---\n\n|b'],
    [insertBlock('---'), '| «»a |\n|---|\n| 1 |\n\nb', '| a |\n|---|\n| 1 |\n\n---\n|\n\nb'],
    [insertBlock('{\0\0}'), '```\na|\n```', '```\na\n```\n\n{|}\n'],
    [insertBlock('{}'), 'a|', 'a\n\n{}\n|'],
    [insertBlock('---'), '«a\n\nb»', 'a\n\nb\n\n---\n|'],
    [insertBlock('| a |\n|---|', true), 'The «old» fees', 'The \n\n| a |\n|---|\n\n| fees'],
    [insertBlock('| a |\n|---|', true), '«old»\nfees', '| a |\n|---|\n|\nfees'],
  ] as const)
    expect(run(command, before), before).toBe(after)
})

test('what belongs to an item goes on belonging to it', () => {
  // "1. " is one column wider than "- ", so what hangs below an item moves along: "more" goes from
  // two spaces to three, or it would no longer line up with the item's words. Nested points count
  // from 1 on their own, and items outside the selection keep their sign. A quote inside an item
  // starts at the item's column, not at the start of the line.
  for (const [command, before, after] of [
    [toggleList('number'), '«- a\n  more\n  - b\n  - c\n- d»', '«1. a\n   more\n   1. b\n   2. c\n2. d»'],
    [toggleList('bullet'), '1. a|\n\n   text\n   1. b\n2. c', '- a|\n\n  text\n  1. b\n2. c'],
    [toggleList('bullet'), '«- a\n  - b»', '«a\nb»'],
    [toggleList('number'), '1. a\n   - b\n\nc|', '1. a\n   - b\n\n2. c|'],
    [toggleQuote, '«- a\n  - b\n    - c»', '> «- a\n>   - b\n>     - c»'],
    [toggleQuote, '- a\n  b|', '- a\n  > b|'],
  ] as const)
    expect(run(command, before), before).toBe(after)
})

test('lines beside a list or a quote are no part of it', () => {
  // Markdown takes a plain line right below a point or a quote as its continuation, so an empty
  // line has to part them. Within a quote that line needs its own ">", or the quote would end
  // there. Above "> b" none is needed, since a quote may follow a paragraph directly.
  for (const [command, before, after] of [
    [toggleList('bullet'), 'a|\nb', '- a|\n\nb'],
    [toggleList('number'), '1. a\n2. b|\n3. c', '1. a\n\nb|\n\n3. c'],
    [toggleList('bullet'), '> - a\n> - b|', '> - a\n>\n> b|'],
    [toggleQuote, 'a\nb|\nc', 'a\n> b|\n\nc'],
    [toggleQuote, '> a\n> b|', '> a\n\nb|'],
  ] as const)
    expect(run(command, before), before).toBe(after)
})

test('a table stays whole', () => {
  const table = '| «»a |\n|---|\n| 1 |'
  // A sign in front of a row would break the table, so these commands leave it as it is; only the
  // notation of the cursor differs.
  for (const command of [setHeading(1), toggleList('bullet')]) expect(run(command, table)).toBe('| |a |\n|---|\n| 1 |')
  // The cursor is in the first row, but `toggleQuote` widens its range to the first and last line
  // of the table, so all three get the sign.
  expect(run(toggleQuote, table)).toBe('> | |a |\n> |---|\n> | 1 |')
  expect(run(toggleQuote, '> | «»a |\n> |---|\n> | 1 |')).toBe('| |a |\n|---|\n| 1 |')
})

test('marks of one kind never stand in each other', () => {
  const bold = toggleMark('**')
  // Marks that touch or overlap the selection merge with it, and taking them from the middle
  // splits them: "**the «client» pays**" leaves two bold parts. Spaces stay outside, because "**"
  // next to a space on its inner side does not open or close anything. Each line and each table
  // cell gets its own pair, since marks cannot reach across blocks or cells. With the cursor at
  // the end of a marked word, the command steps over the closing sign instead of writing.
  for (const [command, before, after] of [
    [bold, '**very important|**', '**very important**|'],
    [bold, '**important |** x', '**important** | x'],
    [toggleMark('*'), '***both|***', '***both*|**'],
    [bold, '***both*|**', '***both***|'],
    [bold, '**|**', '|'],
    [bold, 'The «**client** pays»', 'The **«client pays»**'],
    [bold, '«The client »pays', '**«The client»** pays'],
    [bold, '«**client**»', '«client»'],
    [bold, '**the «client» pays**', '**the** «client» **pays**'],
    [bold, '**the cli|ent**', '**the** cli|ent'],
    [bold, '**a** «b»', '**a «b»**'],
    [bold, '«- a\n\n1. b»', '- **«a**\n\n1. **b»**'],
    [bold, '«| Sum | 5 |\n|---|--:|»', '| **«Sum** | **5»** |\n|---|--:|'],
    [toggleMark('~~'), '**«a**\n**b»**', '**~~«a~~**\n**~~b»~~**'],
    [toggleMark('`'), '«**a**»', '**`«a»`**'],
    [bold, '~~«a~~\nb»', '~~**«a**~~\n**b»**'],
    [toggleMark('*'), '* «a 2 * 3»', '* *«a 2 * 3»*'],
  ] as const)
    expect(run(command, before), before).toBe(after)
})
