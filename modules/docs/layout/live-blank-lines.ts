// The same in the editor, where text is displayed (see blank-lines.ts).

import { Plugin, type EditorState } from 'prosemirror-state'
import { Decoration, DecorationSet } from 'prosemirror-view'
import { inNestedBlocks } from '../model/once-per-node'
import { bodyOf } from '../model/stories'
import { heightOfLine } from './blank-lines'
import { textOfPages } from './page-places'
import { pagesOf } from './pages'
import type { Range } from './touched-range'

/** While the last of the near pages is not known to end. */
const MOST_ON_PAGES = 500

/** The breaks that end them. */
const blankLines = inNestedBlocks((paragraph, before) => {
  const found: { at: number }[] = []
  if (!paragraph.isTextblock) return found
  let isBlank = true
  paragraph.forEach((node, at) => {
    const isBreak = node.type.name === 'break'
    // A line break ends a blank line when nothing but the paragraph's start or another break comes
    // right before it. In a paragraph at 10 with two letters and then two line breaks, the breaks
    // have offsets 2 and 3; just the second is found, at 10 + 1 + 3 = 14.
    if (isBreak && isBlank && node.attrs.kind === 'line') found.push({ at: before + 1 + at })
    // Breaks of other kinds are not collected, yet the line after them starts out blank as well.
    isBlank = isBreak
  })
  return found
})

export function heightOfBlankLines(): Plugin<BlankLines> {
  const decorated = (state: EditorState): BlankLines => {
    const { doc } = state
    const { starts, near, isWhole } = pagesOf(state)
    const body = bodyOf(doc)
    const { from, to } = textOfPages(body, starts, near)
    const isOpen = !isWhole && near[1] === starts.length
    const shown = blankLines(doc).filter(({ at }) => at >= from && at <= to)
    // Stories lie behind the body and are taken whichever pages are near; the limit below does not
    // cut them.
    const inStories = blankLines(doc).filter(({ at }) => at > body.content.size)
    const widgets = [...shown.slice(0, isOpen ? MOST_ON_PAGES : Infinity), ...inStories].map(({ at }) =>
      Decoration.widget(at, heightOfLine, { side: -1, key: 'blank-line', ignoreSelection: true }),
    )
    return { from, to, decorations: DecorationSet.create(doc, widgets) }
  }
  return new Plugin<BlankLines>({
    state: {
      init: (_, state) => decorated(state),
      apply({ docChanged }, known, _, state) {
        const { starts, near } = pagesOf(state)
        const { from, to } = textOfPages(bodyOf(state.doc), starts, near)
        // While document and range stay the same, the known object is handed on, so a mere move of
        // the cursor builds no new set.
        return docChanged || from !== known.from || to !== known.to ? decorated(state) : known
      },
    },
    props: {
      decorations(state) {
        return this.getState(state)?.decorations
      },
    },
  })
}

interface BlankLines extends Range {
  decorations: DecorationSet
}
