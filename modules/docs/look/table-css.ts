// How tables, their rows and their cells look. Lines that a cell does not name come from the table, by its place in it: the page's
// style sheet takes them from the variables that are set here.

import type { Node } from 'prosemirror-model'
import type { BorderLine, TableCellModel, TableModel } from '../../../main/docx'
import { colour, colourOn, cssText, points, type Css } from './css'

/** The rest of a table's record, without rows and columns. */
export type TableFields = Partial<Omit<TableModel, 'rows' | 'colWidthsTwips' | 'colWidthsPct'>>
export type CellFields = Pick<
  Partial<TableCellModel>,
  | 'vAlign'
  | 'borders'
  | 'diagonals'
  | 'cellMarTwips'
  | 'textDirection'
  | 'bold'
  | 'italic'
  | 'color'
  | 'sizeHalfPoints'
  | 'paraJc'
  | 'paraIndent'
>

/** Borders of several lines are wider than what the file says, which is one of them. */
const SEVERAL_LINES = /^(?:double|triple|thin|thickThin)/
/** The browser draws nothing between two lines where both have less. */
const LEAST_DOUBLE_PT = 2.25
const SIDES = ['top', 'left', 'bottom', 'right'] as const
const INSIDE = { insideH: '--inside-h', insideV: '--inside-v' } as const
/** What a cell has left and right of its text unless the table says otherwise. */
export const CELL_MARGIN = 108
/** Text stands beside a table only where it has an inch. */
const LEAST_BESIDE = 1440

/** `columns` are shown, in twips, and so is the width of the page's text. */
export function tableCss({ attrs }: Node, columns: readonly number[], textTwips: number): string {
  const model = attrs.model as TableFields
  const { borders = {}, cellMarTwips = {}, align, floatSide, indentTwips = 0, bidiVisual } = model
  const total = columns.reduce((sum, width) => sum + width, 0)
  const isBesideText = (model.widthPct ? (textTwips * model.widthPct) / 100 : total) <= textTwips - LEAST_BESIDE
  const [start, end] = bidiVisual ? ['right', 'left'] : ['left', 'right']
  const overhang = `var(--overhang, 1) * ${points(cellMarTwips.left ?? CELL_MARGIN)}`
  const css: Css = {
    // The lines at its sides stand half outside of its columns (see row-lines.ts).
    width: model.widthPct ? `${model.widthPct}%` : total > 0 && `calc(${points(total)} + var(--sides, 0px))`,
    'background-color': colour(model.fill),
    direction: bidiVisual && 'rtl',
    // Each cell has the distance on its own side.
    ...(model.cellSpacingTwips && { 'border-collapse': 'separate', 'border-spacing': points(2 * model.cellSpacingTwips) }),
    ...(floatSide
      ? {
          float: isBesideText && floatSide,
          [`margin-${floatSide}`]: `var(--shift-${floatSide}, 0px)`,
          [floatSide === 'right' ? 'margin-left' : 'margin-right']: isBesideText ? '9pt' : 'auto',
        }
      : {
          [`margin-${start}`]: align
            ? alignedMargin(model, total)
            : `calc(${points(indentTwips)} - ${overhang} + var(--shift-${start}, 0px) - var(--side, 0px))`,
          [`margin-${end}`]: (align === 'center' || (!align && bidiVisual)) && 'auto',
          'max-width': !hasOwnWidth(model) && `calc(100% - ${points(indentTwips)} + 2 * ${overhang} + var(--sides, 0px))`,
        }),
  }
  for (const side of SIDES) {
    css[`--${side}`] = lineCss(borders[side])
    css[`--margin-${side}`] = points(cellMarTwips[side] ?? (isBeside(side) ? CELL_MARGIN : 0))
    if (isBeside(side)) css[`--line-${side}`] = `${drawnPx(lineWidthPx(borders.insideV))}px`
  }
  css['--line-above'] = lineWidthPt(borders.insideH) > 0 && `${lineWidthPt(borders.insideH)}pt`
  for (const [side, variable] of Object.entries(INSIDE)) css[variable] = lineCss(borders[side as 'insideH'])
  return cssText(css)
}

/** Automatic margins leave a table that is wider than the text where that begins; it reaches over both edges instead, or over the left. */
function alignedMargin(model: TableFields, widthTwips: number): string {
  if (!hasOwnWidth(model) || model.widthPct || widthTwips === 0) return 'auto'
  const room = `(100% - var(--shift-left, 0px) - var(--shift-right, 0px) - ${points(widthTwips)} - var(--sides, 0px))`
  return `calc(${room} / ${model.align === 'center' ? 2 : 1} + var(--shift-left, 0px))`
}

/** The file names one for the whole table. */
export function hasOwnWidth({ autoLayout, widthPct }: TableFields): boolean {
  return !autoLayout || widthPct !== undefined
}

