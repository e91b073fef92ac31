// What the editor knows of its text while it is written: for its colours, and for the keys in lists.

import { markdown, markdownLanguage } from '@codemirror/lang-markdown'

/** Every key in a paragraph has all of it read again; one of 1 MB would take longer than a second. */
const MAX_READ_PARAGRAPH = 50_000

export const readMarkdown = markdown({
  base: markdownLanguage,
  addKeymap: false,
  extensions: {
    parseBlock: [
      {
        name: 'LongParagraph',
        leaf: () => ({
          nextLine: () => false,
          finish(context, leaf) {
            const { start, content } = leaf
            if (content.length <= MAX_READ_PARAGRAPH) return false
            context.addLeafElement(leaf, context.elt('Paragraph', start, start + content.length))
            return true
          },
        }),
      },
    ],
  },
})
