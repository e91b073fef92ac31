// What a press on the canvas does: draw, select, move, resize, turn, or set the cursor into a text.

import type { RenderNode, RenderSlide, ShapeNode, TableNode } from '../../../main/slides/render/channels'
import type { ShownSlide } from '../../../main/hosts/slides/channels'
import { selectCells, selectedCells } from '../text/cell-range'
import type { DeckEditor } from '../deck/deck-editor'
import { boxOnSlide, findNode, hasText, isEmpty, isUnfilled, nameOf, ownNodes, type FoundNode } from '../deck/nodes'
import { outerRect, rectBetween, straightFrom, toEmu, type Point, type Rect } from '../deck/places'
import { around } from '../editing/arranging'
import { insertDrawn } from '../editing/drawn'
import { placingOps } from '../deck/scripts'
import { placeAt } from '../text/caret-places'
import { textOf, type EditedParagraph, type TextPlace, type TextRange } from '../text/edited-text'
import { measureStart } from '../text/measure'
import { layoutOf, type Cell } from '../text/text-editing'
import { wordAt } from '../text/text-keys'
import type { DraggedBox, FreehandTool, SlidesDesk } from '../desk/desk'
import { docksAt } from '../deck/docking'
import { startDrag } from './drag'
import { applyCrop, canCrop, pressCrop, startCrop } from './cropping'
import { cellAt, childrenAt, inGroup, isInside, nodeAt, outerBox } from './frames'
import { Pointer, countClicks } from './pointer'
import { SNAP_PX, pressHandle } from './press-handle'
import { snap } from '../deck/snapping'
import { textMatrix } from './text-matrix'

/** `sheet` is the element that the slide fills. */
export function pressCanvas(desk: SlidesDesk, sheet: HTMLElement, press: PointerEvent): void {
  const { editor, canvas } = desk
  const { shown } = editor
  if (!shown || press.button !== 0) return
  // Clicks are counted once for each press of the main button; the return above keeps other
  // buttons out of the count. The sheet is measured here too, and that measure serves the whole
  // drag.
  const at = new Pointer(sheet, shown.slide, countClicks(press))
  const point = at.point(press)
  const handle = (press.target as Element).closest<SVGElement>('[data-handle]')?.dataset.handle
  // From here on the first that takes the press ends the method, so the order is the precedence: a
  // chosen tool draws even when the press lands on a handle or in open text.
  if (canvas.snapshot.tool) return drawNew(desk, at, press)
  if (pressCrop(desk, at, press)) return
  void applyCrop(desk)
  if (pressCells(desk, at, press)) return
  // Read before the next line clears the cells, because `isAtCells` below still has to know which
  // table had some selected.
  const cellsOf = selectedCells(desk)?.table
  canvas.change({ cells: undefined })
  // The rim moves the element even while its text is open, so the text is closed first. A mere
  // click on it does nothing more.
  if (handle === 'rim') {
    desk.text.close()
    return moveSelected(desk, shown, at, press, () => {})
  }
  if (handle !== undefined) {
    const [table] = editor.selection
    // A click so near to the line between two cells is for the cell.
    const click = /^(?:column|row)/.test(handle) && table ? () => openTextAt(desk, at, table, press) : undefined
    return pressHandle(desk, shown, at, press, handle, click)
  }
  if (pressOpenText(desk, shown.slide, at, press)) return
  const painted = at.painted(press)
  const node = nodeAt(shown.slide, painted, point, at.screenPx(SNAP_PX))
  if (!node) return pressEmptyPlace(desk, shown.slide, at, press)

  const { selected } = editor.snapshot
  // Runs from the element on the slide inwards. With a group selected and its shape pressed,
  // `path` is [group, shape] and `reached` 0: a drag moves the group, a click selects path[1], the
  // shape. With neither selected `reached` is -1, and path[0], the group, is meant.
  const path: FoundNode[] = [{ node }, ...childrenAt(shown.slide, node, painted)]
  const reached = path.findLastIndex(found => selected.includes(nameOf(found.node)))
  const wasSelected = reached >= 0
  const meant = path[Math.max(0, reached)]!
  const name = nameOf(meant.node)
  // Whoever writes in a table or has selected some of its cells drags over cells; else a drag moves it.
  const { focus } = desk.text
  const isAtCells = (focus && editor.slides.nameNow(focus.name) === name) || (cellsOf && nameOf(cellsOf) === name)
  const pressed = node.type === 'table' && isAtCells ? cellAt(node, point) : undefined
  // Comes after `focus` and `pressed` were read, since they depend on the text that was open at
  // the press.
  desk.text.close()
  // Shift adds an element at the press already, so that a drag takes it along. Taking one out
  // waits for the click: otherwise a Shift drag of a selected element would lose it.
  if (!wasSelected) editor.select(press.shiftKey ? [...selected, name] : [name])
  const click = (): void => {
    // Held during a drag, the key keeps what is selected on a straight way.
    if (press.shiftKey) return wasSelected ? editor.select(selected.filter(other => other !== name)) : undefined
    // Each further click reaches deeper into a group.
    const inner = wasSelected ? path[reached + 1] : undefined
    // Narrows several selected elements to the one clicked. A drag from the same press would have
    // moved them all, so this cannot happen before the click.
    editor.select([nameOf((inner ?? meant).node)])
    if (inner) return
    if (meant.node.type === 'picture' && at.clicks === 2 && !meant.group && canCrop(meant.node)) return startCrop(desk, meant.node)
    openTextAt(desk, at, meant, press)
  }
  // Within such a table the press starts a range of cells at `pressed`, and the table itself stays
  // where it is.
  if (node.type === 'table' && pressed) return dragCells(desk, node, pressed, at, press, click)
  // A place that nobody has filled covers much of the slide, and hides what is to be selected in front of it.
  if (isUnfilled(node) && !wasSelected && !press.shiftKey) pressEmptyPlace(desk, shown.slide, at, press, click)
  else moveSelected(desk, shown, at, press, click)
}

