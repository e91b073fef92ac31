// A pivot table of the file as a record, with notes on everything that the page cannot compute.

import { withDefaultNamespace } from '../../../office-graphics/package'
import {
  attrsOf,
  childrenOf,
  collectNodes,
  findChild,
  findChildren,
  flagOf,
  integerOf,
  nameOf,
  xmlParser,
  type XNode,
} from '../../../office-graphics/xml'
import { SHOW_DATA_AS, pivotFieldGroupingSchema, type CellScalar, type PivotGrouping, type WorkbookPivotDefinition } from '../../contract'
import { decodeCellText } from '../../package'
import { readFilter } from './filters'
import { PivotFormulaError, parsePivotFormula } from './formula'
import { readLines } from './layout-lines'
import { readNativeGroup } from './native-groups'
import { GROUPINGS_ELEMENT } from './table-part'

/**
 * Two XML texts, a pivot table part and its cache, become one record. parsePivotDefinition finds
 * both roots and reads the groupings first, then the cache fields that take them by position, and
 * then the axes, values and filters, which point at those fields by index. A missing location or
 * ref ends the reading with PivotParseError. What merely cannot be recomputed becomes a sentence
 * in `unsupported`, gathered by the helpers whose names end in Notes.
 */
type Field = WorkbookPivotDefinition['fields'][number]
type DataField = WorkbookPivotDefinition['dataFields'][number]

/** The part is no pivot table, or none that shows anything. */
export class PivotParseError extends Error {
  override name = 'PivotParseError'
}

/**
 * Decides only whether dataNotes reports an aggregation. readDataField keeps the name as it stands
 * in the file, even one outside this list.
 */
const SUBTOTALS = ['sum', 'count', 'countNums', 'average', 'max', 'min', 'product']
/** Limits of the record. */
const MAX_NOTES = 100
/**
 * Counted in UTF-16 units, as `slice` does. Longer notes are cut, not dropped.
 */
const MAX_NOTE_LENGTH = 255

export function parsePivotDefinition(tableXml: string, cacheXml: string): WorkbookPivotDefinition {
  const table = rootOf(tableXml)
  const cache = rootOf(cacheXml)
  const location = findChild(table, 'location')
  if (!location) throw new PivotParseError('pivotTable part has no location element.')
  const { ref: outputRef, firstDataRow, firstDataCol } = attrsOf(location)
  if (!outputRef) throw new PivotParseError('pivotTable location has no ref.')

  const source = attrsOf(collectNodes([cache], 'worksheetSource')[0] ?? {})
  // Has to come before the fields, since readField prefers a grouping found here to a native one.
  const groupings = readGroupings(table)
  const cacheFields = listOf(cache, 'cacheFields', 'cacheField')
  const fields = cacheFields.map((field, at) => readField(field, at, groupings.byField.get(at)))
  const rowFields = listOf(table, 'rowFields', 'field').map(field => numberAt(field, 'x'))
  const colFields = listOf(table, 'colFields', 'field').map(field => numberAt(field, 'x'))
  const data = listOf(table, 'dataFields', 'dataField')
  const pageFields = listOf(table, 'pageFields', 'pageField').map(page => ({
    field: numberAt(page, 'fld'),
    item: integerOf(attrsOf(page)['item']) ?? null,
  }))
  // readFilter decides twice for each entry: one that it reads goes into `filters`, one that it
  // does not goes into the notes, so none disappears silently.
  const filters = listOf(table, 'filters', 'filter')
  // The order matters when there are more than MAX_NOTES: the first ones are kept, so trouble with
  // the source outlasts trouble with filters.
  const notes = [
    ...sourceNotes(source),
    ...(groupings.isWhole ? [] : ['grouped-field extension metadata cannot be parsed']),
    ...formulaNotes(fields),
    ...cacheFields.flatMap((field, at) =>
      findChild(field, 'fieldGroup') && !fields[at]!.grouping ? [`grouped field "${fields[at]!.name}" does not support recompute`] : [],
    ),
    ...dataNotes(data),
    ...dimensionNotes(fields, [...rowFields, ...colFields, ...pageFields.map(({ field }) => field)]),
    ...filters.flatMap(filter =>
      readFilter(filter) ? [] : [`value/label filter (pivotFilters) type "${attrsOf(filter)['type'] ?? ''}" does not support recompute`],
    ),
  ]
  return {
    outputRef,
    firstDataRow: integerOf(firstDataRow) ?? 1,
    firstDataCol: integerOf(firstDataCol) ?? 1,
    fields,
    fieldItems: listOf(table, 'pivotFields', 'pivotField').map(readItems),
    rowFields,
    colFields,
    rowLines: readLines(findChild(table, 'rowItems'), rowFields.length),
    colLines: readLines(findChild(table, 'colItems'), colFields.length),
    dataFields: data.map(field => readDataField(field, fields)),
    pageFields,
    filters: filters.flatMap(filter => readFilter(filter) ?? []),
    sourceSheet: source['sheet'] ?? '',
    sourceRef: source['ref'] ?? '',
    ...(source['name'] && !isRange(source) && { sourceName: source['name'] }),
    unsupported: notes.slice(0, MAX_NOTES).map(note => note.slice(0, MAX_NOTE_LENGTH)),
  }
}

