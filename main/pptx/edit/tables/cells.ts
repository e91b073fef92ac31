// The text of cells, in the XML of a table's frame.

import { editChild, flagAttr, setAttrs } from '../../../office-graphics/markup'
import type { TableElement, TextAnchor, TextParagraph } from '../../model'
import { CELL_ORDER, patchTextBody } from '../../writer'
import { ANCHORS } from '../elements/body-properties'
import { editCells, readTable } from './table-markup'

export interface CellText {
  row: number
  col: number
  paragraphs: readonly TextParagraph[]
}

/** The texts of a table, without those of covered cells. */
export function cellTexts({ rows }: TableElement): CellText[] {
  return rows.flatMap((cells, row) =>
    cells.flatMap(({ merged, text }, col) => (merged || !text ? [] : { row, col, paragraphs: text.paragraphs })),
  )
}

/** All else in the cells stays. Nothing when one of them is not there, or covered by another. */
export function withCellTexts(xml: string, texts: readonly CellText[]): string | undefined {
  const edits = texts.map(({ paragraphs, ...place }) => ({
    ...place,
    edit: (cell: string) => editChild(cell, CELL_ORDER, 'a:txBody', (body = '<a:txBody/>') => patchTextBody(body, paragraphs)),
  }))
  return editOpenCells(xml, edits)
}

export function withCellAnchor(xml: string, row: number, col: number, anchor: TextAnchor): string | undefined {
  const edit = (cell: string): string =>
    editChild(cell, CELL_ORDER, 'a:tcPr', (look = '<a:tcPr/>') => setAttrs(look, { anchor: ANCHORS[anchor] }))
  return editOpenCells(xml, [{ row, col, edit }])
}

function editOpenCells(xml: string, edits: Parameters<typeof editCells>[1]): string | undefined {
  const table = readTable(xml)
  const isCovered = ({ row, col }: { row: number; col: number }): boolean => {
    const cell = table.rows[row]?.cells[col]
    const tag = cell && xml.slice(cell.from, cell.contentFrom)
    return ['hMerge', 'vMerge'].some(name => flagAttr(tag, name))
  }
  return edits.some(isCovered) ? undefined : editCells(table, edits)
}
