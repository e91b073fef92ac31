// Rows of boxes to tick, each with its label, become tables.

import {
  approxEq,
  holdsCenterOf,
  intersectArea,
  median,
  rectHeight,
  rectUnionAll,
  scriptOf,
  verticalOverlapRatio,
  type Rect,
} from '../measures'
import type { ExtractedChar, IrTable, IrTableCell, PageShapes, TextUnit, UnitRow } from '../records'
import { analyzeChars, groupIntoBlocks } from '../text'
import { clusterUnitRows, isPrintable } from '../units'
import { findCheckboxes, withoutMarks, type Checkbox } from './checkboxes'

/**
 * Measured from the right edge of a checkbox to the left edge of its label, in the font size of
 * the label: at 10 points the gap may be up to 12.
 */
const CHECKBOX_GAP_MAX_EMS = 1.2
const CHECKBOX_GAP_MIN_PT = -1
const CHECKBOX_V_OVERLAP_MIN = 0.5
const FORM_MIN_COLS = 2
/** In heights of the row above. */
const FORM_ROW_GAP_MAX_RATIO = 1.6
/** The last label may run on below: in heights of a row, and near the left edge. */
const CONT_GAP_MAX_RATIO = 0.75
const CONT_LEFT_TOL_EMS = 2
const CONT_MAX_ROWS = 4
const FORM_CONFIDENCE = 0.9

interface FormRow {
  row: UnitRow
  /** One for each unit. */
  checkboxes: Checkbox[]
  /** With the checkboxes. */
  box: Rect
}

interface Form {
  rows: FormRow[]
  /** The rest of the last label. */
  rest: UnitRow[]
}

/** Checkboxes within `excludeBoxes` belong to other tables. */
export function detectFormTables(
  units: TextUnit[],
  shapes: PageShapes,
  excludeBoxes: readonly Rect[],
): { tables: IrTable[]; remainingUnits: TextUnit[] } {
  const checkboxes = findCheckboxes(shapes, units).filter(({ box }) => !excludeBoxes.some(other => intersectArea(box, other) > 0))
  if (checkboxes.length === 0) return { tables: [], remainingUnits: units }
  /** What stands in a checkbox is no part of a label. */
  const sources = new Map<TextUnit, TextUnit>()
  // The rows are built from the labels, while the caller knows only its own units, so the map
  // leads back from one to the other. A unit for which `withoutMarks` gives nothing takes no part
  // in the rows.
  for (const unit of units) {
    const label = withoutMarks(unit, checkboxes)
    if (label) sources.set(label, unit)
  }
  const forms = findForms(clusterUnitRows([...sources.keys()]), checkboxes)
  const labels = new Set(forms.flatMap(({ rows, rest }) => [...rows.map(({ row }) => row), ...rest].flatMap(row => row.units)))
  const taken = new Set([...labels].map(label => sources.get(label)))
  const boxes = forms.flatMap(({ rows }) => rows.flatMap(row => row.checkboxes.map(checkbox => checkbox.box)))
  // A unit centred in a checkbox of a form goes too, because `buildFormTable` writes a character
  // for that checkbox and the mark would appear twice. Units at checkboxes that ended up in no
  // form stay.
  const remainingUnits = units.filter(unit => !taken.has(unit) && !boxes.some(box => holdsCenterOf(box, unit.box)))
  return { tables: forms.map(buildFormTable), remainingUnits }
}

/** From the top. */
function findForms(rows: readonly UnitRow[], checkboxes: readonly Checkbox[]): Form[] {
  const forms: Form[] = []
  // The header has no step of its own, since `next` is moved on in the body by whatever takes a
  // row. It moves past the first row before the `continue`, or a row that begins no form would be
  // tried forever.
  for (let next = 0; next < rows.length;) {
    const first = formRowOf(rows[next]!, checkboxes)
    next++
    if (!first) continue
    const form: Form = { rows: [first], rest: [] }
    for (let row = nextFormRow(form, rows[next], checkboxes); row; row = nextFormRow(form, rows[next], checkboxes)) {
      form.rows.push(row)
      next++
    }
    while (next < rows.length && continuesLabel(form, rows[next]!, checkboxes)) form.rest.push(rows[next++]!)
    forms.push(form)
  }
  return forms
}

/** A row in which every unit has a checkbox. */
function formRowOf(row: UnitRow, checkboxes: readonly Checkbox[]): FormRow | undefined {
  // Units without a checkbox drop out here, so equal lengths mean that each unit has one, and that
  // `checkboxes[i]` belongs to `units[i]`. `buildFormTable` relies on this shared index.
  const own = row.units.flatMap(unit => checkboxOf(unit, checkboxes) ?? [])
  if (row.units.length < FORM_MIN_COLS || own.length < row.units.length) return undefined
  return { row, checkboxes: own, box: rectUnionAll([row.box, ...own.map(checkbox => checkbox.box)]) }
}

