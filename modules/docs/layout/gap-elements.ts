// The gaps between pages as elements in the editor's text, also inside paragraphs and tables. page-gaps.ts gives them their height.

import type { Node, ResolvedPos } from 'prosemirror-model'
import { Decoration } from 'prosemirror-view'
import type { BlockDom } from './block-dom'
import type { PagePlace } from './page-places'
import { cellsFromAbove, headerRows } from './tables/table-rows'

/** What is left of the page above and the edges of both; the view gives it its height. */
export function gapBefore(doc: Node, { at, cells }: PagePlace, page: number, blocks: BlockDom): Decoration[] {
  const place = doc.resolve(at)
  if (place.depth === 0) return [gapWidget(at, page, () => make('div'))]
  const node = place.node(1)
  if (node.isTextblock) return [gapWidget(at, page, () => make('span'))]
  if (place.depth > 1) return cells ? gapsInRow(doc, cells, page) : []
  const merged = cellsFromAbove(node, place.index(1))
  const gap = gapWidget(at, page, () =>
    gapRow(
      node,
      merged.reduce((sum, { columns }) => sum + columns, 0),
    ),
  )
  // Further elements would stand in the merged cells' way; the paper shows them.
  if (merged.length > 0) return [gap]
  const repeated = Array.from({ length: Math.min(place.index(1), headerRows(node)) }, (_, row) =>
    Decoration.widget(at, () => repeatedRow(blocks, doc, place.index(0), row), {
      side: -1,
      key: `header-${page}-${row}`,
      ignoreSelection: true,
    }),
  )
  return [gap, ...repeated]
}

/** `taken` columns belong to merged cells. */
function gapRow(table: Node, taken = 0): HTMLElement {
  const row = make('tr')
  const cell = document.createElement('td')
  cell.colSpan = ((table.attrs.columns as number[]).length || table.firstChild!.childCount) - taken
  if (taken > 0) row.dataset.merged = ''
  row.append(cell)
  return row
}

function gapsInRow(doc: Node, cells: readonly number[], page: number): Decoration[] {
  const places = cells.map(at => doc.resolve(Math.min(at, doc.content.size))).filter(({ depth }) => depth > 2)
  const isOpen = (place: ResolvedPos): boolean => place.pos < place.end(3)
  const isSingle = (place: ResolvedPos): boolean => place.node(3).attrs.rowspan === 1
  // Where only merged cells go on, one of the others holds the row's end, or the rows above would grow, too.
  const holder = places.some(place => isSingle(place) && isOpen(place)) ? undefined : places.find(isSingle)
  return places.flatMap((place, index) => {
    const { parent, pos } = place
    const top = cellsAround(place).map(depth => Decoration.node(place.before(depth), place.after(depth), { style: 'vertical-align:top' }))
    if (!isOpen(place) && place !== holder) return top
    const toDOM = (): HTMLElement => (parent.isTextblock ? make('span') : parent.type.name === 'table' ? gapRow(parent) : make('div'))
    return [...top, gapWidget(pos, page, toDOM, index)]
  })
}

/** Also those of tables inside cells. */
function cellsAround(place: ResolvedPos): number[] {
  return Array.from({ length: place.depth }, (_, index) => index + 1).filter(depth => place.node(depth).type.name === 'table_cell')
}

function repeatedRow(blocks: BlockDom, doc: Node, index: number, row: number): HTMLElement {
  const element = (blocks.element(doc, index, 0, row + 1) as HTMLTableElement).rows[row]!
  element.contentEditable = 'false'
  return element
}

function gapWidget(at: number, page: number, toDOM: () => HTMLElement, cell = 0): Decoration {
  return Decoration.widget(
    at,
    () => {
      const element = toDOM()
      element.dataset.page = String(page)
      return element
    },
    { side: -1, key: `page-${page}-${cell}`, ignoreSelection: true, stopEvent: () => true, marks: [] },
  )
}

function make(name: string): HTMLElement {
  const element = document.createElement(name)
  element.className = 'page-gap'
  element.contentEditable = 'false'
  return element
}
