// The form behind the look of new documents: what the user types in points, lines and centimetres, and the half-points and twips that are
// stored. An empty field leaves it to the program.

import { BUILD_BRAND, numberSeparators } from '../../../../common'
import {
  DOCUMENT_DEFAULTS_LIMITS as LIMITS,
  fontNameIssue,
  hangingFits,
  marginsOverflow,
  shapeDocumentDefaults,
  type DocumentDefaults,
} from '../../../../common/service-input'

export const MARGIN_SIDES = ['top', 'bottom', 'left', 'right'] as const
export type NumberField = 'size' | 'line' | 'before' | 'after' | 'indent' | 'first' | (typeof MARGIN_SIDES)[number]

export interface DocumentForm extends Record<NumberField, string> {
  font: string
  /** Empty: as the program does it. */
  align: NonNullable<DocumentDefaults['align']> | ''
  lineRule: NonNullable<DocumentDefaults['lineRule']>
}

export type FormIssue = 'number' | 'hanging' | 'marginsVertical' | 'marginsHorizontal' | 'fontLong' | 'fontChars'
export type FormIssues = Partial<Record<NumberField | 'font', FormIssue>>

const STORED_NAMES = {
  size: 'sizeHalfPoints',
  line: 'lineTwips',
  before: 'spaceBeforeTwips',
  after: 'spaceAfterTwips',
  indent: 'leftIndentTwips',
  first: 'firstLineIndentTwips',
} as const

const TWIPS_PER_PT = 20
const TWIPS_PER_LINE = 240
const TWIPS_PER_CM = 1440 / 2.54

export const MIN_BODY_CM = round2(LIMITS.minBodyTwips / TWIPS_PER_CM)

/** A blank document without any setting. */
export const INHERITED: DocumentDefaults = {
  ...BUILD_BRAND.documentDefaults,
  spaceBeforeTwips: 0,
  spaceAfterTwips: 120,
  leftIndentTwips: 0,
  firstLineIndentTwips: 0,
  margins: Object.fromEntries(MARGIN_SIDES.map(side => [side, LIMITS.blankMarginTwips])),
}

interface FieldSpec {
  /** What leads from the number that is shown to the one that is stored. */
  factor: number
  min: number
  max: number
}

const ofPoints = (max: number): FieldSpec => ({ factor: TWIPS_PER_PT, min: 0, max: max / TWIPS_PER_PT })
const ofCentimetres = (max: number, min = 0): FieldSpec => ({
  factor: TWIPS_PER_CM,
  min: round2(min / TWIPS_PER_CM),
  max: round2(max / TWIPS_PER_CM),
})

const MARGIN = ofCentimetres(LIMITS.marginTwipsMax)
const SPECS: Readonly<Record<Exclude<NumberField, 'line'>, FieldSpec>> = {
  size: { factor: 2, min: LIMITS.sizeHalfPointsMin / 2, max: LIMITS.sizeHalfPointsMax / 2 },
  before: ofPoints(LIMITS.spacingTwipsMax),
  after: ofPoints(LIMITS.spacingTwipsMax),
  indent: ofCentimetres(LIMITS.leftIndentTwipsMax),
  first: ofCentimetres(LIMITS.firstLineTwipsMax, -LIMITS.firstLineTwipsMax),
  top: MARGIN,
  bottom: MARGIN,
  left: MARGIN,
  right: MARGIN,
}
/** The least of each that is not stored as less than its limit. */
const LINES: FieldSpec = { factor: TWIPS_PER_LINE, min: 0.06, max: LIMITS.lineTwipsMax / TWIPS_PER_LINE }
const LINE_HEIGHT: FieldSpec = { factor: TWIPS_PER_PT, min: 0.7, max: LIMITS.lineTwipsMax / TWIPS_PER_PT }

const FIELDS = ['line', ...(Object.keys(SPECS) as (keyof typeof SPECS)[])] as const

function fieldSpec(field: NumberField, lineRule: DocumentForm['lineRule']): FieldSpec {
  if (field !== 'line') return SPECS[field]
  return lineRule === 'auto' ? LINES : LINE_HEIGHT
}

export function formFromStored(stored: DocumentDefaults | null): DocumentForm {
  const { font = '', align = '', lineRule = 'auto' } = stored ?? {}
  const values = Object.fromEntries(FIELDS.map(field => [field, shownText(field, stored ?? {}, lineRule)]))
  return { ...(values as Record<NumberField, string>), font, align, lineRule }
}

