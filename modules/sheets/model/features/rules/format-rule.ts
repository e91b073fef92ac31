import type { CellStyle, ConditionalRule } from '../../../../../main/xlsx/contract'

export const KEPT_LOOKS = ['numberFormat', 'borderTop', 'borderBottom', 'borderLeft', 'borderRight'] as const

/** As the file tells it, with what it gives to its cells. */
export interface FormatRule extends ConditionalRule {
  look?: HighlightLook
}

/** Numbers and borders are shown as the file has them, and a changed rule keeps them there. */
export interface HighlightLook extends Partial<Pick<CellStyle, (typeof KEPT_LOOKS)[number]>> {
  bold?: boolean
  italic?: boolean
  underline?: boolean
  strikethrough?: boolean
  /** "#" and six digits. */
  fontColor?: string
  fillColor?: string
}
