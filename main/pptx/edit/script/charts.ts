// The data and the look of charts as ops bring them.

import { slideKind } from '../../../charts/write'
import type { OpenedDeck, Slide } from '../../model'
import { keepsChartDetails, type ChartEditPatch, type ChartSpecSeries } from '../../writer'
import type { EditOp } from './edit-op'
import { between, isFields, listOf, oneOf, readFields, requireBoolean, requireHexColor, requireText, type FieldCheck } from './fields'
import { GuidedError, ensure } from './refusals'

/** Points beyond this are nobody's. */
const MAX_POINTS = 100_000

/** Whether the chart can take the edit without being written anew. One that says nothing sensible is refused later. */
export function keepsChart(opened: OpenedDeck, slide: Slide, elementId: string, op: EditOp): boolean {
  try {
    return keepsChartDetails(opened, slide, elementId, readChartPatch(op, op.patch))
  } catch (error) {
    // A patch that `readChartPatch` refuses counts as kept, so that the question itself never
    // fails on bad input. Other errors go on to the caller.
    if (error instanceof GuidedError) return true
    throw error
  }
}

export function readChartPatch(op: EditOp, patch: unknown): ChartEditPatch {
  // A patch that is no record reads as one without fields and gives an empty edit, not a refusal.
  const { categories, series, kind } = isFields(patch) ? patch : {}
  ensure(op, kind == null || typeof kind === 'string', '"patch.kind" must be a text.')
  // Most fields are checked and passed on as they are. `kind`, `categories` and `series` are
  // converted, so they are read apart, with null again meaning not given.
  return {
    ...readFields<ChartEditPatch>(op, patch, 'patch.', {
      barDir: oneOf('bar', 'col'),
      title: requireText,
      legendPos: oneOf('b', 'l', 'r', 't', 'tr', 'none'),
      dataLabels: requireBoolean,
      gridlines: requireBoolean,
      catAxisTitle: requireText,
      valAxisTitle: requireText,
      gapWidthPct: between(0, 500),
      switchRowCol: requireBoolean,
      colorScheme: listOf(requireHexColor),
      pointColors: byIndex(byIndex(colorOrNull)),
    }),
    ...(kind != null && { kind: slideKind(kind) }),
    ...(categories != null && { categories: readCategories(op, categories) }),
    ...(series != null && { series: readSeries(op, series) }),
  }
}

export function readCategories(op: EditOp, categories: unknown): string[] {
  const isLabel = (label: unknown): boolean => typeof label === 'string' || typeof label === 'number'
  ensure(op, Array.isArray(categories) && categories.every(isLabel), '"categories" must be an array of labels.')
  // Numbers become texts: [2023, "Q1"] gives ["2023", "Q1"].
  return categories.map(String)
}

const LONGEST_FORMAT = 255

/** A missing value leaves a gap. */
export function readSeries(op: EditOp, series: unknown): ChartSpecSeries[] {
  ensure(op, Array.isArray(series), '"series" must be an array of {name, values[]}.')
  return series.map((item: unknown, index) => {
    const { name, values, areShares, typedFormat } = isFields(item) ? item : {}
    // `Number.isFinite` converts nothing, so "5" is refused, as is NaN; a gap has to be null.
    const isValue = (value: unknown): boolean => value === null || Number.isFinite(value)
    ensure(op, Array.isArray(values) && values.every(isValue), `"series[${index}].values" must be an array of numbers.`)
    // Only wrong values are refused. A name that is no text becomes empty, and flags of the wrong
    // type or a format over 255 characters are left out silently.
    return {
      name: typeof name === 'string' ? name : '',
      values,
      ...(typeof areShares === 'boolean' && { areShares }),
      ...(typeof typedFormat === 'string' && typedFormat.length <= LONGEST_FORMAT && { typedFormat }),
    }
  })
}

/**
 * `readFields` skips null only for a whole field. Inside the records of `byIndex` null does
 * arrive, as in {"0":{"2":null}}, and stays in the patch.
 */
const colorOrNull: FieldCheck = (op, value, field) => {
  if (value !== null) requireHexColor(op, value, field)
}

function byIndex(check: FieldCheck): FieldCheck {
  return (op, value, field) => {
    const entries = isFields(value) ? Object.entries(value) : undefined
    // "0" to "99999" pass; "100000", "-1" and "1.5" do not. For a value that is no record this is
    // undefined, which is refused too.
    const isRight = entries?.every(([index]) => /^\d+$/.test(index) && Number(index) < MAX_POINTS)
    ensure(op, isRight, `"${field}" must be a record by index.`)
    for (const [index, item] of entries!) check(op, item, `${field}[${index}]`)
  }
}
