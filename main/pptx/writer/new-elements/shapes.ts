// New shapes, text boxes and lines.

import { element } from '../../../office-graphics/markup'
import type { Sides } from '../../../office-graphics/paints'
import type { Offset, ShapeElement, Slide, TextBody, TextParagraph } from '../../model'
import { DEFAULT_BODY_INSETS, uid } from '../../reader'
import { creationIdXml } from '../creation-id'
import { nextCNvPrId } from '../shape-ids'
import { hex6, solidFill } from '../shapes/colors'
import { xfrmXml } from '../shapes/transforms'
import { generateParagraphXml } from '../text/paragraphs'
import { buildFillXml, type GradientPatch } from '../shapes/fills'
import { placedAt, presetXml, pushElement } from './placed'

export interface AddElementOptions {
  /** "textbox", one of `LINE_KINDS`, the name of a preset geometry, or one of its own. */
  kind: string | { geometryXml: string }
  offset: Offset
  paragraphs?: TextParagraph[]
  fillColor?: string
  /**
   * Goes before `fillColor` when both are given, since a shape has room for one fill in its XML.
   */
  gradient?: GradientPatch
  /** 60000ths of a degree, clockwise. */
  rot?: number
  stroke?: StrokeSpec
  bodyPr?: BodyPrSpec
}

export interface StrokeSpec {
  color: string
  widthEmu: number
}

export interface BodyPrSpec {
  wrap?: string
  anchor?: string
  insetsEmu?: Sides
  /** The text runs down the box, or up. */
  vert?: 'vert' | 'vert270'
}

interface LineKind {
  prst: string
  name: string
  head?: true
  tail?: true
}

/**
 * The keys are the `kind` values that become connectors instead of shapes. `head` and `tail` tell
 * which ends carry an arrow, so "lineArrow" has one at its end and "lineArrowDouble" one at both.
 */
export const LINE_KINDS = new Map<string, LineKind>([
  ['line', { prst: 'line', name: 'Straight Connector' }],
  ['lineArrow', { prst: 'straightConnector1', name: 'Straight Connector', tail: true }],
  ['lineArrowDouble', { prst: 'straightConnector1', name: 'Straight Connector', head: true, tail: true }],
  ['lineBent', { prst: 'bentConnector3', name: 'Elbow Connector' }],
  ['lineCurved', { prst: 'curvedConnector3', name: 'Curved Connector' }],
])
/**
 * A line without a stroke could not be seen, so it falls back to black, one point wide (12,700
 * EMU). Other shapes have no such default and stay without an outline.
 */
const DEFAULT_LINE_STROKE: StrokeSpec = { color: '#000000', widthEmu: 12_700 }
const ARROW = { type: 'triangle', w: 'med', len: 'med' } as const

/** The slide has to be read again to show the whole element. Only a text box has text without an outline around it. */
export function addElement(slide: Slide, options: AddElementOptions): ShapeElement {
  // The lines are looked up first, so "line" becomes a connector although it is also a preset
  // geometry. A kind with its own geometry is never a line.
  const line = typeof options.kind === 'string' ? LINE_KINDS.get(options.kind) : undefined
  return pushElement(slide, line ? newLine(slide, options, line) : newShape(slide, options))
}

/**
 * Of the options a line takes its place and stroke. It gets no text body, because `p:cxnSp` has no
 * place for one.
 */
function newLine(
  slide: Slide,
  { offset, stroke = DEFAULT_LINE_STROKE }: AddElementOptions,
  { prst, name, head, tail }: LineKind,
): ShapeElement {
  const id = nextCNvPrId(slide)
  const nonVisual = element('p:cNvPr', { id, name: `${name} ${id}` }, creationIdXml()) + '<p:cNvCxnSpPr/><p:nvPr/>'
  // The schema wants the head before the tail, and both after the fill of the line, which is why
  // `strokeXml` puts them last.
  const ends = (head ? element('a:headEnd', ARROW) : '') + (tail ? element('a:tailEnd', ARROW) : '')
  const properties = xfrmXml(placedAt(offset)) + presetXml(prst) + strokeXml(stroke, { cap: 'flat' }, ends)
  return {
    id: uid('spnew'),
    type: 'shape',
    anchor: { originalXml: element('p:cxnSp', {}, element('p:nvCxnSpPr', {}, nonVisual) + element('p:spPr', {}, properties)) },
    transform: placedAt(offset),
    presetGeometry: prst,
    fill: { type: 'none' },
    stroke: { ...strokeOf(stroke), ...(head && { headEnd: ARROW }), ...(tail && { tailEnd: ARROW }) },
  }
}

