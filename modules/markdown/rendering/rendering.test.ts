/*
 * Checks the Markdown output, the word count, and that applying block changes one after another
 * leads to the same blocks as rendering the final text at once. The tests of changes keep their
 * own list of blocks, as the page does, and splice each BlockChange into it. A limit of 0 for
 * short texts makes even these small ones take the path for long texts.
 */
import { ChangeSet, Text } from '@codemirror/state'
import { describe, expect, test } from 'vitest'
import { numbersFrom } from '../../../test/fakes/random-numbers'
import { countWords } from './blocks'
import { createMarkdown } from '../../../main/hosts/markdown/language'
import { RenderedDocument, type BlockChange } from './rendered-document'

const markdown = createMarkdown()
const render = (text: string): string => markdown.render(text)

test('task lists, formulas and notes', () => {
  for (const [text, part] of [
    ['- [x] done', '<li class="task"><input checked="" disabled="" type="checkbox"> done</li>'],
    ['- [x](y)', '<a href="y">'],
    ['A price of $5 and $6', '<p>A price of $5 and $6</p>'],
    ['From $5 million to US$ 6 million', '<p>From $5 million to US$ 6 million</p>'],
    ['US$5 million, or as much in A$', '<p>US$5 million, or as much in A$</p>'],
    [String.raw`\$a$`, '<p>$a$</p>'],
    ['$a$b', '<math>'],
    ['a $x^2$ b', '<p>a <math>'],
    ['$$\nx\n$$\ny', 'display="block"'],
    ['$$\nx\n\n$$', '<p>$$<br>\nx</p>'],
    ['```math\nx\n```', 'display="block"'],
    [String.raw`$\nonsense{$`, '<code class="formula-error">'],
    [String.raw`$\href{javascript:x()}{y}$`, '<code class="formula-error">'],
    ['a[^1]\n\n[^1]: b', 'class="footnotes"'],
    ['a[^1] b[^1]\n\n[^1]: b', 'id="fnref1:1">[1]</a>'],
  ] as const)
    expect(render(text), text).toContain(part)
})

// In "it's a well-known 3.5% -- case" the apostrophe, hyphen and point join what stands on both
// sides, which leaves five words. Each Han character counts as one, and combining marks stay
// within their word.
test('words are counted in every script', () => {
  for (const [text, words] of [
    ["it's a well-known 3.5% -- case", 5],
    ['第一条', 3],
    ['सिविल प्रक्रिया', 2],
    ['', 0],
  ] as const)
    expect(countWords(text), text).toBe(words)
})

test('what stands above a long text comes and goes with its two lines, and nothing else is taken for it', () => {
  for (const [before, after] of [
    ['---\na: 1\nb:\n- 2\n- 3\n- 4\n', '---\nText'],
    ['Text\n\n---\na: 1', '\n---'],
    ['---\na: 1\nb: 2', '\n---\nText'],
  ] as const) {
    const text = Text.of(before.split('\n'))
    const rendered = new RenderedDocument(markdown, text, 0)
    const changed = rendered.renderAll().blocks
    // The insertion is at the very end but can change what the first lines mean, so `change` has
    // to notice this and render everything again.
    const { from, remove, blocks } = rendered.change(ChangeSet.of({ from: text.length, insert: after }, text.length))
    changed.splice(from, remove, ...blocks)
    expect(changed, before).toEqual(new RenderedDocument(markdown, Text.of((before + after).split('\n'))).renderAll().blocks)
  }
})

describe('a text changed at random shows the same as one rendered whole', () => {
  // None of these pieces can form what REACHES_FAR looks for, so partial rendering must be exact
  // after every edit. Those in `far` may leave it behind.
  const near = ['a', ' ', '\n', '\n\n', '# ', '- ', '  ', '> ', '```\n', '|', '|-|\n', '===\n', '    ', '**', '$$', '1. ', '\t']
  const far = ['[^1]', '[^1]: ', '[x]: y\n', '[x]', '<div>\n', '</div>\n']
  test.each([
    ['where all is local', near],
    ['where some of it reaches far', [...near, ...far]],
  ])('%s', (_, pieces) => {
    const random = numbersFrom(1)
    const piece = (): string => pieces[random(pieces.length)]!
    for (let round = 0; round < 40; round++) {
      let text = Text.of(Array.from({ length: 150 }, piece).join('').split('\n'))
      const rendered = new RenderedDocument(markdown, text, 0)
      const shown = [...rendered.renderAll().blocks]
      const apply = ({ from, remove, blocks }: BlockChange): void => void shown.splice(from, remove, ...blocks)
      for (let edit = 0; edit < 30; edit++) {
        const from = random(text.length + 1)
        // When `random(3)` gives 0, the edit also replaces some text, cut off at the end of the
        // document; otherwise it only inserts.
        const to = Math.min(text.length, from + (random(3) === 0 ? random(20) : 0))
        const changes = ChangeSet.of({ from, to, insert: piece() }, text.length)
        text = changes.apply(text)
        apply(rendered.change(changes))
        // Unless the document is behind, a full rendering must find no difference, so its empty
        // change need not be applied to `shown`. When it is behind, it catches up only now and
        // then, so that several late edits pile up.
        if (pieces === near || !rendered.isBehind) expect(rendered.renderAll(), text.toString()).toMatchObject({ remove: 0, blocks: [] })
        else if (random(4) === 0) apply(rendered.renderAll())
      }
      // The last edits may have left it behind; without this the comparison with a fresh document
      // would not be fair.
      apply(rendered.renderAll())
      expect(shown).toEqual(new RenderedDocument(markdown, text).renderAll().blocks)
    }
  })
})
