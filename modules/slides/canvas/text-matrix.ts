// Where a text was painted, whatever turns and mirrors it.

import type { ShapeNode, TableNode } from '../../../main/slides/render/channels'
import { boxWithText, type Cell } from '../text/text-editing'
import { turnOf } from '../text/turned-text'

/** From the units of the text's layout to those of the slide. Nothing where no text has been painted. */
export function textMatrix(sheet: Element, node: ShapeNode | TableNode, cell: Cell | undefined): DOMMatrix | undefined {
  const root = sheet.querySelector<SVGSVGElement>('.painted-slide > svg')
  const texts = root?.querySelectorAll<SVGGElement>(`[data-node="${CSS.escape(node.id)}"] [data-text]`) ?? []
  const index =
    node.type === 'table' ? node.cells.filter(({ text }) => text).findIndex(({ row, col }) => row === cell?.row && col === cell.col) : 0
  const slide = root?.getScreenCTM()
  const text = texts[index]?.getScreenCTM()
  const box = boxWithText(node, cell)
  if (!slide || !text) return undefined
  const painted = DOMMatrix.fromMatrix(slide).inverse().multiply(DOMMatrix.fromMatrix(text))
  return box?.text ? painted.multiply(turnOf(box.text, box)) : painted
}