function newShape(
  slide: Slide,
  { kind, offset, rot = 0, fillColor, gradient, stroke, bodyPr, ...options }: AddElementOptions,
): ShapeElement {
  const id = nextCNvPrId(slide)
  const isTextBox = kind === 'textbox'
  // A text body must hold at least one paragraph, so a missing or empty list becomes one paragraph
  // without runs. The XML and the model share the result.
  const paragraphs = options.paragraphs?.length ? options.paragraphs : [{ runs: [] }]
  const nonVisual =
    element('p:cNvPr', { id, name: `${isTextBox ? 'TextBox' : 'Shape'} ${id}` }, creationIdXml()) +
    element('p:cNvSpPr', { txBox: isTextBox ? 1 : undefined }) +
    '<p:nvPr/>'
  // The order is fixed by the schema: transform, geometry, fill, outline. Programs may refuse a
  // file in which these are swapped.
  const properties =
    xfrmXml({ ...placedAt(offset), rot }) +
    (isTextBox ? '' : typeof kind === 'string' ? presetXml(kind) : kind.geometryXml) +
    (gradient ? buildFillXml(gradient) : fillColor ? solidFill(fillColor) : '') +
    (stroke ? strokeXml(stroke) : '')
  const body = element('p:txBody', {}, `${bodyPrXml(bodyPr)}<a:lstStyle/>${paragraphs.map(generateParagraphXml).join('')}`)
  // The model repeats what the XML above says in simple terms: the preset when there is one, a
  // solid fill and the outline. A gradient or an own geometry stands in the XML alone until the
  // slide is read again.
  return {
    id: uid('spnew'),
    type: isTextBox ? 'text' : 'shape',
    anchor: { originalXml: element('p:sp', {}, element('p:nvSpPr', {}, nonVisual) + element('p:spPr', {}, properties) + body) },
    transform: { ...placedAt(offset), rot },
    ...(!isTextBox && typeof kind === 'string' && { presetGeometry: kind }),
    ...(fillColor && { fill: { type: 'solid', color: fillColor } }),
    ...(stroke && { stroke: strokeOf(stroke) }),
    text: newTextBody(paragraphs, bodyPr),
  }
}

function strokeXml({ color, widthEmu }: StrokeSpec, attributes = {}, ends = ''): string {
  return element('a:ln', { w: Math.round(widthEmu), ...attributes }, solidFill(hex6(color)) + ends)
}

function strokeOf({ color, widthEmu }: StrokeSpec): NonNullable<ShapeElement['stroke']> {
  // Rounded as in `strokeXml`, so that the model and the file hold the same whole number of EMU.
  return { fill: { type: 'solid', color }, width: Math.round(widthEmu) }
}

function bodyPrXml({ wrap = 'square', anchor, insetsEmu: insets, vert }: BodyPrSpec = {}): string {
  const sides = insets && { lIns: insets.l, tIns: insets.t, rIns: insets.r, bIns: insets.b }
  // Without insets there are no entries, and the attributes stay away. Given ones are rounded, as
  // the file takes whole EMU: 91,440.6 becomes 91,441.
  const rounded = Object.entries(sides ?? {}).map(([name, inset]) => [name, Math.round(inset)])
  return element('a:bodyPr', { vert, wrap, rtlCol: 0, ...Object.fromEntries(rounded), anchor })
}

function newTextBody(paragraphs: TextParagraph[], { wrap, insetsEmu, vert }: BodyPrSpec = {}): TextBody {
  // The insets are spread into a new object, or a change to one text would reach the shared
  // defaults. A missing `wrap` counts as wrapping, in step with the "square" that `bodyPrXml`
  // writes.
  return { paragraphs, insets: { ...(insetsEmu ?? DEFAULT_BODY_INSETS) }, autofit: 'none', wrap: wrap !== 'none', ...(vert && { vert }) }
}
