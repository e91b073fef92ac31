// Lines of a text stay lines: whoever writes an address into a note does not end each one with two blanks.

import type { MarkdownIt } from 'markdown-it'

const LINE_TAG = /^<br[\s/>]/i

export function lineBreaks(markdown: MarkdownIt): void {
  markdown.core.ruler.after('inline', 'line-breaks', ({ tokens }) => {
    for (const token of tokens) {
      // A line that ends with a tag for that ends once.
      const children = token.children?.filter(
        ({ type, content }, index, all) => type !== 'html_inline' || !LINE_TAG.test(content) || all[index + 1]?.type !== 'softbreak',
      )
      if (!children) continue
      for (const child of children) if (child.type === 'softbreak') Object.assign(child, { type: 'hardbreak', tag: 'br' })
      token.children = children
    }
  })
}
