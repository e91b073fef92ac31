// The cache of a pivot table: where its data comes from, which members its fields have, and a copy of the data.

import { element, type Attributes } from '../../../office-graphics/markup'
import { R_NS, SHEET_NS, XML_DECLARATION } from '../../../office-graphics/package'
import { escapeXmlAttr } from '../../../office-graphics/xml'
import type { CellScalar } from '../../contract'
import { cellTextInAttribute, toRef } from '../../package'
import { formatPivotFormula, parsePivotFormula } from './formula'
import { groupLabel, memberLabel, type SourceValue } from './grouping'
import type { PivotLayout } from './layout'
import { groupedFieldXml } from './native-groups'

type SourceRows = readonly (readonly CellScalar[])[]
/** Labels by field, for every field on an axis or a page. */
export type PivotMembers = ReadonlyMap<number, readonly string[]>

/**
 * Made once by dataOf and handed to both writers below, so the positions written in the records
 * match the members listed in the definition.
 */
export interface PivotData {
  members: PivotMembers
  /** The source without its header. */
  rows: SourceRows
  /** The pivot cache's dates count from that year. */
  date1904: boolean
}

/** The built-in format that shows dates as the system does. */
const DATE = 14
const NAMESPACES = { xmlns: SHEET_NS, 'xmlns:r': R_NS }
/** Longer texts must be announced. */
const SHORT_TEXT = 255

/** The page told the members of the axes. Those of a page field are what its column holds, or nobody could choose one. */
export function dataOf({ rows, columns, pageFields }: PivotLayout, source: SourceRows, date1904 = false): PivotData {
  // Page fields are entered first and axis fields after them, so a field found in both keeps the
  // labels of its axis.
  const members = new Map<number, readonly string[]>()
  for (const field of pageFields) {
    const labels = new Set(source.map(row => memberLabel(row[field] ?? null)))
    // Numbers inside labels sort by their size: Item 2 comes before Item 10.
    members.set(field, [...labels].toSorted(new Intl.Collator('en', { numeric: true }).compare))
  }
  for (const { fields, levels } of [rows, columns]) {
    for (const [level, field] of fields.entries()) members.set(field, levels[level] ?? [])
  }
  return { members, rows: source, date1904 }
}

/** Fields with members hold their numbers, all others the values themselves. */
export function cacheRecordsXml({ fieldNames, groupings, groups }: PivotLayout, { members, rows, date1904 }: PivotData): string {
  // One writer is made for each field, so its lookup table is built once and not for every row. A
  // member is written as its place in the list: with North and South as labels, South becomes 1.
  const writers = fieldNames.map((_, field): ((row: readonly CellScalar[]) => string) => {
    const group = groups.get(field)
    if (group) {
      const places = new Map(group.values.map((value, place) => [value, place]))
      return row => `<x v="${places.get(Number(row[field]))}"/>`
    }
    const labels = members.get(field)
    if (!labels) return row => valueXml(valueAt(row, field))
    const places = new Map(labels.map((label, place) => [label, place]))
    // Should a field have several groupings, the last one counts.
    const grouping = groupings.findLast(({ fieldIndex }) => fieldIndex === field)
    return row => {
      // A grouped value is first turned into the label of its group, because the members of that
      // field are groups and not single values.
      const place = places.get(grouping ? groupLabel(grouping, valueAt(row, field), date1904) : memberLabel(row[field] ?? null))
      // A value whose label is not among the members is recorded as missing, as there is no place
      // to point to.
      return place === undefined ? '<m/>' : `<x v="${place}"/>`
    }
  })
  // A record carries no field names. Its entries belong to fields by order alone, which must be
  // the order of the fields in the definition.
  const records = rows.map(row => `<r>${writers.map(write => write(row)).join('')}</r>`)
  return `${XML_DECLARATION}\n${element('pivotCacheRecords', { ...NAMESPACES, count: rows.length }, records.join(''))}`
}

