// The exact properties of rows and cells, kept beside what was read of them, so that a table can be written back without loss.

import { splitElement, type XmlChild } from '../../markup/children'
import type { TableCellModel } from '../../model'

/**
 * Gives each row's `w:trPr` and sets `rawTcPr` on the cells. Where elements and model do not match one to one, as with rows in
 * content controls or merged cells, nothing is kept: wrong properties would be worse than none.
 */
export function attachRawTablePr(tableXml: string, rows: readonly TableCellModel[][]): (string | null)[] {
  const elements = childrenNamed(tableXml, 'w:tbl', 'w:tr')
  if (elements.length !== rows.length) return rows.map(() => null)
  return elements.map(({ xml }, row) => {
    const cells = rows[row]!.filter(cell => !cell.gridGap)
    const cellElements = childrenNamed(xml, 'w:tr', 'w:tc')
    if (cellElements.length === cells.length)
      cellElements.forEach((cell, index) => {
        const properties = childrenNamed(cell.xml, 'w:tc', 'w:tcPr')[0]
        if (properties) cells[index]!.rawTcPr = properties.xml
      })
    return childrenNamed(xml, 'w:tr', 'w:trPr')[0]?.xml ?? null
  })
}

function childrenNamed(xml: string, parent: string, name: string): XmlChild[] {
  return splitElement(xml, parent)?.children.filter(child => child.name === name) ?? []
}
