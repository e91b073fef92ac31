// Text boxes: put into the document, and their words written anew.

import { NodeSelection, type Command, type EditorState } from 'prosemirror-state'
import type { DocTextbox } from '../../../../main/docx'
import { boxOf, withBox } from '../drawings'
import { withBlock } from '../insert-block'
import type { ShownBlock } from '../../records/messages'
import { commonEnds } from '../../records/common-ends'
import { BOX_BORDER, type MadeBlock } from '../../records/made-blocks'

const SIZE = { widthPx: 240, heightPx: 96 }
const INSETS = { insetLeftPx: 10, insetTopPx: 5, insetRightPx: 10, insetBottomPx: 5 }

export const insertTextBox: Command = (state, dispatch) => {
  const box: DocTextbox = { paras: [{ runs: [] }], ...SIZE, ...INSETS, borderColor: BOX_BORDER, borderWidthPx: 1 }
  const block: Partial<ShownBlock> & { type: 'passthrough' } = { type: 'passthrough', textboxes: [box], drawing: { wrap: 'topBottom' } }
  const { tr, at } = withBlock(state, state.schema.node('kept', { block, made: { kind: 'text-box' } satisfies MadeBlock }))
  dispatch?.(tr.setSelection(NodeSelection.create(tr.doc, at)).scrollIntoView())
  return true
}

/** Of the selected box; nothing for shapes without text. */
export function boxText({ selection }: EditorState): string | undefined {
  const { box } = (selection instanceof NodeSelection && boxOf(selection.node.attrs)) || {}
  return box && !box.readOnly && box.paras.length > 0 ? textOf(box) : undefined
}

/** Lines that stay the same keep their format. */
export function setBoxText(text: string): Command {
  return (state, dispatch) => {
    const { selection, tr } = state
    const old = boxText(state)
    if (old === undefined || !(selection instanceof NodeSelection)) return false
    const { node, from } = selection
    const { box, edit } = boxOf(node.attrs)!
    const known = edit?.lines ?? box.paras.map((_, index) => index)
    const wanted = text.split('\n')
    const kept = keptLines(old.split('\n'), wanted)
    const lines = wanted.map((line, index) => (kept[index] === undefined ? line : known[kept[index]]!))
    const paras = wanted.map((line, index) => {
      const like = box.paras[kept[index] ?? Math.min(index, box.paras.length - 1)]!
      return kept[index] === undefined ? { ...like, runs: [{ ...like.runs[0], text: line }] } : like
    })
    const attrs = { ...node.attrs, ...withBox(node.attrs, { ...box, paras }, { ...edit, lines }) }
    dispatch?.(tr.setNodeMarkup(from, undefined, attrs, node.marks).setSelection(NodeSelection.create(tr.doc, from)))
    return true
  }
}

/** For each new line the place of the old one that it is, from both ends. */
function keptLines(old: readonly string[], wanted: readonly string[]): (number | undefined)[] {
  const { head, tail } = commonEnds(old, wanted)
  return wanted.map((_, index) => (index < head ? index : index >= wanted.length - tail ? index + old.length - wanted.length : undefined))
}

function textOf({ paras }: DocTextbox): string {
  return paras.map(({ runs }) => runs.map(run => run.text.replaceAll(/[\n\v\f]/g, ' ')).join('')).join('\n')
}