/**
 * Takes the first top-level node that has children, which passes over an XML declaration. Without
 * one the empty node stands in: for the table this ends in the error about the location, for the
 * cache in a record without fields.
 */
function rootOf(xml: string): XNode {
  return xmlParser.parse(withDefaultNamespace(xml)).find(node => childrenOf(node).length > 0) ?? {}
}

function listOf(parent: XNode, list: string, item: string): XNode[] {
  return findChildren(findChild(parent, list) ?? {}, item)
}

/**
 * A missing or unreadable number counts as 0, which as an index means the first field.
 */
function numberAt(node: XNode, attribute: string): number {
  return integerOf(attrsOf(node)[attribute]) ?? 0
}

/**
 * A grouping from the extension wins, and the native one is then not even read. Items come from
 * the native labels if there are any, else from groupItems, else from sharedItems. A formula loses
 * its leading equals sign: "=Fees*2" is kept as "Fees*2".
 */
function readField(field: XNode, at: number, own: PivotGrouping | undefined): Field {
  const { name = '', formula } = attrsOf(field)
  const native = own ? undefined : readNativeGroup(field, at)
  const grouping = own ?? native?.grouping
  const list = findChild(findChild(field, 'fieldGroup') ?? {}, 'groupItems') ?? findChild(field, 'sharedItems') ?? {}
  const items = native?.labels ?? childrenOf(list).flatMap(item => readSharedItem(item))
  return {
    name: decodeCellText(name),
    sharedItems: [...items],
    ...(grouping && { grouping }),
    ...(formula !== undefined && { formula: formula.replace(/^\s*=/, '') }),
  }
}

/**
 * Gives a list so that unknown elements can vanish in the caller's flatMap. A blank gives [null],
 * not an empty list, because it must keep its place: members are referred to by position. A number
 * that cannot be read becomes 0.
 */
function readSharedItem(item: XNode): CellScalar[] {
  const { v } = attrsOf(item)
  switch (nameOf(item)) {
    case 's':
    case 'd':
      return [decodeCellText(v ?? '')]
    case 'n':
      return [Number(v) || 0]
    case 'b':
      return [flagOf(v) ?? false]
    case 'm':
      return [null]
    case 'e':
      return [v ?? '#ERROR']
    default:
      return []
  }
}

/** Subtotals are no members. */
function readItems(field: XNode): WorkbookPivotDefinition['fieldItems'][number] {
  return listOf(field, 'items', 'item').flatMap(item => {
    const { t, x, h } = attrsOf(item)
    return t === undefined ? [{ x: integerOf(x) ?? null, hidden: flagOf(h) ?? false }] : []
  })
}

/**
 * The formula is copied from the cache field that `fld` points at, so a value on a calculated
 * field carries it too. An unknown showDataAs is left out here, and dataNotes reports it.
 */
