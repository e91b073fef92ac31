// What the editor knows of its text while it is written: for its colours, and for the keys in lists.

import { markdown, markdownLanguage } from '@codemirror/lang-markdown'
import { ensureSyntaxTree, syntaxTree } from '@codemirror/language'
import type { StateCommand } from '@codemirror/state'
import { tags } from '@lezer/highlight'
import { beginsFront, endsFront, isFrontField, plainSignsAt } from '../../../main/hosts/markdown/language'

/** Every key in a paragraph has all of it read again; one of 1 MB would take longer than a second. */
const MAX_READ_PARAGRAPH = 50_000

/** Below the cursor, where the items of a list are numbered anew. */
const READ_BELOW = 10_000
const MOST_READ_MS = 500

/** For a key that does what the text around it means: on a busy machine the editor is behind whoever writes, and has not read that yet. */
export function whenRead(command: StateCommand): StateCommand {
  return target => {
    const { state, dispatch } = target
    const tree = ensureSyntaxTree(state, Math.min(state.selection.main.to + READ_BELOW, state.doc.length), MOST_READ_MS)
    // Only the next state has it.
    if (tree && tree !== syntaxTree(state)) dispatch(state.update({}))
    return command(target)
  }
}

export const readMarkdown = markdown({
  base: markdownLanguage,
  addKeymap: false,
  extensions: {
    defineNodes: [{ name: 'FrontMatter', block: true, style: tags.meta }],
    parseInline: [
      {
        name: 'PlainSigns',
        before: 'Emphasis',
        parse({ text, offset }, _, position) {
          const length = plainSignsAt(text, position - offset)
          return length > 0 ? position + length : -1
        },
      },
    ],
    parseBlock: [
      {
        name: 'FrontMatter',
        before: 'HorizontalRule',
        // Nobody can look further ahead than a line here: two lines of dashes that hold a text after all have its first fields in grey.
        parse(context, line) {
          if (context.lineStart > 0 || context.depth > 1 || !beginsFront(line.text, context.peekLine())) return false
          while (context.nextLine() && isFrontField(line.text) && !endsFront(line.text));
          if (endsFront(line.text)) context.nextLine()
          context.addElement(context.elt('FrontMatter', 0, context.prevLineEnd()))
          return true
        },
      },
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
