// A picture or a text box that is dragged. One that text flows around, or that lies over the text, stands where it is dropped: from then on it counts
// from the paragraph there, whatever it counted from before.

import { NodeSelection } from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'
import { EMU_PER_PX } from '../../../../main/office-graphics/geometry'
import { drawingAt, movedDrawing } from '../drawings'

interface Point {
  left: number
  top: number
}

/** From the corner of the picture to where it was taken. */
export function grabOf({ target, clientX: left, clientY: top }: MouseEvent): Point {
  const drawn = (target as Element).closest('.picture, .picture-block, .beside, .kept')?.querySelector('.text-box, img, canvas, svg')
  const corner = drawn?.getBoundingClientRect() ?? { left, top }
  return { left: left - corner.left, top: top - corner.top }
}

/** False for what stands in the line, and goes to a place in the text. */
export function dropDrawing(view: EditorView, { clientX, clientY }: MouseEvent, grab: Point): boolean {
  const { state } = view
  const { selection, tr } = state
  const drawing = drawingAt(state)
  if (!(selection instanceof NodeSelection) || !drawing?.wrap) return false
  const isOver = drawing.wrap === 'front' || drawing.wrap === 'behind'
  if (drawing.kind === 'box' && !isOver) return false
  const corner = { left: clientX - grab.left, top: clientY - grab.top }
  // The text that stands there, and not what the picture covers of it.
  const at = view.posAtCoords(corner)?.pos ?? view.posAtCoords({ left: clientX, top: clientY })?.pos
  const $at = at === undefined ? undefined : state.doc.resolve(at)
  const paragraph = $at?.parent.isTextblock ? view.nodeDOM($at.before()) : undefined
  if (!(paragraph instanceof HTMLElement)) return false
  const box = paragraph.getBoundingClientRect()
  const zoom = box.width / paragraph.offsetWidth || 1
  const emu = (px: number): number => Math.round((px / zoom) * EMU_PER_PX)
  const moved = movedDrawing(selection.node, {
    offsetYEmu: isOver ? emu(corner.top - box.top) : Math.max(0, emu(corner.top - box.top)),
    ...(isOver && { offsetXEmu: emu(corner.left - box.left) }),
  })
  tr.delete(selection.from, selection.to)
  const place = tr.mapping.map(moved.isInline ? $at!.start() : $at!.before())
  tr.insert(place, moved)
  view.dispatch(tr.setSelection(NodeSelection.create(tr.doc, place)).setMeta('uiEvent', 'drop'))
  view.focus()
  return true
}
