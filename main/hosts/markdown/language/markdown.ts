// The Markdown that the editor knows: CommonMark with tables, footnotes, task lists and formulas; bare addresses are links.

import MarkdownItParser, { type MarkdownIt } from 'markdown-it'
import footnote from 'markdown-it-footnote'
import { formulas } from './formulas'
import { taskLists } from './task-lists'

export function createMarkdown(): MarkdownIt {
  const markdown = new MarkdownItParser({ html: true, linkify: true }).use(footnote).use(taskLists).use(formulas)
  markdown.linkify.set({ fuzzyLink: true })
  // Each reference to a note shows its number, the second no other than the first.
  markdown.renderer.rules.footnote_caption = (tokens, index) => `[${(tokens[index]!.meta as { id: number }).id + 1}]`
  return markdown
}
