// Text boxes: put into the document, and written in where they stand.

import { NodeSelection, Selection, type Command } from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'
import type { DocTextbox } from '../../../../main/docx'
import { withStoryOfBox, type BoxPlace } from '../../layout/live-boxes'
import { allowPart } from '../../layout/live-story'
import { boxesOf, isWritable } from '../../model/boxes'
import type { ShownBlock } from '../../records/messages'
import { BOX_BORDER, type MadeBlock } from '../../records/made-blocks'
import { withBlock } from '../insert-block'
import { alreadyRecorded } from '../tracking/tracked-changes'

const WIDTH_PX = 240
const INSETS = { insetLeftPx: 10, insetTopPx: 5, insetRightPx: 10, insetBottomPx: 5 }
/** A press here takes the box itself. */
const EDGE_PX = 4

/** Without a height, it is as high as its text, in the file too. */
export const insertTextBox: Command = (state, dispatch) => {
  const box: DocTextbox = { paras: [{ runs: [] }], txbxIndex: 0, widthPx: WIDTH_PX, ...INSETS, borderColor: BOX_BORDER, borderWidthPx: 1 }
  const block: Partial<ShownBlock> & { type: 'passthrough' } = { type: 'passthrough', textboxes: [box], drawing: { wrap: 'topBottom' } }
  const { tr, at } = withBlock(state, state.schema.node('kept', { block, made: { kind: 'text-box' } satisfies MadeBlock }))
  dispatch?.(tr.setSelection(NodeSelection.create(tr.doc, at)).scrollIntoView())
  return true
}

/** The cursor goes to the end of its text. */
export function enterBox(place: BoxPlace): Command {
  return (state, dispatch) => {
    const entered = withStoryOfBox(state, place)
    if (!entered) return false
    const { tr, story } = entered
    const end = Selection.near(tr.doc.resolve(story.at + story.node.nodeSize - 1), -1)
    dispatch?.(allowPart(alreadyRecorded(tr.setSelection(end))))
    return true
  }
}

/** The selected one, or the first of those that are selected together. */
export const enterSelectedBox: Command = (state, dispatch) => {
  const { selection } = state
  if (!(selection instanceof NodeSelection)) return false
  const index = boxesOf(selection.node.attrs).findIndex(isWritable)
  return index >= 0 && enterBox({ at: selection.from, index })(state, dispatch && (tr => dispatch(tr.scrollIntoView())))
}

/** The box whose text is pressed, also in the header or note that is being edited. */
export function boxAtPress(view: EditorView, { left: x, top: y }: { left: number; top: number }): BoxPlace | undefined {
  const box = document.elementFromPoint(x, y)?.closest<HTMLElement>('.text-box')
  const drawing = box?.closest('.kept, .piece')
  if (!box || !drawing?.parentElement || !view.dom.contains(drawing)) return undefined
  const { left, right, top, bottom } = box.getBoundingClientRect()
  const isInside = Math.min(x - left, right - x, y - top, bottom - y) > EDGE_PX
  if (!isInside) return undefined
  const at = view.posAtDOM(drawing.parentElement, [...drawing.parentElement.childNodes].indexOf(drawing))
  return { at, index: [...drawing.querySelectorAll('.text-box')].indexOf(box) }
}
