// A picture or a text box that is dragged. One that text flows around, or that lies over the text, stands where it is dropped: from then on it counts
// from the paragraph there, whatever it counted from before.

import type { Node, ResolvedPos } from 'prosemirror-model'
import { NodeSelection, Selection } from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'
import { EMU_PER_PX } from '../../../../main/office-graphics/geometry'
import { changedDrawing, drawingAt } from '../drawings'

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
  const { from, to, node } = selection
  /** Counts from the corner of this paragraph. */
  const inPlace = (paragraph: HTMLElement): Node => {
    const box = paragraph.getBoundingClientRect()
    const zoom = box.width / paragraph.offsetWidth || 1
    const [x, y] = [corner.left - box.left, corner.top - box.top].map(px => Math.round((px / zoom) * EMU_PER_PX)) as [number, number]
    return changedDrawing(node, isOver ? { offsetXEmu: x, offsetYEmu: y } : { offsetYEmu: Math.max(0, y) })
  }
  const finish = (at: number): boolean => {
    view.dispatch(tr.setSelection(NodeSelection.create(tr.doc, at)).setMeta('uiEvent', 'drop'))
    view.focus()
    return true
  }
  // One alone in its paragraph leaves that where it is while it can: its line would part the text elsewhere.
  const own = node.isInline ? null : view.nodeDOM(from)
  if (own instanceof HTMLElement) {
    const { top } = own.getBoundingClientRect()
    if (pageAt(view, top) === pageAt(view, corner.top) && (isOver || corner.top >= top)) {
      tr.setNodeMarkup(from, undefined, inPlace(own).attrs, node.marks)
      return finish(from)
    }
  }
  // The text that stands there, and not what the picture covers of it.
  const at = view.posAtCoords(corner)?.pos ?? view.posAtCoords({ left: clientX, top: clientY })?.pos
  const $corner = at === undefined ? undefined : state.doc.resolve(at)
  // Between two paragraphs it is the lower one, else the last of all.
  const near = (direction: 1 | -1): ResolvedPos | undefined => $corner && Selection.findFrom($corner, direction, true)?.$head
  const $at = $corner?.parent.isTextblock ? $corner : (near(1) ?? near(-1))
  const paragraph = $at?.parent.isTextblock ? view.nodeDOM($at.before()) : undefined
  if (!(paragraph instanceof HTMLElement)) return false
  const moved = inPlace(paragraph)
  tr.delete(from, to)
  const place = tr.mapping.map(node.isInline ? $at!.start() : $at!.before())
  tr.insert(place, moved)
  return finish(place)
}

function pageAt(view: EditorView, y: number): number {
  const pages = view.dom.closest('.docs-book')?.querySelectorAll('.page') ?? []
  return Array.from(pages).findLastIndex(page => page.getBoundingClientRect().top <= y)
}
