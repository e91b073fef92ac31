// The specification's own examples, and texts that were made to keep a renderer busy.

import { describe, expect, test } from 'vitest'
import { createMarkdown } from '../../main/hosts/markdown/language'
import { corpusFiles, readCorpusFile } from './files'

/** The examples take "<Warning>" for HTML and "3*5*2" for italic, and make one line of several. */
const markdown = createMarkdown().disable(['blank_to_fill', 'plain_signs', 'line-breaks'])
const read = (file: string): string => new TextDecoder().decode(readCorpusFile('markdown', file))

describe('the CommonMark examples render as they say', () => {
  const EXAMPLE = /^`{32} example.*\n([^]*?)^\.\n([^]*?)^`{32}$/gm
  for (const file of corpusFiles('markdown', /^commonmark-spec\.txt$/)) {
    test(file, () => {
      const examples = [...read(file).matchAll(EXAMPLE)].map(([, source, html]) => [source!, html!].map(part => part.replaceAll('→', '\t')))
      expect(examples.length).toBeGreaterThan(600)
      for (const [source, html] of examples) expect(plain(markdown.render(source!)), source).toBe(plain(html!))
    })
  }
})

/** Bare addresses are links here, void elements have no slash, and an empty quote has no line break. */
function plain(html: string): string {
  return html
    .replaceAll(' />', '>')
    .replaceAll('<blockquote></blockquote>', '<blockquote>\n</blockquote>')
    .replace(/<a href="(?:https?:\/\/|mailto:)?([^"]*)">\1<\/a>/g, '$1')
}

// This takes less than a second. Whoever tries all ways to read them does not come to an end.
describe('hostile texts are rendered in time', () => {
  test.each(corpusFiles('markdown', /^broken\//))('%s', file => void markdown.render(read(file).repeat(1_000)))
})
