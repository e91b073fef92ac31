// Lines around paragraphs. They stand outside of the text.

import type { BorderLine, ParagraphFormat } from '../../../main/docx'
import type { Css } from './css'
import { lineCss, lineWidthPt } from './table-css'

const SIDE_SPACE_PT = 4
type Lined = Pick<ParagraphFormat, 'borders' | 'borderLines'>
const SIDES = { t: 'top', b: 'bottom', l: 'left', r: 'right' } as const

export function borderCss({ borders, borderLines = {} }: Lined): Css {
  const css: Css = {}
  for (const [letter, side] of Object.entries(SIDES) as ['t' | 'b' | 'l' | 'r', string][]) {
    if (!borders?.includes(letter)) continue
    css[`border-${side}`] = lineCss(tableLine(borderLines[letter]))
    css[`padding-${side}`] = `${borderLines[letter]?.spacePt ?? (letter === 't' || letter === 'b' ? 1 : SIDE_SPACE_PT)}pt`
  }
  return css
}

/** Such a line as the sides of tables have. */
function tableLine({ style = 'single', color, szPt }: NonNullable<Lined['borderLines']>['t'] = {}): BorderLine {
  return { style, color, szEighths: szPt && szPt * 8 }
}

/** Between a line at the side and the text. */
export function spaceTwips({ borders, borderLines = {} }: Lined, side: 'left' | 'right'): number {
  const letter = side === 'left' ? 'l' : 'r'
  return borders?.includes(letter) ? (borderLines[letter]?.spacePt ?? SIDE_SPACE_PT) * 20 : 0
}

export function outsideTwips(lined: Lined, side: 'left' | 'right'): number {
  const letter = side === 'left' ? 'l' : 'r'
  return lined.borders?.includes(letter) ? spaceTwips(lined, side) + lineWidthPt(tableLine(lined.borderLines?.[letter])) * 20 : 0
}