/** A menu is for what lies under the pointer, unless that is selected among others or written in. */
export function selectForMenu(desk: SlidesDesk, sheet: HTMLElement, press: MouseEvent): void {
  const { editor, text } = desk
  const { shown } = editor
  if (!shown) return
  // Made without a count, so `clicks` is 1 and the press for a menu does not become part of a
  // double click.
  const at = new Pointer(sheet, shown.slide)
  const point = at.point(press)
  const written = text.focus && findNode(shown.slide, editor.slides.nameNow(text.focus.name))
  const isInText = written !== undefined && isInside(written, point)
  // Inside open text that is not a table's, the cursor and the selected letters stay as they are
  // for the menu.
  if (isInText && written.node.type !== 'table') return
  const node = isInText ? written.node : nodeAt(shown.slide, at.painted(press), point, at.screenPx(SNAP_PX))
  const cell = node?.type === 'table' && !isSelectedWithOthers(editor, node) ? cellAt(node, point) : undefined
  const cells = text.focus?.cell ? [text.focus.cell] : selectedCells(desk)?.cells
  // A cell that is written in, or is one of those selected, keeps that state. Any other cell
  // closes the text and becomes the range by itself below.
  if (cell && cells?.some(one => isSameCell(one, cell))) return
  text.close()
  // An element that is already selected keeps the others selected with it. Over an empty place
  // nothing stays selected.
  if (!node || !editor.snapshot.selected.includes(nameOf(node))) editor.select(node ? [nameOf(node)] : [])
  if (cell) selectCells(desk, nameOf(node!), cell, cell)
}

/**
 * A table that is selected alone gives false, so a cell of it can still be picked for the menu.
 */
function isSelectedWithOthers({ snapshot: { selected } }: DeckEditor, node: RenderNode): boolean {
  return selected.length > 1 && selected.includes(nameOf(node))
}

/**
 * While the pointer moves, only the painted elements and the canvas state change; the host gets a
 * single edit at the drop. Cancelling therefore has nothing to undo and just removes the shift.
 */
