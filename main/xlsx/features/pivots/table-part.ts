// The part that says where a pivot table stands and how its fields are laid out.

import { SHEET_NS, XML_DECLARATION } from '../../../office-graphics/package'
import { element } from '../../../office-graphics/markup'
import { DEFAULT_SHORT_DATE, shortDateNumFmtId, toRef } from '../../package'
import type { PivotMembers } from './cache'
import { filtersXml } from './filters'
import { linesXml } from './layout-lines'
import type { PivotLayout } from './layout'

/**
 * Builds the XML of a pivot table from a layout and the members of its fields. pivotTableXml puts
 * the pieces in order, and the helpers below it each write one element or list. Positions tie them
 * together: source fields are numbered as in `fieldNames`, and calculated values take the numbers
 * after them, in the order of `values`. Groupings travel as JSON in an extension, from which
 * read-definition.ts takes them back.
 */
type Value = PivotLayout['values'][number]

/** Built-in formats by their ids: a pivot table names formats in no other way. */
const NUMBER_FORMATS = new Map([
  ['0', 1],
  ['0.00', 2],
  ['#,##0', 3],
  ['#,##0.00', 4],
  ['#,##0.00;(#,##0.00)', 4],
  ['0%', 9],
  ['0.00%', 10],
  ['0.00E+00', 11],
  ['# ?/?', 12],
  ['# ??/??', 13],
  ['mm-dd-yy', 14],
  ['m/d/yyyy', 14],
  ['d-mmm-yy', 15],
  ['h:mm AM/PM', 18],
  ['h:mm:ss AM/PM', 19],
  ['h:mm', 20],
  ['h:mm:ss', 21],
  ['_(* #,##0.00_);_(* (#,##0.00);_(* "-"??_);_(@_)', 43],
])
/**
 * The id of "0.00%" in the map above.
 */
const PERCENT = 10
/** The field that stands for all values where there are several. */
const VALUES_FIELD = -2

/** Groupings of dates and numbers, in a form of this program's own. Others ignore it and show the labels as they are. */
const GROUPINGS_URI = '{DOZ-PIVOT-GROUPINGS}'
const GROUPINGS_NS = 'urn:ruvadaze:pivot'
/**
 * The reader looks for this same constant. With another name, groupings in workbooks already saved
 * would no longer be found.
 */
export const GROUPINGS_ELEMENT = 'dozPivotGroupings'

/** `shortDate` is the system's. */
export function pivotTableXml(layout: PivotLayout, cacheId: number, members: PivotMembers, shortDate = DEFAULT_SHORT_DATE): string {
  const { name, location, fieldNames, rows, columns, pageFields, values, filters } = layout
  // More than one row field switches to the tabular form. The table and its fields on rows and
  // columns must both say so, hence the flag is also handed to pivotFieldXml.
  const isTabular = rows.fields.length > 1
  const fields = [
    ...fieldNames.map((_, field) => pivotFieldXml(layout, field, members.get(field) ?? [], isTabular)),
    ...values.filter(isCalculated).map(() => element('pivotField', { dataField: 1, showAll: 0 })),
  ]
  // The file format prescribes this order of children, with the extension last. A new element has
  // to go in its proper place, not simply at the end.
  const content = [
    element('location', {
      ref: toRef(location),
      firstHeaderRow: 1,
      // The names of the fields stand above their members.
      firstDataRow: columns.fields.length + 1,
      firstDataCol: rows.fields.length,
      rowPageCount: pageFields.length || undefined,
      colPageCount: pageFields.length > 0 ? 1 : undefined,
    }),
    listXml('pivotFields', fields),
    fieldsXml('rowFields', rows.fields),
    linesXml('rowItems', rows.lines),
    columnsXml(layout),
    pageFields.length > 0
      ? listXml(
          'pageFields',
          pageFields.map(fld => element('pageField', { fld, hier: -1 })),
        )
      : '',
    listXml('dataFields', dataFields(layout, shortDate)),
    element('pivotTableStyleInfo', {
      name: 'PivotStyleLight16',
      showRowHeaders: 1,
      showColHeaders: 1,
      showRowStripes: 0,
      showColStripes: 0,
      showLastColumn: 1,
    }),
    filtersXml(filters),
    groupingsXml(layout),
  ]
  const outline = isTabular ? { compact: 0, compactData: 0, outline: 0, outlineData: 0 } : { outline: 1, outlineData: 1 }
  const attributes = { xmlns: SHEET_NS, name, cacheId, ...LOOK, ...outline, multipleFieldFilters: 0 }
  return `${XML_DECLARATION}\n${element('pivotTableDefinition', attributes, content.join(''))}`
}

const LOOK = {
  applyNumberFormats: 0,
  applyBorderFormats: 0,
  applyFontFormats: 0,
  applyPatternFormats: 0,
  applyAlignmentFormats: 0,
  applyWidthHeightFormats: 1,
  dataCaption: 'Values',
  updatedVersion: 8,
  createdVersion: 8,
  minRefreshableVersion: 3,
  useAutoFormatting: 1,
  itemPrintTitles: 1,
}