/** What an empty field follows. Nothing for the height of a line, which the program counts in lines. */
export function inheritedText(field: NumberField, lineRule: DocumentForm['lineRule']): string {
  return field === 'line' && lineRule !== 'auto' ? '' : shownText(field, INHERITED, lineRule)
}

function shownText(field: NumberField, defaults: DocumentDefaults, lineRule: DocumentForm['lineRule']): string {
  const stored = storedIn(field, defaults)
  return stored === undefined ? '' : numberText(stored / fieldSpec(field, lineRule).factor)
}

function storedIn(field: NumberField, defaults: DocumentDefaults): number | undefined {
  return isMargin(field) ? defaults.margins?.[field] : defaults[STORED_NAMES[field]]
}

/** The form without what cannot be stored as typed, and what is wrong with the rest. */
export function settleForm(form: DocumentForm): { form: DocumentForm; issues: FormIssues } {
  let settled = form
  const issues: FormIssues = {}
  for (const field of FIELDS) {
    settled = settleField(settled, field)
    if (settled[field] !== '' && Number.isNaN(numberOf(settled[field]))) issues[field] = 'number'
  }
  return { form: settled, issues: { ...crossFieldIssues(settled), ...issues } }
}

/** Brought within its bounds. What is no number stays as it was typed. */
export function settleField(form: DocumentForm, field: NumberField): DocumentForm {
  const number = numberOf(form[field])
  const { min, max } = fieldSpec(field, form.lineRule)
  const isEmpty = form[field].trim() === ''
  const text = isEmpty ? '' : Number.isNaN(number) ? form[field] : numberText(Math.min(max, Math.max(min, number)))
  // A height in points cannot be typed anew: an emptied field counts in lines again.
  return { ...form, [field]: text, ...(field === 'line' && isEmpty && { lineRule: 'auto' as const }) }
}

/** Null when nothing is set. */
export function storedFromForm(form: DocumentForm): DocumentDefaults | null {
  return shapeDocumentDefaults(valuesOf(form))
}

/** What single fields cannot know: whether they go together. */
function crossFieldIssues(form: DocumentForm): FormIssues {
  const { firstLineIndentTwips, leftIndentTwips, margins = {} } = valuesOf(form)
  const { vertical, horizontal } = marginsOverflow(margins)
  const font = fontIssue(form.font)
  return {
    ...(!hangingFits(firstLineIndentTwips, leftIndentTwips) && { first: 'hanging' }),
    ...(vertical && { top: 'marginsVertical', bottom: 'marginsVertical' }),
    ...(horizontal && { left: 'marginsHorizontal', right: 'marginsHorizontal' }),
    ...(font && { font }),
  }
}

export function fontIssue(name: string): FormIssue | undefined {
  const issue = fontNameIssue(name)
  if (!issue) return undefined
  return issue === 'too-long' ? 'fontLong' : 'fontChars'
}

function valuesOf(form: DocumentForm): DocumentDefaults {
  const stored = (field: NumberField): number | undefined => {
    const number = numberOf(form[field])
    return Number.isNaN(number) ? undefined : Math.round(number * fieldSpec(field, form.lineRule).factor)
  }
  const lineTwips = stored('line')
  return {
    font: form.font,
    align: form.align || undefined,
    lineRule: lineTwips === undefined ? undefined : form.lineRule,
    ...Object.fromEntries(FIELDS.filter(field => !isMargin(field)).map(field => [STORED_NAMES[field], stored(field)])),
    margins: Object.fromEntries(MARGIN_SIDES.map(side => [side, stored(side)])),
  }
}

function isMargin(field: NumberField): field is (typeof MARGIN_SIDES)[number] {
  return MARGIN_SIDES.some(side => side === field)
}

/** With a comma or a point. Not a number when it is none. */
function numberOf(text: string): number {
  const plain = text.trim().replace(',', '.')
  return /^[+-]?(\d+\.?\d*|\.\d+)(e[+-]?\d+)?$/i.test(plain) && Number.isFinite(Number(plain)) ? Number(plain) : Number.NaN
}

/** As the user's language writes it. */
export function numberText(number: number): string {
  return String(round2(number)).replace('.', numberSeparators().decimal)
}

/** Halves go up; a zero has no sign. */
function round2(number: number): number {
  return Math.round(number * 100) / 100 + 0
}
