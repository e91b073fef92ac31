// Paragraphs that are selected with their ends, as by three clicks: they are cut, moved and pasted as a whole, and what is written in their
// place leaves the next one alone.

import { Fragment, Slice, type ResolvedPos } from 'prosemirror-model'
import { Plugin, Selection, TextSelection, type EditorState, type Transaction } from 'prosemirror-state'
import { cellAround } from 'prosemirror-tables'
import type { ShownBlock } from '../records/messages'

/** Made by three clicks where no text follows, such as in the last clause: no place behind the end tells that it is selected, too. */
class WholeParagraph extends TextSelection {
  override replace(tr: Transaction, content = Slice.empty): void {
    const { $from } = this
    // Marks of bookmarks or of moved text, which nobody sees, are not deleted with it, and no empty clause is left above them.
    if (content.size > 0 || !isAboveMarks($from)) return super.replace(tr, content)
    const at = $from.before()
    tr.delete(at, $from.after())
    tr.setSelection(Selection.findFrom(tr.doc.resolve(at), 1, true)!)
  }
}

/** With text behind them. */
function isAboveMarks($at: ResolvedPos): boolean {
  const blocks = $at.node(-1).children.slice($at.indexAfter(-1))
  const seen = blocks.findIndex(({ type, attrs }) => type.name !== 'kept' || !(attrs.block as ShownBlock | null)?.invisibleMarker)
  return seen > 0 && blocks[seen]!.isTextblock && $at.parent.attrs.sectionEnd === null
}

export function wholeParagraphs(): Plugin {
  return new Plugin({
    props: {
      handleTripleClick(view, at) {
        const { state } = view
        const $at = state.doc.resolve(at)
        if (!$at.parent.isTextblock) return false
        const isFollowed = state.doc.resolve($at.after()).nodeAfter?.isTextblock === true
        const end = isFollowed ? $at.after() + 1 : $at.end()
        // What is copied from a cell are its words.
        const Selected = isFollowed || cellAround($at) ? TextSelection : WholeParagraph
        const selection = new Selected(state.doc.resolve($at.start()), state.doc.resolve(end))
        view.dispatch(state.tr.setSelection(selection).setMeta('pointer', true))
        return true
      },
      handleTextInput({ state, dispatch }, from, _, text) {
        const tr = withoutLastEnd(state)
        if (!tr) return false
        tr.insertText(text, from, tr.selection.to)
        dispatch(tr.setSelection(TextSelection.create(tr.doc, from + text.length)).scrollIntoView())
        return true
      },
    },
  })
}

/** For text that is to take the place of the selection; nothing when that ends inside a paragraph. */
export function withoutLastEnd({ doc, selection, tr }: EditorState): Transaction | undefined {
  if (!endsWithParagraph(selection)) return undefined
  const last = Selection.findFrom(doc.resolve(selection.$to.before()), -1, true)
  return last && last.to >= selection.from ? tr.setSelection(TextSelection.create(doc, selection.from, last.to)) : undefined
}

export function endsWithParagraph({ $from, $to }: Selection): boolean {
  return $to.parent.isTextblock && $to.parentOffset === 0 && $from.pos < $to.pos
}

/** From the start of a paragraph to the end of one. Of several, the last counts as a whole where no text follows that a selection could end in. */
export function isOfWholeParagraphs(selection: Selection): boolean {
  const { $from, $to } = selection
  if ($from.parentOffset > 0 || !$to.parent.isTextblock) return false
  if (endsWithParagraph(selection) || selection instanceof WholeParagraph) return true
  const isAtEnd = $to.parentOffset === $to.parent.content.size
  return isAtEnd && !$from.sameParent($to) && !$to.doc.resolve($to.after()).nodeAfter?.isTextblock
}

/** Without the empty start of the paragraph behind them. Nothing when they are no text that begins and ends with a paragraph. */
export function wholeOf({ content }: Slice): Slice | undefined {
  const blocks = content.content.slice(0, content.lastChild?.content.size === 0 ? -1 : undefined)
  return blocks[0]?.isTextblock && blocks.at(-1)!.isTextblock ? new Slice(Fragment.from(blocks), 0, 0) : undefined
}

/** Where the cursor stands at the start or the end of a line: before or behind it. Nothing where it must be split. */
export function pasteParagraphs({ selection, tr }: Pick<EditorState, 'selection' | 'tr'>, { content }: Slice): Transaction | undefined {
  const { $from, empty } = selection
  const { parent, parentOffset } = $from
  if (!empty || !parent.isTextblock) return undefined
  const isEmptyLine = parent.content.size === 0 && parent.attrs.sectionEnd === null
  if (parentOffset === 0 && !isEmptyLine) return tr.insert($from.before(), content)
  if (parentOffset < parent.content.size) return undefined
  const start = isEmptyLine ? $from.before() : $from.after()
  tr.replaceWith(start, $from.after(), content)
  return tr.setSelection(Selection.near(tr.doc.resolve(start + content.size), -1))
}

/** What a pasted text splits goes on as it was, whatever the text ends with. */
export function endingLike(slice: Slice, { parent, parentOffset }: ResolvedPos): Slice {
  const { content, openStart, openEnd } = slice
  const last = content.childCount > 1 && openEnd === 1 ? content.lastChild! : undefined
  const isSplit = parent.isTextblock && (last?.content.size === 0 || parentOffset < parent.content.size)
  if (!last?.isTextblock || !isSplit) return slice
  return new Slice(content.replaceChild(content.childCount - 1, last.type.create(parent.attrs, last.content)), openStart, openEnd)
}