/** A field may be counted and lie on an axis at once: then it says both. */
function pivotFieldXml(layout: PivotLayout, field: number, members: readonly string[], isTabular: boolean): string {
  const { rows, columns, pageFields, values } = layout
  // Calculated values are left out, since they have pivotField elements of their own after the
  // source fields.
  const isValue = values.some(value => !isCalculated(value) && value.fieldIndex === field)
  const places = [
    { axis: 'axisRow', ...rows },
    { axis: 'axisCol', ...columns },
    { axis: 'axisPage', fields: pageFields, hidden: [] },
  ]
  const place = places.find(({ fields }) => fields.includes(field))
  const hidden = place?.hidden[place.fields.indexOf(field)] ?? []
  // `x` is the position of the member, and `hidden` holds such positions: with three members and
  // hidden [1], only the second gets h. The order of `members` therefore has to match that of the
  // items in the cache.
  const items = members.map((_, x) => element('item', { x, h: hidden.includes(x) ? 1 : undefined }))
  const tabular = isTabular && place?.axis !== 'axisPage' ? { compact: 0, outline: 0 } : {}
  const attributes = { axis: place?.axis, dataField: isValue ? 1 : undefined, showAll: 0, ...tabular }
  // The closing item of type default is the subtotal, which readItems skips when it reads the
  // table. A field on no axis gets no items.
  return element('pivotField', attributes, place ? listXml('items', [...items, element('item', { t: 'default' })]) : '')
}

/** Several values stand side by side, as if they were members of a field. */
function columnsXml({ columns, values }: PivotLayout): string {
  if (columns.fields.length > 0) return fieldsXml('colFields', columns.fields) + linesXml('colItems', columns.lines)
  if (values.length === 1) return listXml('colItems', ['<i/>'])
  const items = values.map((_, at) => element('i', { i: at || undefined }, element('x', { v: at || undefined })))
  return fieldsXml('colFields', [VALUES_FIELD]) + listXml('colItems', items)
}

function dataFields(layout: PivotLayout, shortDate: string): string[] {
  const { fieldNames, values } = layout
  const calculated = values.filter(isCalculated)
  const captions = valueCaptions(layout)
  return values.map((value, at) => {
    const { agg, fieldIndex, showDataAs, formula } = value
    return element('dataField', {
      name: captions[at],
      fld: formula === undefined ? fieldIndex : fieldNames.length + calculated.indexOf(value),
      subtotal: formula !== undefined || agg === 'sum' ? undefined : agg,
      showDataAs,
      baseField: 0,
      baseItem: 0,
      numFmtId: numberFormatOf(value, shortDate),
    })
  })
}

/** What stands above the values, such as "Sum of Fees". */
export function valueCaptions({ fieldNames, values }: Pick<PivotLayout, 'fieldNames' | 'values'>): string[] {
  const taken = new Set(fieldNames.map(name => name.toLowerCase()))
  return values.map(({ agg, fieldIndex, calcName = '', formula, caption }) => {
    const field = formula === undefined ? fieldNames[fieldIndex] : calcName
    return freeCaption(caption ?? `${agg.charAt(0).toUpperCase()}${agg.slice(1)} of ${field}`, taken)
  })
}

/** Readers want captions that differ from each other and from the fields of the source. */
function freeCaption(caption: string, taken: Set<string>): string {
  // Compares without regard to case. If "Sum of Fees" is taken, the next becomes "Sum of Fees2"
  // and a third "Sum of Fees3". Each result joins `taken`, so earlier values keep the plainer
  // caption.
  let free = caption
  for (let number = 2; taken.has(free.toLowerCase()); number++) free = caption + number
  taken.add(free.toLowerCase())
  return free
}

/**
 * An explicit format wins over the percent that showDataAs brings. The system's short date is
 * tried before the table, and a format known to neither yields undefined.
 */
function numberFormatOf({ numFmt, showDataAs }: Value, shortDate: string): number | undefined {
  if (numFmt === undefined) return showDataAs && PERCENT
  const format = numFmt.trim()
  return shortDateNumFmtId(format, shortDate) ?? NUMBER_FORMATS.get(format)
}

/**
 * `readGroupings` checks each entry against pivotFieldGroupingSchema, so a change in the shape of
 * these objects must suit that schema too.
 */
function groupingsXml({ groupings }: PivotLayout): string {
  if (groupings.length === 0) return ''
  const own = element(`doz:${GROUPINGS_ELEMENT}`, { v: JSON.stringify(groupings) })
  return element('extLst', {}, element('ext', { uri: GROUPINGS_URI, 'xmlns:doz': GROUPINGS_NS }, own))
}

function fieldsXml(name: string, fields: readonly number[]): string {
  return listXml(
    name,
    fields.map(x => element('field', { x })),
  )
}

function listXml(name: string, items: readonly string[]): string {
  return element(name, { count: items.length }, items.join(''))
}

function isCalculated({ formula }: Value): boolean {
  return formula !== undefined
}
