// Reads the description of a page that a language model has written. What is wrong with it is left out or held within limits, so
// that one bad number does not cost the whole page.

import { errorText, listOf, present, recordOf, textOf, type JsonRecord } from '../../../../common'
import { SPEC_CANVAS_W } from './channels'

export interface PageSpec {
  background?: string
  elements: PageSpecElement[]
}

export type PageSpecElement = PageSpecImage | PageSpecText | PageSpecShape

/** In pixels of the canvas. */
export interface PageSpecBox {
  x: number
  y: number
  w: number
  h: number
}

export interface PageSpecImage extends PageSpecBox {
  type: 'image'
  url: string
}

export interface PageSpecText extends PageSpecBox {
  type: 'text'
  paragraphs: PageSpecParagraph[]
  valign?: VerticalAlign
}

export interface PageSpecShape extends PageSpecBox {
  type: 'shape'
  shape: string
  fill?: string
  stroke?: { color: string; widthPt: number }
  paragraphs?: PageSpecParagraph[]
  valign?: VerticalAlign
}

export type VerticalAlign = (typeof VERTICAL)[number]

export interface PageSpecParagraph {
  /** At least one. */
  runs: PageSpecRun[]
  align?: (typeof ALIGNMENTS)[number]
  lineSpacingPct?: number
  spaceBeforePt?: number
  spaceAfterPt?: number
  bullet?: true
}

export interface PageSpecRun {
  text: string
  sizePt?: number
  bold?: true
  italic?: true
  color?: string
  font?: string
}

export type PageSpecResult = { ok: true; spec: PageSpec; warnings: string[] } | { ok: false; error: string }

const SPEC_CANVAS_H = 720
const MAX_ELEMENTS = 48
const MAX_IMAGES = 8
const MAX_TEXT_LEN = 4000
const MAX_FONT_LEN = 80
const SIZE_PT = [6, 160] as const
const LINE_SPACING_PCT = [60, 300] as const
const SPACE_PT = [0, 96] as const
const STROKE_PT = [0.25, 24] as const

const VERTICAL = ['top', 'middle', 'bottom'] as const
const ALIGNMENTS = ['left', 'center', 'right', 'justify'] as const
const SHAPE_KINDS = new Set(
  (
    'rect roundRect ellipse triangle rightArrow leftArrow upArrow downArrow chevron diamond parallelogram trapezoid hexagon pentagon ' +
    'pie donut star5 heart cloud line lineArrow'
  ).split(' '),
)
/** Shapes that show something without any colour. */
const LINES = new Set(['line', 'lineArrow'])

const DECIMAL = /^[+-]?(?:\d+\.?\d*|\.\d+)(?:e[+-]?\d+)?$/i
const COLOR = /^#?([0-9a-f]{3}|[0-9a-f]{6}|[0-9a-f]{8})$/i

/** An element that is left out, with the reason. */
class Dropped extends Error {}

/** There may be other text around the description. */
export function parsePageSpec(raw: string, width = SPEC_CANVAS_W, height = SPEC_CANVAS_H): PageSpecResult {
  const [from, to] = [raw.indexOf('{'), raw.lastIndexOf('}')]
  if (from < 0 || to < from) return { ok: false, error: 'no JSON object found in the output' }
  let page: JsonRecord
  try {
    page = recordOf(JSON.parse(raw.slice(from, to + 1)))
  } catch (error) {
    return { ok: false, error: `invalid JSON: ${errorText(error)}` }
  }
  const { elements: list } = page
  if (!Array.isArray(list) || list.length === 0) return { ok: false, error: 'the "elements" array is missing or empty' }

  const elements: PageSpecElement[] = []
  const warnings: string[] = []
  for (const [index, entry] of listOf(list).entries()) {
    if (elements.length === MAX_ELEMENTS) {
      warnings.push(`element cap ${MAX_ELEMENTS} reached; the rest were dropped`)
      break
    }
    const warn = (text: string): void => void warnings.push(`element ${index}: ${text}`)
    try {
      const images = elements.filter(({ type }) => type === 'image').length
      elements.push(readElement(entry, boxOf(entry, width, height), images, warn))
    } catch (error) {
      if (!(error instanceof Dropped)) throw error
      warn(`${error.message}, dropped`)
    }
  }
  if (elements.length === 0) return { ok: false, error: `no valid elements (${warnings.join('; ') || 'all dropped'})` }
  return { ok: true, spec: present({ background: normColor(page['background']), elements }), warnings }
}

