// The look of tables that are there.

import { ElementFinder, editChild, editFirst, element, flagAttr, rawAttr, setAttrs } from '../../../office-graphics/markup'
import { applySplices } from '../../../office-graphics/xml'
import { TABLE_FLAGS, type Slide, type TableFlags } from '../../model'
import { setElementXml } from '../durable-ids'
import { hex6, solidFill } from '../shapes/colors'
import { FILL_TAGS } from '../shapes/shape-parts'
import { EDGES, edgeXml } from './new-tables'

export interface TableStyleEdit extends Partial<TableFlags> {
  /** In the place of what the table says; a table from right to left stays one. */
  tblPrXml?: string
  /** Counts only without `tblPrXml`, as the flags do. */
  rtl?: boolean
  /** "none" for cells without a fill; an empty text gives them that of the table again. */
  shadingColor?: string
  /** "all" needs a colour. */
  borderPreset?: 'all' | 'none'
  borderColor?: string
  borderWidthEmu?: number
  /** Takes the fills and lines of the cells away first. */
  clearDirectFormatting?: boolean
  /** All cells without this. `col` counts the cells of the row, also those that merged ones cover. */
  cells?: readonly { row: number; col: number }[]
}

const TABLE_ORDER = ['a:tblPr', 'a:tblGrid', 'a:tr']
export const CELL_ORDER = ['a:txBody', 'a:tcPr', 'a:extLst']
const DIAGONALS = ['a:lnTlToBr', 'a:lnBlToTr']
const CELL_LOOK_ORDER = [...EDGES, ...DIAGONALS, 'a:cell3D', ...FILL_TAGS, 'a:headers', 'a:extLst']

/** False when the slide has no such table. */
export function editTableStyle(slide: Slide, elementId: string, edit: TableStyleEdit): boolean {
  const table = slide.elements.find(({ id }) => id === elementId)
  if (table?.type !== 'table') return false
  setElementXml(
    table,
    editFirst(table.anchor.originalXml, 'a:tbl', xml => patchTableStyleXml(xml, edit)),
  )
  slide.structureDirty = true
  return true
}

function patchTableStyleXml(table: string, edit: TableStyleEdit): string {
  const { tblPrXml, cells, shadingColor, borderPreset, clearDirectFormatting } = edit
  const flag = (value: boolean | undefined): 1 | null | undefined => (value === undefined ? undefined : value ? 1 : null)
  const flags = Object.fromEntries([...TABLE_FLAGS, 'rtl' as const].map(name => [name, flag(edit[name])]))
  const styled = editChild(table, TABLE_ORDER, 'a:tblPr', (old = '<a:tblPr/>') => {
    if (tblPrXml === undefined) return setAttrs(old, flags)
    const isRtl = flagAttr(old, 'rtl') && rawAttr(tblPrXml, 'rtl') === undefined
    return isRtl ? setAttrs(tblPrXml, { rtl: 1 }) : tblPrXml
  })
  if (shadingColor === undefined && borderPreset === undefined && !clearDirectFormatting) return styled
  const finder = new ElementFinder(styled)
  const places = Array.from(finder.all('a:tr'), row => [...finder.all('a:tc', row.contentFrom, row.contentTo)])
  const edited = cells ? new Set(cells.flatMap(({ row, col }) => places[row]?.[col] ?? [])) : places.flat()
  const splices = Array.from(edited, ({ from, to }) => {
    const cell = styled.slice(from, to)
    return { from, to, insert: editChild(cell, CELL_ORDER, 'a:tcPr', (look = '<a:tcPr/>') => editedLook(look, edit)) }
  })
  return applySplices(styled, splices)
}

function editedLook(look: string, edit: TableStyleEdit): string {
  const { shadingColor, borderPreset, borderColor, borderWidthEmu = 12_700, clearDirectFormatting } = edit
  let xml = look
  const put = (name: string | readonly string[], child: string): void => {
    xml = editChild(xml, CELL_LOOK_ORDER, name, () => child)
  }
  if (clearDirectFormatting) for (const name of [FILL_TAGS, ...EDGES, ...DIAGONALS]) put(name, '')
  if (shadingColor !== undefined) {
    put(FILL_TAGS, shadingColor === 'none' ? '<a:noFill/>' : shadingColor && solidFill(hex6(shadingColor)))
  }
  if (borderPreset !== undefined) {
    const line = (edge: string): string => {
      if (borderPreset === 'none') return element(edge, { w: 0 }, '<a:noFill/>')
      return borderColor ? edgeXml(edge, borderColor, { w: Math.round(borderWidthEmu) }) : ''
    }
    for (const edge of EDGES) put(edge, line(edge))
  }
  return xml
}