/** `recordsId` is the relationship to the part with the records. */
export function cacheDefinitionXml(layout: PivotLayout, { members, rows }: PivotData, recordsId: string): string {
  const { fieldNames, sourceArea, sourceSheet, sourceName, values } = layout
  const fields = fieldNames.map((name, field) => {
    const group = layout.groups.get(field)
    if (group)
      return element(
        'cacheField',
        { name: cellTextInAttribute(name), numFmtId: group.daysTo1900 !== undefined ? DATE : 0 },
        groupedFieldXml(group, field),
      )
    const labels = members.get(field)
    // Without members the records hold the values themselves, so their kinds are announced here in
    // place of a list.
    const items = labels ? labelsXml(labels) : element('sharedItems', kindsOf(rows, field))
    return element('cacheField', { name: cellTextInAttribute(name), numFmtId: 0 }, items)
  })
  // Calculated fields follow all source fields and have no entry in the records. Putting them
  // earlier would shift the index of every field behind them.
  const calculated = values.flatMap(({ calcName = '', formula }) => {
    if (formula === undefined) return []
    const text = formatPivotFormula(parsePivotFormula(formula, fieldNames))
    return [element('cacheField', { name: calcName, formula: text, databaseField: 0, numFmtId: 0 })]
  })
  const attributes = {
    ...NAMESPACES,
    'r:id': recordsId,
    refreshedBy: 'dovetrail',
    createdVersion: 8,
    refreshedVersion: 8,
    minRefreshableVersion: 3,
    recordCount: rows.length,
  }
  // A named source is referred to by its name alone; otherwise the range and its sheet are given.
  const place = element('worksheetSource', sourceName === undefined ? { ref: toRef(sourceArea), sheet: sourceSheet } : { name: sourceName })
  const all = [...fields, ...calculated]
  const content = element('cacheSource', { type: 'worksheet' }, place) + element('cacheFields', { count: all.length }, all.join(''))
  return `${XML_DECLARATION}\n${element('pivotCacheDefinition', attributes, content)}`
}

function labelsXml(labels: readonly string[]): string {
  const longText = labels.some(isLong) ? 1 : undefined
  return element('sharedItems', { count: labels.length || undefined, longText }, labels.map(textXml).join(''))
}

/** Readers refuse records that hold a kind of value which was not announced. */
function kindsOf(rows: SourceRows, field: number): Attributes {
  let [hasText, hasBlank, areWhole, longText] = [false, false, true, false]
  // The bounds start crossed over. They come into order only when a number was seen, which is what
  // hasNumber tests below.
  let [minValue, maxValue] = [Infinity, -Infinity]
  for (const row of rows) {
    // Goes through the same conversion as valueXml, so the kinds announced here are those that the
    // records contain.
    const value = plainValue(valueAt(row, field))
    if (value === null) hasBlank = true
    else if (typeof value === 'string') {
      hasText = true
      longText ||= isLong(value)
    } else {
      areWhole &&= Number.isInteger(value)
      minValue = Math.min(minValue, value)
      maxValue = Math.max(maxValue, value)
    }
  }
  const hasNumber = minValue <= maxValue
  const flag = (isSet: boolean, value = 1): number | undefined => (isSet ? value : undefined)
  // Flags that are on by default are written only as 0, the others only as 1. A column with 1, 2.5
  // and a blank gives containsString 0, containsBlank 1, containsNumber 1, and bounds of 1 and
  // 2.5. It gets no containsInteger, because 2.5 is not whole.
  return {
    containsSemiMixedTypes: flag(hasNumber && !hasText && !hasBlank, 0),
    containsNonDate: flag(hasBlank && !hasText && !hasNumber, 0),
    containsString: flag(!hasText && (hasBlank || hasNumber), 0),
    containsBlank: flag(hasBlank),
    containsMixedTypes: flag(hasText && hasNumber),
    containsNumber: flag(hasNumber),
    containsInteger: flag(hasNumber && areWhole),
    ...(hasNumber && { minValue, maxValue }),
    longText: flag(longText),
  }
}

/**
 * Booleans become 1 or 0, and a cell that the row does not reach counts as blank.
 */
function valueAt(row: readonly CellScalar[], field: number): SourceValue {
  const value = row[field] ?? null
  return typeof value === 'boolean' ? Number(value) : value
}

/** Numbers typed as text count as numbers. */
function plainValue(value: SourceValue): SourceValue {
  if (typeof value !== 'string') return value
  if (value === '') return null
  // Number would turn a text of spaces into 0, so such a text is kept from it and stays text. For
  // the others, 12 typed as text becomes the number 12, and Infinity remains text because it is
  // not finite.
  const number = value.trim() === '' ? Number.NaN : Number(value)
  return Number.isFinite(number) ? number : value
}

function valueXml(value: SourceValue): string {
  const plain = plainValue(value)
  if (plain === null) return '<m/>'
  return typeof plain === 'number' ? `<n v="${plain}"/>` : textXml(plain)
}

function textXml(text: string): string {
  return `<s v="${escapeXmlAttr(cellTextInAttribute(text))}"/>`
}

function isLong(text: string): boolean {
  // A text of exactly 255 characters is still short; 256 must be announced.
  return text.length > SHORT_TEXT
}
