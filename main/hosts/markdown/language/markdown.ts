// The Markdown that the editor knows: CommonMark with tables, footnotes, task lists and formulas; bare addresses are links, and lines stay lines.

import MarkdownItParser, { type MarkdownIt } from 'markdown-it'
import footnote from 'markdown-it-footnote'
import { blanksToFill } from './blanks-to-fill'
import { formulas } from './formulas'
import { frontMatter } from './front-matter'
import { lineBreaks } from './line-breaks'
import { plainSigns } from './plain-signs'
import { taskLists } from './task-lists'

/** Whoever writes "see notes.md" means a file, and no website of that country, which anybody can have. */
const NOTES_NAME = /^(?!www\.)[^/]+\.md(?:#.*)?$/i

export function createMarkdown(): MarkdownIt {
  const markdown = new MarkdownItParser({ html: true, linkify: true })
    .use(footnote)
    .use(taskLists)
    .use(lineBreaks)
    .use(formulas)
    .use(frontMatter)
    .use(blanksToFill)
    .use(plainSigns)
  markdown.linkify.set({ fuzzyLink: true })
  const findLinks = markdown.linkify.match.bind(markdown.linkify)
  markdown.linkify.match = written => findLinks(written)?.filter(({ schema, text }) => schema !== '' || !NOTES_NAME.test(text)) ?? null
  const normalize = markdown.normalizeLink.bind(markdown)
  markdown.normalizeLink = address => normalize(/^www\.[^/]+\./i.test(address) ? `http://${address}` : address)
  // Each reference to a note shows its number, the second no other than the first.
  markdown.renderer.rules.footnote_caption = (tokens, index) => `[${(tokens[index]!.meta as { id: number }).id + 1}]`
  return markdown
}
