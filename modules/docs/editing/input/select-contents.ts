// A table of contents is selected as a whole, by its first line, and arrow keys step over it. The browser does not keep a selection between
// two lines that cannot be written in: the cursor would go to the start of the document.

import type { Node } from 'prosemirror-model'
import { NodeSelection, Plugin, Selection, type Command, type EditorState } from 'prosemirror-state'
import type { PassthroughBlock } from '../../../../main/docx'
import { instructionOf } from '../../records/field-xml'
import type { PieceFields } from '../../records/runs'

export interface ContentsPlace {
  from: number
  to: number
}

export function selectContents(): Plugin {
  return new Plugin({
    props: {
      handleKeyDown({ state, dispatch }, { key }) {
        const place = contentsAt(state)
        if (!place) return false
        if (key === 'Backspace' || key === 'Delete') return removeContents(place)(state, dispatch)
        const beyond = key === 'ArrowDown' || key === 'ArrowRight' ? Selection.findFrom(state.doc.resolve(place.to), 1) : null
        if (beyond) dispatch(state.tr.setSelection(beyond).scrollIntoView())
        return beyond !== null
      },
    },
    appendTransaction(_, __, state) {
      const place = contentsAt(state)
      if (!place || place.from === state.selection.from || (state.selection as NodeSelection).node.isInline) return null
      return state.tr.setSelection(NodeSelection.create(state.doc, place.from))
    },
  })
}

export function removeContents({ from, to }: ContentsPlace): Command {
  return ({ tr }, dispatch) => {
    dispatch?.(tr.delete(from, to))
    return true
  }
}

/** The one that is selected. A list of figures may follow right behind it. */
export function contentsAt({ doc, selection }: EditorState): ContentsPlace | undefined {
  if (!(selection instanceof NodeSelection)) return undefined
  const { node, $from } = selection
  const $line = node.isInline && lineOf($from.parent) ? doc.resolve($from.before()) : $from
  if (!$line.nodeAfter || !lineOf($line.nodeAfter)) return undefined
  const { parent } = $line
  const lineAt = (index: number) => (index < parent.childCount ? lineOf(parent.child(index)) : undefined)
  let first = $line.index()
  while (first > 0 && lineAt(first - 1)) first--
  let instruction = lineAt(first)!.instruction
  for (let index = first + 1; ; index++) {
    const line = lineAt(index)
    // Lines of the file say it only where the field begins.
    const isOther = line?.instruction !== undefined && line.instruction !== instruction
    if (line && !isOther) continue
    if (index > $line.index()) return { from: $line.posAtIndex(first), to: $line.posAtIndex(index) }
    first = index
    instruction = line!.instruction
  }
}

/** The style of the first line of the selected table of contents. */
export function contentsStyle(state: EditorState): string | undefined {
  const place = contentsAt(state)
  const { block, styleId } = (place && state.doc.nodeAt(place.from)?.attrs) ?? {}
  return (block as PassthroughBlock | undefined)?.styleId ?? styleId
}

export function lineOf(node: Node): { level: number; anchor?: string; instruction?: string } | undefined {
  const display = (node.attrs.block as PassthroughBlock | null | undefined)?.fieldDisplay
  return display?.kind === 'tocLine' ? display : unmadeContents(node)
}

/** Whoever makes documents by a program leaves it to others to list the headings: the field says "Right-click to update" until then. */
function unmadeContents(node: Node): { level: number; instruction: string } | undefined {
  const piece = node.isTextblock && node.childCount === 1 ? node.firstChild! : undefined
  const instruction = piece?.type.name === 'piece' ? instructionOf(piece.attrs.fields as PieceFields) : ''
  return /^TOC\b/.test(instruction) ? { level: 1, instruction } : undefined
}