/** Lines between rows are no part of their height. Where nobody knows those of the neighbours (see row-lines.ts), the row's own count. */
export function rowCss(row: Node): string | null {
  const { heightTwips, isExactHeight } = row.attrs
  if (!heightTwips) return null
  const exact = isExactHeight ? `--exact:${points(heightTwips)};` : ''
  const lines = row.children.map(cell => lineWidthPt((cell.attrs.model as CellFields).borders?.top))
  return `${exact}height:calc(${points(heightTwips)} + var(--lines, max(var(--line-above, 0pt), ${Math.max(0, ...lines)}pt)) + var(--begun, 0px));`
}

/** Whether a row of a table inside a cell may go on on the next page. A merged cell has no place in the rows below its first. */
export function breaksInCell({ children, attrs }: Node): boolean {
  return children.every(cell => cell.attrs.rowspan === 1) && !attrs.cantSplit && !attrs.isExactHeight
}

export function cellCss({ attrs }: Node): string | null {
  const { fill, model, isGap } = attrs as { fill: string | null; model: CellFields; isGap: boolean }
  if (isGap) return 'border:0;'
  const css: Css = {
    background: model.diagonals && diagonalsCss(model.diagonals),
    'background-color': colour(fill ?? undefined),
    // For text that says nothing of its own.
    color: colour(model.color) ?? colourOn(fill ?? undefined),
    'font-weight': model.bold && 'bold',
    'font-style': model.italic && 'italic',
    'text-align': alignCss(model.paraJc),
    '--table-left': model.paraIndent?.leftTwips !== undefined && points(model.paraIndent.leftTwips),
    '--table-right': model.paraIndent?.rightTwips !== undefined && points(model.paraIndent.rightTwips),
    '--table-size': model.sizeHalfPoints && `${model.sizeHalfPoints / 2}pt`,
    'vertical-align': model.vAlign === 'center' ? 'middle' : model.vAlign,
    'writing-mode': model.textDirection && 'vertical-rl',
    rotate: model.textDirection === 'btLr' && '180deg',
  }
  for (const side of SIDES) {
    const line = model.borders?.[side]
    if (line) css[`border-${side}`] = lineCss(line)
    if (line && isBeside(side)) css[`--line-${side}`] = `${drawnPx(lineWidthPx(line))}px`
    const margin = model.cellMarTwips?.[side]
    if (margin !== undefined) css[`--margin-${side}`] = points(margin)
  }
  return cssText(css) || null
}

/** The alignment of paragraphs in a table that say nothing of their own. */
export function alignCss(jc: string | undefined): string | undefined {
  return jc === 'both' ? 'justify' : jc
}

function isBeside(side: (typeof SIDES)[number]): boolean {
  return side === 'left' || side === 'right'
}

export function lineWidthPx(line: BorderLine | undefined): number {
  return (lineWidthPt(line) * 4) / 3
}

/** What the browser makes of a line so wide. */
export function drawnPx(width: number): number {
  return width === 0 ? 0 : Math.max(1, Math.floor(width * devicePixelRatio)) / devicePixelRatio
}

export function lineWidthPt(line: BorderLine | undefined): number {
  if (!line || line.style === 'none' || line.style === 'nil') return 0
  const width = Math.max(0.5, (line.szEighths ?? 4) / 8)
  if (!SEVERAL_LINES.test(line.style)) return width
  // A thin line beside a thick one has a size of its own.
  return Math.max(LEAST_DOUBLE_PT, line.style.startsWith('thi') ? width + 1.5 : 3 * width)
}

/** Above a cell that is not in the table's first row; '0' for none. */
export function topLineCss({ borders }: CellFields): string {
  const line = borders?.top
  return !line ? 'var(--inside-h)' : lineWidthPt(line) === 0 ? '0' : lineCss(line)
}

export function lineCss(line: BorderLine | undefined): string {
  if (!line || lineWidthPt(line) === 0) return '0 none'
  return `${lineWidthPt(line)}pt ${lineStyleCss(line.style)} ${colour(line.color) ?? '#000000'}`
}

/** What the browser has for a line of a document. */
function lineStyleCss(style: string): string {
  if (SEVERAL_LINES.test(style)) return 'double'
  if (style === 'dotted') return style
  return /^(?:dash|dot(?:Dot)?Dash)/.test(style) ? 'dashed' : 'solid'
}

/** From corner to corner, however large the cell is. */
function diagonalsCss({ down, up }: NonNullable<CellFields['diagonals']>): string | undefined {
  const drawn = (line: BorderLine | undefined, from: number, to: number): string =>
    lineWidthPt(line) === 0
      ? ''
      : `<line x1='0' y1='${from}' x2='1' y2='${to}' stroke='${colour(line!.color) ?? 'black'}' stroke-width='${lineWidthPt(line)}pt' vector-effect='non-scaling-stroke'/>`
  const lines = drawn(down, 0, 1) + drawn(up, 1, 0)
  const svg = `<svg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 1 1' preserveAspectRatio='none'>${lines}</svg>`
  return lines ? `url("data:image/svg+xml,${encodeURIComponent(svg)}") 0 0 / 100% 100% no-repeat` : undefined
}
