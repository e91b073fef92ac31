// What is done to elements, told in pixels of their slide and in points, as operations for the host.

import { mapScriptOps, type ScriptEdit } from '../../../main/pptx/edit/page-script'
import type { EditOp, ShownSlide } from '../../../main/hosts/slides/channels'
import type { DeckEditor } from './deck-editor'
import { nameOf, placeOf, type FoundNode } from './nodes'
import type { Rect } from './places'

export interface Placed {
  found: FoundNode
  /** On the slide, before anything turns it. */
  box: Rect
  /** As it is when not given. */
  rotationDeg?: number
}

/** A change of the text or look of an element. */
export type Change = Omit<ScriptEdit, 'id' | 'groupId'>

/** Puts elements into other boxes. */
export function placingOps({ snapshot }: DeckEditor, { id, slide }: ShownSlide, placed: readonly Placed[]): EditOp[] {
  const boxes = placed.map(({ found, box, rotationDeg = found.node.box.rotationDeg }) => {
    const { type, box: old } = found.node
    // The rows of one that is only moved stay as high as the file says: drawn ones may be higher, for their text.
    const resizesTable = type === 'table' && (box.w !== old.w || box.h !== old.h)
    return { ...namesOf(found), ...box, rotation: rotationDeg, resizesTable }
  })
  return mapScriptOps(snapshot, { target: placeOf(id), fitWidthPx: slide.widthPx, boxes, edits: [] })
}

/** The same for each element. */
export function changingOps({ snapshot }: DeckEditor, { id, slide }: ShownSlide, changed: readonly FoundNode[], change: Change): EditOp[] {
  const edits = changed.map(found => ({ ...namesOf(found), ...change }))
  return mapScriptOps(snapshot, { target: placeOf(id), fitWidthPx: slide.widthPx, boxes: [], edits })
}

function namesOf({ node, group }: FoundNode): { id: string; groupId?: string } {
  return { id: nameOf(node), ...(group && { groupId: nameOf(group) }) }
}