function moveSelected(desk: SlidesDesk, shown: ShownSlide, at: Pointer, press: PointerEvent, onClick: () => void): void {
  const { editor, canvas } = desk
  const { slide } = shown
  const moved = editor.selection
  const boxes = moved.map(found => outerRect(found.node.box, boxOnSlide(found)))
  const whole = boxes.length > 0 ? around(boxes) : undefined
  // What the moved box may snap to: the slide's own edges first, then its elements. Left out are
  // the moved ones and any group that holds one of them.
  const others = [
    { x: 0, y: 0, w: slide.widthPx, h: slide.heightPx },
    ...ownNodes(slide)
      .filter(node => !node.background && !moved.some(found => found.node === node || found.group === node))
      .map(outerBox),
  ]
  // Looked up once, in the order of `moved`, because `shift` pairs the two lists by index. An
  // element that is not found is passed over there.
  const elements = moved.map(({ node }) => at.sheet.querySelector<SVGGElement>(`[data-node="${CSS.escape(node.id)}"]`))
  const shift = (by: Point | undefined): void => {
    for (const [index, element] of elements.entries()) {
      const own = by && inGroup(by, moved[index]!)
      if (element) element.style.translate = own ? `${own.x}px ${own.y}px` : ''
    }
  }
  let by: Point = { x: 0, y: 0 }
  const end = (): void => canvas.change({ dragged: undefined, guides: [] })
  startDrag(press, {
    onMove(event) {
      if (!whole) return
      by = at.between(press, event)
      if (event.shiftKey) by = straightFrom({ x: 0, y: 0 }, by)
      // All moved elements snap as one, by the rectangle around them, so their distances to each
      // other stay. Alt turns snapping off.
      const held = event.altKey ? undefined : snap({ ...whole, x: whole.x + by.x, y: whole.y + by.y }, others, at.screenPx(SNAP_PX))
      // With Shift an axis that stands at 0 takes no snapping, or the way would no longer be
      // straight. With `by` {40, 0} and a snap of {3, -2} the result is {43, 0}; without Shift it
      // is {43, -2}.
      if (held) by = { x: by.x + (event.shiftKey && by.x === 0 ? 0 : held.by.x), y: by.y + (event.shiftKey && by.y === 0 ? 0 : held.by.y) }
      shift(by)
      canvas.change({ dragged: new Map(moved.map(found => [nameOf(found.node), movedBox(found, by)])), guides: held?.guides ?? [] })
    },
    async onDrop(event) {
      // The key counts at the drop, not at the press. The originals go back to their places, and
      // copies are pasted as far away as the drag went.
      if (event.ctrlKey || event.metaKey) {
        shift(undefined)
        end()
        return editor.bring(() => pasteCopy(desk, shown, by))
      }
      // The shift stays on while the host works; taken off sooner, the elements would jump back to
      // their old places until the new ones are painted.
      await editor.edit(
        placingOps(
          editor,
          shown,
          moved.map(found => ({ found, ...movedBox(found, by) })),
        ),
      )
      // An element that was painted anew has none; one that the host refused goes back.
      shift(undefined)
      end()
    },
    onClick,
    onCancel() {
      shift(undefined)
      end()
    },
  })
}

/**
 * Copies what is selected at the drop. `by` is in pixels of the slide and becomes EMU for the
 * host; with nothing copied there is no edit, and the selection stays.
 */
async function pasteCopy({ api, editor }: SlidesDesk, { id, slide }: ShownSlide, by: Point): Promise<void> {
  const items = await api.copyElements(id, [...editor.snapshot.selected])
  if (items.length === 0) return
  const result = await editor.edit([{ op: 'pasteElements', target: { slide: id }, items, dx: toEmu(by.x, slide), dy: toEmu(by.y, slide) }])
  editor.selectCreated(id, result)
}

/**
 * Used for the preview and for the edit at the drop alike, so that an element lands where it was
 * shown. The rotation is passed on unchanged.
 */
function movedBox(found: FoundNode, by: Point): DraggedBox {
  const box = boxOnSlide(found)
  const own = inGroup(by, found)
  return { box: { ...box, x: box.x + own.x, y: box.y + own.y }, rotationDeg: found.node.box.rotationDeg }
}

/**
 * Selects by dragging an area. The text is closed and, without Shift, the selection emptied at the
 * press itself, before it is known whether a drag or a click follows.
 */
function pressEmptyPlace(desk: SlidesDesk, slide: RenderSlide, at: Pointer, press: PointerEvent, onClick?: () => void): void {
  const { editor, canvas, text } = desk
  text.close()
  const before = press.shiftKey ? editor.snapshot.selected : []
  editor.select(before)
  const nodes = ownNodes(slide).filter(node => !node.background)
  const end = (): void => canvas.change({ area: undefined })
  startDrag(press, {
    onMove(event) {
      const area = rectBetween(at.point(press), at.point(event))
      canvas.change({ area })
      const inside = nodes.filter(node => contains(area, outerBox(node))).map(nameOf)
      // Built anew from `before` at each move, so elements drop out again when the area shrinks.
      // The set keeps an element that was selected before and also lies inside from being named
      // twice.
      editor.select([...new Set([...before, ...inside])])
    },
    onDrop: end,
    onClick,
    onCancel: end,
  })
}

