// The lines between the columns of a table are moved with the pointer.

import type { Node } from 'prosemirror-model'
import { Plugin } from 'prosemirror-state'
import { TableMap, cellAround } from 'prosemirror-tables'
import type { EditorView } from 'prosemirror-view'
import { shownColumns } from '../../look/column-fit'
import type { DocumentLook } from '../../look/document-look'
import { moveColumnLine } from '../tables'

/** On both sides of a line. */
const REACH_PX = 4

interface ColumnLine {
  table: Node
  /** The place of the table. */
  at: number
  /** The column that ends there. */
  column: number
  element: HTMLTableElement
}

/** `layer` lies over the pages and has their measure; `zoom` is the one under which they are shown. */
export function columnLines(layer: HTMLElement, zoom: () => number, look: DocumentLook): Plugin {
  return new Plugin({
    props: {
      handleDOMEvents: {
        // Only while no button is held, so that the mark stays as it is during a drag.
        mousemove(view, event) {
          if (event.buttons === 0) view.dom.toggleAttribute('data-at-column-line', lineAt(view, event) !== undefined)
          return false
        },
        mousedown(view, event) {
          const line = event.button === 0 ? lineAt(view, event) : undefined
          if (!line) return false
          event.preventDefault()
          // Zoom and widths are read once, at the press, and hold for the whole drag.
          drag(view, line, event, { layer, zoom: zoom(), widths: shownColumns(line.table, look) })
          return true
        },
      },
    },
  })
}

/**
 * Near its right edge a cell answers its own last column, near its left edge the one before. The
 * left edge of the table gives -1 and so nothing.
 */
function lineAt(view: EditorView, { target, clientX }: MouseEvent): ColumnLine | undefined {
  const cell = view.editable && target instanceof Element ? target.closest('td') : null
  const element = cell?.closest('table')
  if (!cell || !element || getComputedStyle(element).direction === 'rtl') return undefined
  const { left, right } = cell.getBoundingClientRect()
  const isEnd = right - clientX <= REACH_PX
  if (!isEnd && clientX - left > REACH_PX) return undefined
  const $cell = cellAround(view.state.doc.resolve(view.posAtDOM(cell, 0)))
  const table = $cell?.node(-1)
  // The widths are counted by column, so a table whose list of columns does not match its cells is
  // left alone.
  if (!table || table.attrs.isLocked || table.attrs.columns.length !== TableMap.get(table).width) return undefined
  const rect = TableMap.get(table).findCell($cell!.pos - $cell!.start(-1))
  // `rect.right` is exclusive: a cell over columns 1 and 2 has left 1 and right 3, which gives 2
  // at its end and 0 at its start.
  const column = (isEnd ? rect.right : rect.left) - 1
  return column < 0 ? undefined : { table, at: $cell!.before(-1), column, element }
}

interface DragPlace {
  layer: HTMLElement
  zoom: number
  widths: readonly number[]
}

/**
 * Until the button is released only the guide moves; the document changes once, at the end.
 */
function drag(view: EditorView, { at, column, element }: ColumnLine, start: MouseEvent, { layer, zoom, widths }: DragPlace): void {
  const guide = document.createElement('div')
  guide.className = 'column-guide'
  const origin = layer.getBoundingClientRect()
  const { top, height, width } = element.getBoundingClientRect()
  // Measures from the screen include the zoom, those of the layer do not: 100 px at zoom 2 are 50
  // here.
  Object.assign(guide.style, { top: `${(top - origin.top) / zoom}px`, height: `${height / zoom}px` })
  const onMove = ({ clientX }: MouseEvent): void => void (guide.style.left = `${(clientX - origin.left) / zoom}px`)
  const onUp = ({ clientX }: MouseEvent): void => {
    guide.remove()
    removeEventListener('mousemove', onMove)
    // `width` is the zoomed one, so the zoom cancels out: 9000 twips over 600 px make 15 for each
    // pixel, and a move of 10 px gives 150.
    const twipsPerPx = widths.reduce((sum, one) => sum + one, 0) / width
    const moved = Math.round((clientX - start.clientX) * twipsPerPx)
    if (moved !== 0) moveColumnLine(at, widths, column, moved)(view.state, view.dispatch)
  }
  onMove(start)
  layer.append(guide)
  // On the window, so that the drag goes on and ends outside the table, too.
  addEventListener('mousemove', onMove)
  addEventListener('mouseup', onUp, { once: true })
}