function readDataField(field: XNode, fields: readonly Field[]): DataField {
  const { name = '', subtotal = 'sum', showDataAs } = attrsOf(field)
  const index = numberAt(field, 'fld')
  const mode = SHOW_DATA_AS.find(known => known === showDataAs)
  const formula = fields[index]?.formula
  return {
    name: decodeCellText(name),
    field: index,
    subtotal,
    ...(mode && { showDataAs: mode }),
    ...(formula !== undefined && { formula }),
  }
}

/** Those before a faulty one still count. */
function readGroupings(table: XNode): { byField: ReadonlyMap<number, PivotGrouping>; isWhole: boolean } {
  const extensions = listOf(table, 'extLst', 'ext').flatMap(childrenOf)
  // Matches the name after any prefix, so the reader does not depend on the prefix that the writer
  // chose.
  const own = extensions.find(element => nameOf(element)?.endsWith(`:${GROUPINGS_ELEMENT}`))
  const byField = new Map<number, PivotGrouping>()
  if (!own) return { byField, isWhole: true }
  // Stops at the first entry that fails the schema: if the second of three is bad, the first stays
  // in the map and the third is never looked at. Of two entries for the same field the later one
  // wins.
  for (const entry of parseList(attrsOf(own)['v'] ?? '')) {
    const { success, data } = pivotFieldGroupingSchema.safeParse(entry)
    if (!success) return { byField, isWhole: false }
    const { fieldIndex, ...grouping } = data
    byField.set(fieldIndex, grouping)
  }
  return { byField, isWhole: true }
}

/** A text that is no list gives a list with an entry that is none. */
function parseList(json: string): unknown[] {
  try {
    const list: unknown = JSON.parse(json)
    return Array.isArray(list) ? list : [undefined]
  } catch {
    return [undefined]
  }
}

function isRange(source: Readonly<Record<string, string>>): boolean {
  return Boolean(source['sheet'] && source['ref'])
}

/**
 * An attribute ending in ":id" is a relationship to something outside, and it is checked first, so
 * such a source gets a note even when it also names a sheet and a ref.
 */
function sourceNotes(source: Readonly<Record<string, string>>): string[] {
  const isOutside = Object.keys(source).some(name => name.endsWith(':id'))
  if (Object.keys(source).length === 0 || isOutside) return ['the data source is not a worksheet range (external/consolidated source)']
  return isRange(source) ? [] : ['the data source uses a defined name, recompute not supported yet']
}

/**
 * Calculated fields must follow all source fields. With two source fields, a calculated one at
 * position 1 gets a note because 1 < 2, while at position 2 its formula is parsed against the two
 * names.
 */
function formulaNotes(fields: readonly Field[]): string[] {
  const columns = fields.filter(({ formula }) => formula === undefined).map(({ name }) => name)
  return fields.flatMap(({ name, formula }, at) => {
    if (formula === undefined) return []
    if (at < columns.length) return [`calculated field "${name}" does not come after the source fields, recompute not supported`]
    try {
      parsePivotFormula(formula, columns)
      return []
    } catch (cause) {
      // Only a formula that cannot be parsed becomes a note. Other errors are passed on, so that
      // they do not pass for a trait of the file.
      if (!(cause instanceof PivotFormulaError)) throw cause
      return [`the formula of calculated field "${name}" does not support recompute (${cause.message})`]
    }
  })
}

function dataNotes(data: readonly XNode[]): string[] {
  if (data.length === 0) return ['this pivot table has no data fields']
  const modes = data.flatMap(field => attrsOf(field)['showDataAs'] ?? [])
  const subtotals = data.map(field => attrsOf(field)['subtotal'] ?? 'sum')
  return [
    ...modes
      .filter(mode => mode !== 'normal' && !SHOW_DATA_AS.some(known => known === mode))
      .map(mode => `"show values as" mode "${mode}" does not support recompute`),
    ...subtotals.filter(subtotal => !SUBTOTALS.includes(subtotal)).map(subtotal => `aggregation "${subtotal}" does not support recompute`),
  ]
}

function dimensionNotes(fields: readonly Field[], dimensions: readonly number[]): string[] {
  return fields.flatMap(({ name, formula }, at) =>
    formula !== undefined && dimensions.includes(at) ? [`calculated field "${name}" is used as a dimension, recompute not supported`] : [],
  )
}