function boxOf(entry: JsonRecord, width: number, height: number): PageSpecBox {
  const [x, y, w, h] = ['x', 'y', 'w', 'h'].map(name => num(entry[name]))
  if (x === undefined || y === undefined || w === undefined || h === undefined) throw new Dropped('missing/non-numeric x/y/w/h')
  const [left, top] = [limited(x, [0, width - 1]), limited(y, [0, height - 1])]
  const box = { x: left, y: top, w: Math.min(w - (left - x), width - left), h: Math.min(h - (top - y), height - top) }
  if (x >= width || y >= height || box.w < 1 || box.h < 1) throw new Dropped(`outside the ${width}x${height} canvas`)
  return box
}

function readElement(entry: JsonRecord, box: PageSpecBox, images: number, warn: (text: string) => void): PageSpecElement {
  const paragraphs = listOf(entry['paragraphs']).map(paragraphOf)
  const hasText = paragraphs.some(({ runs }) => runs.some(({ text }) => text.trim() !== ''))
  const valign = VERTICAL.find(name => name === entry['valign'])
  switch (entry['type']) {
    case 'image': {
      const url = textOf(entry['url']).trim()
      if (!/^https?:\/\//.test(url)) throw new Dropped('image url must be http(s)')
      if (images === MAX_IMAGES) throw new Dropped(`image cap ${MAX_IMAGES} reached`)
      return { type: 'image', url, ...box }
    }
    case 'text':
      if (!hasText) throw new Dropped('text element without any text')
      return present<PageSpecText>({ type: 'text', ...box, paragraphs, valign })
    case 'shape': {
      const named = typeof entry['shape'] === 'string' ? entry['shape'].trim() : 'rect'
      const shape = SHAPE_KINDS.has(named) ? named : 'rect'
      if (shape !== named) warn(`unknown shape "${named}", using rect`)
      const [fill, stroke] = [normColor(entry['fill']), strokeOf(recordOf(entry['stroke']))]
      if (!fill && !stroke && !LINES.has(shape)) throw new Dropped('shape without fill or stroke')
      return present<PageSpecShape>({ type: 'shape', shape, ...box, fill, stroke, paragraphs: hasText ? paragraphs : undefined, valign })
    }
    default:
      throw new Dropped(`unknown type "${String(entry['type'])}"`)
  }
}

function strokeOf({ color: given, widthPt }: JsonRecord): PageSpecShape['stroke'] {
  const color = normColor(given)
  return color ? { color, widthPt: limited(num(widthPt) ?? 1, STROKE_PT) } : undefined
}

function paragraphOf(entry: JsonRecord): PageSpecParagraph {
  const runs = listOf(entry['runs']).map(runOf)
  const space = (name: string): number | undefined => {
    const points = num(entry[name])
    return points === undefined ? undefined : limited(points, SPACE_PT)
  }
  const lineSpacing = num(entry['lineSpacingPct'])
  return present<PageSpecParagraph>({
    runs: runs.length > 0 ? runs : [{ text: '' }],
    align: ALIGNMENTS.find(name => name === entry['align']),
    lineSpacingPct: lineSpacing ? limited(lineSpacing, LINE_SPACING_PCT) : undefined,
    spaceBeforePt: space('spaceBeforePt'),
    spaceAfterPt: space('spaceAfterPt'),
    bullet: entry['bullet'] === true || undefined,
  })
}

function runOf(entry: JsonRecord): PageSpecRun {
  const size = num(entry['sizePt'])
  return present<PageSpecRun>({
    text: textOf(entry['text']).slice(0, MAX_TEXT_LEN),
    sizePt: size ? limited(size, SIZE_PT) : undefined,
    bold: entry['bold'] === true || undefined,
    italic: entry['italic'] === true || undefined,
    color: normColor(entry['color']),
    font: textOf(entry['font']).trim().slice(0, MAX_FONT_LEN) || undefined,
  })
}

/** Models write numbers as texts too. An empty one counts as 0. */
function num(value: unknown): number | undefined {
  const text = typeof value === 'string' ? value.trim() : undefined
  const number = text === undefined ? value : text === '' ? 0 : DECIMAL.test(text) ? Number(text) : undefined
  return typeof number === 'number' && Number.isFinite(number) ? number : undefined
}

function normColor(value: unknown): string | undefined {
  const [, digits] = COLOR.exec(textOf(value).trim()) ?? []
  if (digits === undefined) return undefined
  return `#${digits.length === 3 ? digits.replace(/./g, '$&$&') : digits}`.toUpperCase()
}

function limited(value: number, [least, most]: readonly [number, number]): number {
  return Math.min(Math.max(value, least), most)
}
