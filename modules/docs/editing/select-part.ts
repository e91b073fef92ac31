// All of the text, or all of the header, footer or note with the cursor.

import { Slice, type Node } from 'prosemirror-model'
import { Selection, type Command, type SelectionBookmark, type Transaction } from 'prosemirror-state'
import type { Mappable } from 'prosemirror-transform'
import { partAt } from '../model/stories'

/**
 * Selects a whole part, found from one position inside it. Only the start is carried through
 * mapping, JSON and bookmarks; the constructor asks `partAt` for both ends again, so the end
 * follows the part as it grows or shrinks.
 */
export class PartSelection extends Selection {
  constructor(doc: Node, inside: number) {
    const { from, to } = partAt(doc.resolve(inside))
    super(doc.resolve(from), doc.resolve(to))
  }

  override replace(tr: Transaction, content = Slice.empty): void {
    // Compared by identity: only the shared empty slice takes the deletion below.
    if (content !== Slice.empty) return super.replace(tr, content)
    const { from, to } = this
    const first = tr.doc.nodeAt(from)
    // The last paragraph has no other to go on with, so its end stays.
    if (first?.isTextblock && tr.doc.resolve(to).nodeBefore?.isTextblock) tr.delete(from + 1, to - 1)
    else tr.delete(from, to)
    // What is written next looks as the text began.
    if (first?.isTextblock && tr.doc.nodeAt(from)?.content.size === 0) tr.setNodeMarkup(from, undefined, first.attrs)
    // Searches forward from the start first, so the cursor lands in what is left of this part.
    tr.setSelection(Selection.near(tr.doc.resolve(from), 1))
  }

  /**
   * Leaning backwards keeps what is inserted right at the start inside the selection.
   */
  override map(doc: Node, mapping: Mappable): Selection {
    return new PartSelection(doc, mapping.map(this.from, -1))
  }

  override eq(other: Selection): boolean {
    return other instanceof PartSelection && other.from === this.from && other.to === this.to
  }

  override toJSON(): { type: string; from: number } {
    return { type: 'part', from: this.from }
  }

  static override fromJSON(doc: Node, { from }: { from: number }): PartSelection {
    return new PartSelection(doc, from)
  }

  override getBookmark(): SelectionBookmark {
    return bookmarkOf(this.from)
  }
}

// The id has to equal the `type` that `toJSON` writes, or a saved selection can't be read back.
Selection.jsonID('part', PartSelection)

function bookmarkOf(at: number): SelectionBookmark {
  // Capped because resolving a position beyond the end of a shorter document throws.
  return { map: mapping => bookmarkOf(mapping.map(at, -1)), resolve: doc => new PartSelection(doc, Math.min(at, doc.content.size)) }
}

export const selectPart: Command = (state, dispatch) => {
  dispatch?.(state.tr.setSelection(new PartSelection(state.doc, state.selection.head)))
  return true
}
