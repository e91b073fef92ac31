// Following links: to a place in the document, or to an address that the program opens outside. With the command key held, since a
// press alone puts the cursor.

import type { Node } from 'prosemirror-model'
import { Plugin, Selection, type EditorState } from 'prosemirror-state'
import type { PassthroughBlock } from '../../../main/docx'
import type { ShownDocument, Source } from '../engine/messages'

export function navigation(shown: ShownDocument): Plugin {
  return new Plugin({
    props: {
      handleClickOn(view, at, node, _, { ctrlKey, metaKey }) {
        const href = (ctrlKey || metaKey) && (linkAt(view.state, at) ?? entryOf(node))
        if (!href) return false
        if (!href.startsWith('#')) {
          // The program hands addresses of the web to the browser and refuses all others. A bare file name would become one of ours.
          if (URL.canParse(href)) window.open(href)
          return true
        }
        const place = bookmarkPlace(view.state.doc, shown, href.slice(1))
        if (place === undefined) return false
        view.dispatch(view.state.tr.setSelection(Selection.near(view.state.doc.resolve(place))).scrollIntoView())
        return true
      },
    },
  })
}

function linkAt({ doc }: EditorState, at: number): string | undefined {
  const place = doc.resolve(at)
  const marks = [...(place.nodeAfter?.marks ?? []), ...(place.nodeBefore?.marks ?? [])]
  return marks.find(mark => mark.type.name === 'link')?.attrs.link.href
}

/** A line of a table of contents. */
function entryOf(node: Node): string | undefined {
  const display = (node.attrs.block as PassthroughBlock | undefined)?.fieldDisplay
  return display?.kind === 'tocLine' && display.anchor ? `#${display.anchor}` : undefined
}

function bookmarkPlace(doc: Node, { blocks }: ShownDocument, name: string): number | undefined {
  const block = blocks.find(one => 'runs' in one && (one.bookmarks?.includes(name) || one.hiddenBookmarks?.includes(name)))
  const source: Source | undefined = block && String(block.docxIndex)
  let place: number | undefined
  doc.forEach((node, at) => {
    if (source !== undefined && node.attrs.source === source) place ??= at + 1
  })
  return place
}
