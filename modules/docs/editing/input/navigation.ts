// Following links: to a place in the document, or to an address that the program opens outside. With the command key held, since a
// press alone puts the cursor.

import type { Node } from 'prosemirror-model'
import { Plugin, Selection, type Command, type EditorState } from 'prosemirror-state'
import type { PassthroughBlock } from '../../../../main/docx'
import { allowPart } from '../../layout/live-story'
import { bookmarkPlaces } from '../../model/bookmarks'
import type { PieceFields } from '../../records/runs'

/** `openAddress` gets those outside of the document. */
export function navigation(openAddress?: (address: string) => void): Plugin {
  return new Plugin({
    props: {
      handleClickOn(view, at, node, _, { ctrlKey, metaKey }) {
        const href = (ctrlKey || metaKey) && (linkAt(view.state, at) ?? targetOf(node))
        if (!href) return false
        if (href.startsWith('#')) return goToBookmark(href.slice(1))(view.state, view.dispatch)
        openAddress?.(href)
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

/** The target of a cross-reference, and of a line of a table of contents. */
function targetOf(node: Node): string | undefined {
  const { refField } = (node.attrs.fields ?? {}) as PieceFields
  if (refField) return `#${refField}`
  const display = (node.attrs.block as PassthroughBlock | undefined)?.fieldDisplay
  return display?.kind === 'tocLine' && display.anchor ? `#${display.anchor}` : undefined
}

export function goToBookmark(name: string): Command {
  return ({ doc, tr }, dispatch) => {
    const place = bookmarkPlaces(doc).get(name)
    if (!place) return false
    dispatch?.(allowPart(tr.setSelection(Selection.near(doc.resolve(place.at + 1)))).scrollIntoView())
    return true
  }
}
