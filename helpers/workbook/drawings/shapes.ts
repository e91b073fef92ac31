// Shapes and text boxes: outline, fill, line and text. What a shape does not say itself comes from the theme, by number.

import { EMU_PER_PT, parseCustGeom } from '../../../main/office-graphics/geometry'
import { serializeXNode } from '../../../main/office-graphics/xml'
import type { VisualObject } from '../../../main/xlsx/contract'
import { allText, child, children, flagOf, indexOf, numberAttribute, type Element } from '../package'
import type { Theme } from '../styles'
import { drawingColor, solidFill, type DrawingPalette } from './colors'

type ShapeLook = Omit<VisualObject, 'id' | 'sheetId' | 'kind' | 'anchor'>

const MAX_PARAGRAPHS = 200

/** `shape` is an `sp` or a `cxnSp`. */
export function readShape(shape: Element, theme: Theme): ShapeLook {
  const properties = child(shape, 'spPr')
  const style = child(shape, 'style')
  const palette: DrawingPalette = { colors: theme.colors }
  const shapeType = child(properties, 'prstGeom')?.attributes['prst']
  const fontReference = child(style, 'fontRef')
  const textColor = drawingColor(fontReference, palette)
  return {
    ...(shapeType && { shapeType }),
    ...readCustomPath(properties),
    ...(shape.name === 'sp' && readFill(properties, style, theme)),
    ...readLine(properties, style, theme),
    ...(textColor && { textColor }),
    ...(fontReference?.attributes['idx'] === 'major' && { textFont: '+mj-lt' }),
    ...readText(child(shape, 'txBody'), palette),
  }
}

/** Turned shapes; degrees clockwise. */
export function readTurn(frame: Element | undefined): Pick<VisualObject, 'rotation' | 'flipH' | 'flipV'> {
  const rotation = (numberAttribute(frame, 'rot') ?? 0) / 60_000
  return {
    ...(rotation !== 0 && { rotation }),
    ...(flagOf(frame?.attributes['flipH']) && { flipH: true }),
    ...(flagOf(frame?.attributes['flipV']) && { flipV: true }),
  }
}

/** Paths come in a box of one by one. */
function readCustomPath(properties: Element | undefined): Pick<ShapeLook, 'customPath'> {
  const geometry = child(properties, 'custGeom')
  if (!geometry) return {}
  const extent = child(properties, 'xfrm', 'ext')
  const paths = parseCustGeom(serializeXNode(geometry.source), numberAttribute(extent, 'cx') ?? 0, numberAttribute(extent, 'cy') ?? 0)
  if (!paths) return {}
  const filled = [paths.path, paths.fillPath].filter(Boolean).join(' ')
  const d = [filled, paths.strokePath].filter(Boolean).join(' ')
  const isMixed = filled !== '' && paths.strokePath !== undefined
  return { customPath: { width: 1, height: 1, d, ...(filled === '' && { strokeOnly: true }), ...(isMixed && { fillD: filled }) } }
}

function readFill(properties: Element | undefined, style: Element | undefined, theme: Theme): Partial<ShapeLook> {
  const own = ['noFill', 'solidFill', 'gradFill', 'blipFill', 'pattFill', 'grpFill'].map(name => child(properties, name)).find(Boolean)
  if (own) return fillOf(own, { colors: theme.colors })
  const reference = child(style, 'fillRef')
  const fill = child(theme.formats, 'fillStyleLst')?.children[(indexOf(reference?.attributes['idx']) ?? 0) - 1]
  return fill ? fillOf(fill, { colors: theme.colors, placeholder: drawingColor(reference, { colors: theme.colors }) }) : {}
}

function fillOf(fill: Element, palette: DrawingPalette): Partial<ShapeLook> {
  if (fill.name === 'pattFill') {
    const color = drawingColor(child(fill, 'fgClr'), palette)
    return color ? { fillColor: color } : {}
  }
  if (fill.name !== 'gradFill') {
    const color = fill.name === 'solidFill' ? drawingColor(fill, palette) : undefined
    return color ? { fillColor: color } : {}
  }
  const stops = children(child(fill, 'gsLst'), 'gs').flatMap(stop => {
    const color = drawingColor(stop, palette)
    const position = (numberAttribute(stop, 'pos') ?? 0) / 100_000
    return color ? [{ position: Math.min(1, Math.max(0, position)), color }] : []
  })
  if (stops.length < 2) return stops[0] ? { fillColor: stops[0].color } : {}
  const angle = (numberAttribute(child(fill, 'lin'), 'ang') ?? 0) / 60_000
  return { fillColor: stops[stops.length >> 1]!.color, fillGradient: { angle, stops: stops.toSorted((a, b) => a.position - b.position) } }
}

function readLine(properties: Element | undefined, style: Element | undefined, theme: Theme): Partial<ShapeLook> {
  const line = child(properties, 'ln')
  const reference = child(style, 'lnRef')
  const index = indexOf(reference?.attributes['idx']) ?? 0
  if (child(line, 'noFill') || (index === 0 && !child(line, 'solidFill') && !child(line, 'gradFill'))) return { lineColor: 'none' }
  const themeLine = child(theme.formats, 'lnStyleLst')?.children[index - 1]
  const placeholder = drawingColor(reference, { colors: theme.colors })
  const color = solidFill(line, { colors: theme.colors }) ?? solidFill(themeLine, { colors: theme.colors, placeholder }) ?? placeholder
  const width = numberAttribute(line, 'w') ?? numberAttribute(themeLine, 'w')
  const dash = child(line, 'prstDash')?.attributes['val']
  const cap = line?.attributes['cap']
  return {
    ...(color && { lineColor: color }),
    ...(width !== undefined && { lineWidth: width / EMU_PER_PT }),
    ...(dash && dash !== 'solid' && { lineDash: dash }),
    ...(cap && { lineCap: cap }),
  }
}

function readText(body: Element | undefined, palette: DrawingPalette): Partial<ShapeLook> {
  const paragraphs = children(body, 'p').map(paragraph => {
    const align = child(paragraph, 'pPr')?.attributes['algn']
    const runs = paragraph.children.filter(({ name }) => ['r', 'fld', 'br'].includes(name)).map(run => readRun(run, palette))
    return { ...(align && { align }), runs }
  })
  const text = paragraphs.map(({ runs }) => runs.map(run => run.text).join('')).join('\n')
  if (text.trim() === '') return {}
  const { anchor, upright } = child(body, 'bodyPr')?.attributes ?? {}
  const look = { ...(anchor && { textAnchor: anchor }), ...(flagOf(upright) && { isTextUpright: true }) }
  return { ...look, paragraphs: paragraphs.slice(0, MAX_PARAGRAPHS), text }
}

function readRun(run: Element, palette: DrawingPalette): NonNullable<VisualObject['paragraphs']>[number]['runs'][number] {
  const look = child(run, 'rPr')
  const color = solidFill(look, palette)
  const size = numberAttribute(look, 'sz')
  const underline = look?.attributes['u']
  const font = child(look, 'latin')?.attributes['typeface']
  return {
    text: run.name === 'br' ? '\n' : allText(child(run, 't')),
    ...(color && { color }),
    ...(flagOf(look?.attributes['b']) && { bold: true }),
    ...(flagOf(look?.attributes['i']) && { italic: true }),
    ...(underline && underline !== 'none' && { underline: true }),
    ...(size !== undefined && { size: size / 100 }),
    ...(font && { font }),
  }
}
