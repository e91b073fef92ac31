// The format that a highlight rule gives to its cells.

import { editChild, element, filledElement } from '../../../office-graphics/markup'
import { toArgb } from '../../package'
import { parseColor } from './colors'

/** By the page's short keys: bold, italic, struck through, underlined, colour of the text and of the cell. */
export interface HighlightStyle {
  bl?: unknown
  it?: unknown
  st?: { s?: unknown } | null
  ul?: { s?: unknown } | null
  cl?: { rgb?: unknown } | null
  bg?: { rgb?: unknown } | null
  /** The file's format that the rule, or the one it was copied from, has had. */
  from?: unknown
}

const DXF_ORDER = ['font', 'numFmt', 'fill', 'alignment', 'border', 'protection']

/** `old` is the format that the rule had: its borders and number format, which the page cannot change, stay. */
export function buildDxfXml({ bl, it, st, ul, cl, bg }: HighlightStyle, old = '<dxf></dxf>'): string {
  const textColor = parseColor(cl?.rgb)
  const fillColor = parseColor(bg?.rgb)
  const font = [
    bl === 1 && '<b/>',
    it === 1 && '<i/>',
    st?.s === 1 && '<strike/>',
    ul?.s === 1 && '<u/>',
    textColor && element('color', { rgb: toArgb(textColor) }),
  ]
  const pattern = fillColor ? element('patternFill', {}, element('bgColor', { rgb: toArgb(fillColor) })) : ''
  const withFont = editChild(old, DXF_ORDER, 'font', () => filledElement('font', font.filter(Boolean).join('')))
  return editChild(withFont, DXF_ORDER, 'fill', () => filledElement('fill', pattern))
}
