// What the families of diagrams draw on, and with: boxes with text, whose letters fit.

import { EMU_PER_PT } from '../../../office-graphics/geometry'
import { escapeXmlText } from '../../../office-graphics/xml'
import { element } from '../../../office-graphics/markup'
import { dgmTint } from './diagram-colors'
import { dgmBulletLines, type BulletLine, type DiagramNode } from './data-model'

export interface Stage {
  /** The frame's size in EMU. Shapes are placed from its upper left corner. */
  width: number
  height: number
  /** At least one. */
  roots: readonly DiagramNode[]
  /** At least one. */
  colors: readonly string[]
  /** The last word of the layout's address, such as "hProcess3". */
  layoutId: string
  layoutXml: string | undefined
}

export interface Box {
  x: number
  y: number
  w: number
  h: number
}

export interface SyntheticShape extends Box {
  prst?: string
  /** The handles of the preset, by the names of their guides. */
  guides?: Readonly<Record<string, number>>
  /** XML. Without it the shape has no fill. */
  fill?: string
  /** A thin outline of that colour. */
  stroke?: string
  /** 60000ths of a degree. */
  rot?: number
  lines?: readonly TextLine[]
  anchor?: 't' | 'ctr'
  align?: 'l' | 'ctr'
  textColor?: string
}

export interface TextLine extends BulletLine {
  sizePt: number
  isBold?: boolean
}

export const DARK_TEXT = '#333333'
export const HAIRLINE = 9525

const BULLET_INDENT = 228_600
const BULLET_HANG = -114_300

/** What a node is painted with: its own fill, or the colour whose turn it is. */
export interface NodePaint {
  fill: string
  /** Absent for a fill of the node's own, which no family tints. */
  color?: string
}

export function paintOf({ colors }: Stage, node: DiagramNode, turn: number): NodePaint {
  if (node.fill) return { fill: node.fill.xml }
  const color = colors[turn % colors.length]!
  return { fill: solid(color), color }
}

export function tinted({ fill, color }: NodePaint, share: number): string {
  return color ? solid(dgmTint(color, share)) : fill
}

export function solid(color: string): string {
  return `<a:solidFill>${rgb(color)}</a:solidFill>`
}

export function textsAt(texts: readonly string[], sizePt: number, isBold?: boolean): TextLine[] {
  return texts.map(text => ({ text, level: 0, sizePt, ...(isBold && { isBold }) }))
}

export function bulletsAt(node: DiagramNode, sizePt: number): TextLine[] {
  return dgmBulletLines(node).map(line => ({ ...line, sizePt }))
}

/** A font size for so many lines in a box of that height. */
export function fitSize(height: number, lineCount: number, cap = 26): number {
  return clamp(((height / EMU_PER_PT) * 0.82) / Math.max(lineCount, 1) / 1.35, 8, cap)
}

/** The same for texts that may have to be broken into several lines. */
export function fitSizeW(height: number, width: number, texts: readonly string[], cap = 26): number {
  const usableWidth = (width / EMU_PER_PT) * 0.92
  const usableHeight = (height / EMU_PER_PT) * 0.9
  let size = fitSize(height, texts.length, cap)
  const longestWord = texts.flatMap(text => text.split(/\s+/)).reduce((longest, word) => Math.max(longest, word.length), 0)
  if (longestWord > 0) size = Math.min(size, usableWidth / (0.62 * longestWord))
  for (let round = 0; round < 3; round++) {
    const lineCount = texts.reduce((sum, text) => sum + Math.max(1, Math.ceil((text.length * 0.62 * size) / usableWidth)), 0)
    const needed = lineCount * 1.35 * size
    if (needed <= usableHeight) break
    size *= Math.sqrt(usableHeight / needed)
  }
  return Math.max(size, 6)
}

export function clamp(value: number, low: number, high: number): number {
  return Math.max(low, Math.min(high, value))
}

/** The shape as a slide would hold it, so that it is read like any other. */
export function shapeXml(shape: SyntheticShape): string {
  const { x, y, w, h, rot, prst = 'rect', guides = {}, fill, stroke, lines = [], anchor = 'ctr' } = shape
  const box = element('a:off', { x: Math.round(x), y: Math.round(y) }) + element('a:ext', { cx: Math.round(w), cy: Math.round(h) })
  const handles = Object.entries(guides).map(([name, value]) => element('a:gd', { name, fmla: `val ${Math.round(value)}` }))
  const properties =
    element('a:xfrm', { rot: rot || undefined }, box) +
    element('a:prstGeom', { prst }, handles.length > 0 ? element('a:avLst', {}, handles.join('')) : '') +
    (fill ?? '<a:noFill/>') +
    (stroke ? element('a:ln', { w: HAIRLINE }, solid(stroke)) : '')
  const paragraphs = lines.map(line => paragraphXml(line, shape)).join('')
  const text = paragraphs && element('p:txBody', {}, element('a:bodyPr', { anchor }) + paragraphs)
  return element('p:sp', {}, element('p:spPr', {}, properties) + text)
}

function paragraphXml({ text, level, sizePt, isBold }: TextLine, { align = 'ctr', textColor = '#FFFFFF' }: SyntheticShape): string {
  const isBullet = level > 0
  const properties = element(
    'a:pPr',
    { algn: align, marL: isBullet ? BULLET_INDENT * level : undefined, indent: isBullet ? BULLET_HANG : undefined },
    isBullet ? '<a:buChar char="•"/>' : '<a:buNone/>',
  )
  const look = element('a:rPr', { sz: Math.round(sizePt * 100), b: isBold ? 1 : undefined }, solid(textColor))
  return element('a:p', {}, properties + element('a:r', {}, look + element('a:t', {}, escapeXmlText(text))))
}

function rgb(color: string): string {
  return element('a:srgbClr', { val: color.replace('#', '') })
}