function drawNew(desk: SlidesDesk, at: Pointer, press: PointerEvent): void {
  const { canvas, editor } = desk
  const tool = canvas.snapshot.tool!
  if (tool.kind === 'freehand') return drawFreely(desk, tool, at, press)
  const isLine = tool.kind === 'line'
  const from = at.point(press)
  // Also puts the tool away, so one choice of it makes one drawing. `tool` was read before, and
  // can still be handed to `insertDrawn` afterwards.
  const end = (): void => canvas.change({ area: undefined, guides: [], docks: [], tool: undefined })
  const to = (event: PointerEvent): Point => {
    const point = at.point(event)
    if (!event.shiftKey) return point
    if (isLine) return straightFrom(from, point)
    // The longer side decides, and the signs keep the direction. From {100, 100} to {160, 70} the
    // side is 60 and the corner becomes {160, 40}.
    const side = Math.max(Math.abs(point.x - from.x), Math.abs(point.y - from.y))
    return { x: from.x + side * Math.sign(point.x - from.x), y: from.y + side * Math.sign(point.y - from.y) }
  }
  startDrag(press, {
    onMove(event) {
      const point = to(event)
      if (!isLine) return canvas.change({ area: rectBetween(from, point) })
      // The line being drawn is shown as a guide, since an area could not tell its direction.
      canvas.change({ guides: [{ from, to: point }], docks: docksAt(editor.shown!.slide, point).map(dock => dock.point) })
    },
    onDrop(event) {
      end()
      void insertDrawn(desk, tool, from, to(event))
    },
    // Without a drag there is no second point, and `insertDrawn` is told so by undefined.
    onClick() {
      end()
      void insertDrawn(desk, tool, from, undefined)
    },
    onCancel: end,
  })
}

/**
 * The trail begins with the press itself and grows by a new array at each move. Only a drop passes
 * it to `use`; a click or a cancel throws it away. Unlike in `drawNew`, the tool is not cleared
 * here.
 */
function drawFreely({ canvas }: SlidesDesk, { use }: FreehandTool, at: Pointer, press: PointerEvent): void {
  const draw = (event: PointerEvent): void => {
    const { x, y } = at.point(event)
    canvas.change({ trail: [...canvas.snapshot.trail, { x, y }] })
  }
  const end = (): readonly Point[] => {
    const { trail } = canvas.snapshot
    canvas.change({ trail: [] })
    return trail
  }
  draw(press)
  startDrag(press, { onMove: draw, onDrop: () => use(end()), onClick: end, onCancel: end })
}

/** With Shift the selection reaches from the cell that is written in, or was selected first, to this one. */
function pressCells(desk: SlidesDesk, at: Pointer, press: PointerEvent): boolean {
  const { editor, text, canvas } = desk
  const range = selectedCells(desk) && canvas.snapshot.cells
  const anchor = text.text?.cell ?? range?.anchor
  const [found] = editor.selection
  // False hands the press back to `pressCanvas`, which tries the other meanings in turn.
  if (!press.shiftKey || !anchor || found?.node.type !== 'table' || !isInside(found, at.point(press))) return false
  const cell = cellAt(found.node, at.point(press))
  // Shift within the cell that is written in is left to `pressOpenText`, which extends the
  // selected letters instead.
  if (!cell || (text.text && isSameCell(cell, anchor))) return false
  selectCells(desk, nameOf(found.node), anchor, cell)
  dragCells(desk, found.node, anchor, at, press)
  return true
}

function dragCells(desk: SlidesDesk, table: TableNode, anchor: Cell, at: Pointer, press: PointerEvent, onClick?: () => void): void {
  const select = (event: PointerEvent): void => {
    // Outside the table there is no cell, and the last range stays.
    const head = cellAt(table, at.point(event))
    if (head) selectCells(desk, nameOf(table), anchor, head)
  }
  startDrag(press, { onMove: select, onDrop: select, onClick })
}

function isSameCell(a: Cell, b: Cell): boolean {
  return a.row === b.row && a.col === b.col
}