function checkboxOf({ box, fontSize }: TextUnit, checkboxes: readonly Checkbox[]): Checkbox | undefined {
  return checkboxes.find(checkbox => {
    const gap = box.x0 - checkbox.box.x1
    const isNear = gap >= CHECKBOX_GAP_MIN_PT && gap <= CHECKBOX_GAP_MAX_EMS * fontSize
    return isNear && verticalOverlapRatio(checkbox.box, box) >= CHECKBOX_V_OVERLAP_MIN
  })
}

/**
 * The number of checkboxes is compared with the first row, the distance with the last one. With a
 * last row 10 points high, the next may begin up to 16 points below it. Past the end `row` is
 * undefined, which ends the form.
 */
function nextFormRow({ rows }: Form, row: UnitRow | undefined, checkboxes: readonly Checkbox[]): FormRow | undefined {
  const next = row && formRowOf(row, checkboxes)
  const { box } = rows.at(-1)!
  const isNext =
    next &&
    next.checkboxes.length === rows[0]!.checkboxes.length &&
    box.y0 - next.box.y1 <= FORM_ROW_GAP_MAX_RATIO * Math.max(1, rectHeight(box))
  return isNext ? next : undefined
}

/**
 * Takes a row of a single unit without a checkbox, close below the last row taken. The left edge
 * is the leftmost of the form, checkboxes included, so at 10 points the text may begin up to about
 * 20 points from it.
 */
function continuesLabel({ rows, rest }: Form, row: UnitRow, checkboxes: readonly Checkbox[]): boolean {
  const [unit, ...others] = row.units
  // A median of zero would leave no room for a gap, so 12 stands in for it and allows 9 points.
  const rowHeight = median(rows.map(above => rectHeight(above.row.box))) || 12
  const above = rest.at(-1)?.box ?? rows.at(-1)!.box
  const left = Math.min(...rows.map(({ box }) => box.x0))
  return (
    rest.length < CONT_MAX_ROWS &&
    others.length === 0 &&
    !checkboxOf(unit!, checkboxes) &&
    above.y0 - row.box.y1 <= CONT_GAP_MAX_RATIO * rowHeight &&
    approxEq(unit!.box.x0, left, CONT_LEFT_TOL_EMS * unit!.fontSize)
  )
}

function buildFormTable({ rows, rest }: Form): IrTable {
  const box = rectUnionAll([...rows, ...rest].map(row => row.box))
  const columns = rows[0]!.checkboxes.map((_, index) => ({
    lo: Math.min(...rows.map(row => row.checkboxes[index]!.box.x0)),
    hi: Math.max(...rows.map(({ row }) => row.units[index]!.box.x1)),
  }))
  // Borders lie halfway between the furthest end of the labels in one column and the first
  // checkbox of the next: labels up to 200 and checkboxes from 240 give 220. After `slice(1)`,
  // `index` points at the column before. There is one more border than columns, as the cells and
  // widths need.
  const xs = [box.x0, ...columns.slice(1).map(({ lo }, index) => (columns[index]!.hi + lo) / 2), box.x1]
  const cells = rows.map(({ row, checkboxes, box: { y0, y1 } }) =>
    row.units.map((unit, index) =>
      cellOf({ x0: xs[index]!, y0, x1: xs[index + 1]!, y1 }, [checkboxChar(checkboxes[index]!, unit), ...unit.chars], 1),
    ),
  )
  // The run-on text becomes a last row with one cell over all columns, its characters put together
  // so that they are grouped into blocks as one text.
  if (rest.length > 0) {
    const { y0, y1 } = rectUnionAll(rest.map(row => row.box))
    const text = rest.flatMap(row => row.units.flatMap(unit => unit.chars))
    cells.push([cellOf({ ...box, y0, y1 }, text, columns.length)])
  }
  return {
    kind: 'table',
    box,
    colWidthsPt: xs.slice(1).map((x, index) => x - xs[index]!),
    rows: cells,
    confidence: FORM_CONFIDENCE,
    form: true,
  }
}

function cellOf(box: Rect, text: readonly ExtractedChar[], gridSpan: number): IrTableCell {
  return { box, gridSpan, blocks: groupIntoBlocks(analyzeChars(text)) }
}

/**
 * Makes a character out of the drawn box, with the look and baseline of its label, so that it can
 * be grouped with the text. The label needs at least one character, since the first one serves
 * when none is printable.
 */
function checkboxChar({ box, isTicked }: Checkbox, { chars, baseline }: TextUnit): ExtractedChar {
  const { fontSize, fontWeight, fontFamily, color } = chars.find(isPrintable) ?? chars[0]!
  const text = isTicked ? '☒' : '☐'
  const code = text.codePointAt(0)!
  return {
    code,
    text,
    box,
    looseBox: box,
    originX: box.x0,
    originY: baseline,
    angle: 0,
    hscale: 1,
    fontSize,
    fontWeight,
    fontFamily,
    italic: false,
    color,
    isGenerated: true,
    isHyphen: false,
    script: scriptOf(code),
  }
}
