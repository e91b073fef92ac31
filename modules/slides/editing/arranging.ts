// Aligning, spreading, ordering and grouping what is selected.

import type { EditOp, ShownSlide } from '../../../main/hosts/slides/channels'
import type { DeckEditor } from '../deck/deck-editor'
import { boxOnSlide, nameOf, ownNodes, type FoundNode } from '../deck/nodes'
import { outerRect, type Rect } from '../deck/places'
import { placingOps } from '../deck/scripts'
import { editSelection } from '../deck/selected'

/**
 * Left, middle and right move an element along x only; top, centre and bottom along y only.
 */
export type Edge = 'left' | 'middle' | 'right' | 'top' | 'centre' | 'bottom'

/** A single element is aligned with the slide, several with each other. */
export async function align(editor: DeckEditor, edge: Edge): Promise<void> {
  await editSelection(editor, (selection, shown) => {
    const boxes = selection.map(outerOf)
    const { slide } = shown
    const all = boxes.length === 1 ? { x: 0, y: 0, w: slide.widthPx, h: slide.heightPx } : around(boxes)
    return placing(editor, shown, selection, box => {
      // Where a box starts when its far edge meets the far edge of the whole: on a slide 1280
      // wide, a box of 200 gets 1080 as its right place, and 540, halfway there, as its middle
      // one.
      const [right, bottom] = [all.x + all.w - box.w, all.y + all.h - box.h]
      const places: Record<Edge, Partial<Rect>> = {
        left: { x: all.x },
        middle: { x: (all.x + right) / 2 },
        right: { x: right },
        top: { y: all.y },
        centre: { y: (all.y + bottom) / 2 },
        bottom: { y: bottom },
      }
      return places[edge]
    })
  })
}

/** The outer ones stay, and the others get equal gaps. */
export async function spread(editor: DeckEditor, axis: 'x' | 'y'): Promise<void> {
  const side = axis === 'x' ? 'w' : 'h'
  await editSelection(editor, (selection, shown) => {
    const sorted = selection.toSorted((a, b) => outerOf(a)[axis] - outerOf(b)[axis])
    const boxes = sorted.map(outerOf)
    const whole = around(boxes)
    // What the boxes leave free, shared among the spaces between them: widths of 100, 50 and 100
    // within 400 leave 150, so each gap is 75 and the starts are 0, 175 and 300. Where the boxes
    // need more than the whole, the gap is negative and they overlap evenly.
    const gap = (whole[side] - boxes.reduce((sum, box) => sum + box[side], 0)) / (boxes.length - 1)
    let at = whole[axis]
    const starts = boxes.map(box => {
      const start = at
      at += box[side] + gap
      return start
    })
    // The starts follow the sorted order, so the elements are handed over in that order and not as
    // selected.
    return placing(editor, shown, sorted, (_, index) => ({ [axis]: starts[index] }))
  })
}

export type Direction = 'front' | 'forward' | 'backward' | 'back'

export async function reorder(editor: DeckEditor, dir: Direction): Promise<void> {
  const { shown, selection } = editor
  if (!shown) return
  // So that they keep the order among themselves.
  const ordered = shown.slide.nodes.filter(node => selection.some(found => found.node === node))
  // The elements move one after another. With A and B selected in A, B, C, forward has to move B
  // first: A, C, B and then C, A, B. With A first, the two would merely change places twice.
  if (dir === 'back' || dir === 'forward') ordered.reverse()
  await editor.edit(ordered.map(node => ({ op: 'reorderElement', target: { slide: shown.id, el: nameOf(node) }, dir })))
}

/** Groups hold no tables, charts or groups that are made here, and nothing that has its look from the layout. */
export function canBeGrouped({ node, group: outer }: FoundNode): boolean {
  return !outer && ['shape', 'text', 'picture'].includes(node.type) && !('placeholder' in node && node.placeholder)
}

export async function group(editor: DeckEditor): Promise<void> {
  const { shown, snapshot } = editor
  if (!shown) return
  await editor.bring(async () => {
    const result = await editor.edit([{ op: 'groupElements', target: { slide: shown.id }, els: [...snapshot.selected] }])
    editor.selectCreated(shown.id, result)
  })
}

export async function ungroup(editor: DeckEditor): Promise<void> {
  const { shown, selection } = editor
  const groups = selection.filter(({ node }) => node.type === 'group')
  if (!shown || groups.length === 0) return
  // Taken before the edit, so that names which turn up afterwards can be told from those of
  // elements that were there.
  const before = new Set(ownNodes(shown.slide).map(nameOf))
  await editor.bring(async () => {
    await editor.edit(groups.map(({ node }) => ({ op: 'ungroupElement', target: { slide: shown.id, el: nameOf(node) } })))
    // The user may have gone to another slide during the edit. The slide is read from the editor
    // again, since the earlier one still holds the groups.
    if (editor.shown?.id !== shown.id) return
    // What was in them.
    const freed = ownNodes(editor.shown.slide).map(nameOf)
    editor.select(freed.filter(name => !before.has(name)))
  })
}

export async function flip(editor: DeckEditor, axis: 'h' | 'v'): Promise<void> {
  const { shown, selection } = editor
  if (!shown) return
  const [first] = selection
  const els = selection.map(({ node }) => nameOf(node))
  // The operation names one group for all elements, that of the first one, and none where that
  // stands by itself.
  await editor.edit([{ op: 'flipElements', target: { slide: shown.id }, els, axis, ...(first?.group && { group: nameOf(first.group) }) }])
}

function placing(
  editor: DeckEditor,
  shown: ShownSlide,
  found: readonly FoundNode[],
  to: (outer: Rect, index: number) => Partial<Rect>,
): EditOp[] {
  const placed = found.map((one, index) => {
    const outer = outerOf(one)
    const box = boxOnSlide(one)
    // Places are meant for the outer rect, while the element's own box is what gets stored, so the
    // box moves as far as the outer rect does: outer x 90, box x 100 and a wanted 0 give 10. A
    // coordinate that is left out stays.
    const { x = outer.x, y = outer.y } = to(outer, index)
    return { found: one, box: { ...box, x: box.x + x - outer.x, y: box.y + y - outer.y } }
  })
  return placingOps(editor, shown, placed)
}

function outerOf(found: FoundNode): Rect {
  return outerRect(found.node.box, boxOnSlide(found))
}

/**
 * Needs at least one rect: without any, the minimum is Infinity and the sizes are no use.
 */
export function around(rects: readonly Rect[]): Rect {
  const [x, y] = [Math.min(...rects.map(rect => rect.x)), Math.min(...rects.map(rect => rect.y))]
  return { x, y, w: Math.max(...rects.map(rect => rect.x + rect.w)) - x, h: Math.max(...rects.map(rect => rect.y + rect.h)) - y }
}