/** In the text that is open a press sets the cursor and a drag selects. False when the press was elsewhere. */
function pressOpenText(desk: SlidesDesk, slide: RenderSlide, at: Pointer, press: PointerEvent): boolean {
  const { text } = desk
  const open = text.text
  const found = open && findNode(slide, open.name)
  if (!open || !found || !isInside(found, at.point(press))) return false
  const node = found.node as ShapeNode | TableNode
  if (node.type === 'table') {
    const cell = cellAt(node, at.point(press))
    // Another cell of the same table does not belong to the open text, so the press goes on to be
    // handled as one on the table.
    if (cell?.row !== open.cell?.row || cell?.col !== open.cell?.col) return false
  }
  const matrix = textMatrix(at.sheet, node, open.cell)
  // Without a matrix no place can be worked out; the press still counts as taken, and the text
  // stays open with its cursor unmoved.
  if (!matrix) return true
  const inverse = matrix.inverse()
  const placeOf = (event: PointerEvent): TextRange['head'] => {
    const { x, y } = inverse.transformPoint(at.point(event))
    // Asks for the current lines on each event, because the text may have changed since the press;
    // those of the press are the fallback.
    return placeAt(text.text?.lines ?? open.lines, x, y, measureStart)
  }
  const start = placeOf(press)
  const setRange = (head: TextRange['head'], anchor = head): void => text.edit({ run: () => ({ range: { anchor, head } }) })
  // With Shift the old anchor stays and only the head moves, so the selection is extended rather
  // than begun anew.
  const anchor = press.shiftKey ? open.range.anchor : start
  if (at.clicks < 2) setRange(start, anchor)
  else text.edit({ run: ({ paragraphs }) => ({ range: clickedRange(paragraphs, start, at.clicks) }) })
  let isAcrossCells = false
  const select = (event: PointerEvent): void => {
    const cell = node.type === 'table' && open.cell ? cellAt(node, at.point(event)) : undefined
    // Once the drag has entered another cell it selects cells to its end, even when the pointer
    // comes back to the first one.
    isAcrossCells ||= cell !== undefined && !isSameCell(cell, open.cell!)
    if (!isAcrossCells) setRange(placeOf(event), anchor)
    else if (cell) selectCells(desk, open.name, open.cell!, cell)
  }
  startDrag(press, { onMove: select, onDrop: select })
  return true
}

/**
 * A click on letters sets the cursor there. Empty places for text take it anywhere, as do cells of a table; a drawn shape may be there for
 * its outline alone, and is to be moved or deleted.
 */
function openTextAt(desk: SlidesDesk, at: Pointer, found: FoundNode, press: PointerEvent): void {
  const { node } = found
  const point = at.point(press)
  if (node.type !== 'table' && !hasText(node)) return
  const cell = node.type === 'table' ? cellAt(node, point) : undefined
  const layout = layoutOf(node, cell)
  if (node.type === 'table' && !cell) return
  const matrix = textMatrix(at.sheet, node, cell)
  const local = matrix?.inverse().transformPoint(point)
  // A quarter of the line's height is allowed on either side: with a height of 20 and letters from
  // 10 to 110, x counts from 5 to 115. A line without runs gives Infinity and -Infinity, and is
  // never hit.
  const isOnLetters = layout?.lines.some(({ top, height, runs }) => {
    const [first, last] = [Math.min(...runs.map(({ x }) => x)), Math.max(...runs.map(({ x, widthPx }) => x + widthPx))]
    return local && local.y >= top && local.y <= top + height && local.x >= first - height / 4 && local.x <= last + height / 4
  })
  const isForText = node.type === 'text' || (node.type === 'shape' && (node.placeholder !== undefined || node.txBox === true))
  // Beside the letters a single click opens only a cell or an empty place meant for text. For
  // other elements with text it takes a second click.
  if (!isOnLetters && !(isForText && isEmpty(node)) && !cell && at.clicks < 2) return
  // The range is worked out from the lines that the opened text hands over, not from the layout
  // used for the hit above. Without a local point the cursor goes to the very start.
  void desk.text.open(nameOf(node), cell, ({ lines, paragraphs }) => {
    const place = local ? placeAt(lines, local.x, local.y, measureStart) : { para: 0, offset: 0 }
    return clickedRange(paragraphs, place, at.clicks)
  })
}

/** A second click takes the word, a third one the paragraph. */
function clickedRange(paragraphs: readonly Pick<EditedParagraph, 'runs'>[], place: TextPlace, clicks: number): TextRange {
  // A paragraph that does not exist reads as empty. Three clicks on "Hello" in paragraph 1 give
  // offsets 0 to 5 there; more clicks give the same.
  const { para, offset } = place
  const content = textOf(paragraphs[para] ?? { runs: [] })
  if (clicks === 2) return wordAt(content, para, offset)
  return clicks > 2 ? { anchor: { para, offset: 0 }, head: { para, offset: content.length } } : { anchor: place, head: place }
}

/**
 * Touching edges still count as inside: in an area from 0 to 100, a box at x 20 with w 80 is
 * contained, one at x 30 is not.
 */
function contains(outer: Rect, { x, y, w, h }: Rect): boolean {
  return x >= outer.x && y >= outer.y && x + w <= outer.x + outer.w && y + h <= outer.y + outer.h
}
