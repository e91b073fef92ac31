// A pivot table of its source: the members of its fields, its lines, and the cells that show them.

import type { CellScalar, PivotLayoutLine } from '../../../../../main/xlsx/contract'
import { valueCaptions } from '../../../../../main/xlsx/features/pivots'
import type { AxisField, FieldFilter, Measure, PivotDesign } from './design'
import { membersOf, type Members, type SourceData } from './members'
import { Totals, rootGroup, type Group } from './totals'

export interface PivotAxisResult {
  /** From the outermost level to the innermost. */
  labels: readonly (readonly string[])[]
  hidden: readonly (readonly number[])[]
  /** The grand total comes after them. */
  lines: readonly PivotLayoutLine[]
}

export interface PivotCell {
  value: CellScalar
  /** Which measure a value is, and to which field a member belongs. */
  measure?: number
  /**
   * Set only where a data line names a member of an ungrouped field; subtotals and grouped members
   * go without it.
   */
  field?: number
  isTotal?: true
  /** The head of a column of values. */
  isHead?: true
}

export interface PivotResult {
  rows: PivotAxisResult
  columns: PivotAxisResult
  /**
   * The header lines come first, then one line for each row line, and the grand total last.
   */
  cells: readonly (readonly PivotCell[])[]
}

export interface PivotWords {
  grandTotal: string
  total: (name: string) => string
  blank: string
}

/** Limits of a save. */
const MOST_ROW_LINES = 20_000
const MOST_COLUMN_LINES = 1_000
/**
 * Counted for each field, with the members that a filter leaves out, because these are among the
 * labels of the result too.
 */
const MOST_ROW_MEMBERS = 10_000

export class TooManyMembers extends Error {}

/**
 * One axis while it is computed. `fields`, `members` and `isHidden` run in step, one entry for
 * each level. The tree under `root` is empty at first and grows as groupsOf meets source rows.
 */
interface Axis {
  fields: readonly AxisField[]
  members: readonly Members[]
  /** By level, whether a member is left out. */
  isHidden: readonly boolean[][]
  root: Group
  /**
   * The id for the next new group. The root has 0, so this starts at 1; Totals builds its keys
   * from the ids, and two groups of an axis with the same id would share their figures.
   */
  count: number
}

/**
 * Keeps the group beside the line, so that the figures of the line can be looked up; resultOf
 * drops it again.
 */
interface Line extends PivotLayoutLine {
  group: Group
}

/**
 * The order of the steps matters: filters by value must be settled before any row is added, and
 * the lines can be read from the groups only after the last row has made its own.
 */
export function computePivot(design: PivotDesign, source: SourceData, words: PivotWords): PivotResult {
  const { fieldNames, values } = design
  const [rows, columns] = [newAxis(design.rows, source), newAxis(design.columns, source)]
  hideByValue(design, source, [rows, columns])
  const totals = new Totals(fieldNames, values)
  for (const [at, row] of source.rows.entries()) {
    // A row has to pass the filters of both axes. One that is left out makes no group either, so a
    // member without any remaining row gets no line.
    if (isShown(rows, at) && isShown(columns, at)) totals.add(row, groupsOf(rows, at), groupsOf(columns, at))
  }
  const [rowLines, columnLines] = [linesOf(rows), linesOf(columns)]
  // Checked before the cells are built, so a design that is too large fails without that work.
  if (rowLines.length > MOST_ROW_LINES || columnLines.length > MOST_COLUMN_LINES) throw new TooManyMembers()
  if (rows.members.some(({ labels }) => labels.length > MOST_ROW_MEMBERS)) throw new TooManyMembers()
  if (columns.members.some(({ labels }) => labels.length > MOST_COLUMN_LINES)) throw new TooManyMembers()

  const valueAt = (measure: Measure, row: Group, column: Group): PivotCell => ({
    value: totals.value(measure, row, column, rows.root, columns.root),
    measure: values.indexOf(measure),
  })
  // Without column fields each measure has a column of its own. With them only the first measure
  // is shown, once for each column line and once more for the whole row.
  const bodyOf = (row: Group): PivotCell[] =>
    design.columns.length === 0
      ? values.map(measure => valueAt(measure, row, columns.root))
      : [...columnLines.map(({ group }) => valueAt(values[0]!, row, group)), valueAt(values[0]!, row, columns.root)]
  const labels = lineLabels(rows, rowLines, words)
  const body = rowLines.map(({ group, t }, at) => marked([...labels[at]!, ...bodyOf(group)], t === 'default'))
  // Measured at both roots, so it covers the rows that were added and does not add up subtotals.
  const grand = [{ value: words.grandTotal }, ...blanks(rows.fields.length - 1), ...bodyOf(rows.root)]
  return {
    rows: resultOf(rows, rowLines),
    columns: resultOf(columns, columnLines),
    cells: [...headerOf(design, columns, columnLines, words), ...body, marked(grand, true)],
  }
}

function newAxis(fields: readonly AxisField[], source: SourceData): Axis {
  const members = fields.map(field => membersOf(source, field))
  // Settles the unticked labels and the filters by label. Filters by value need totals and are
  // left to hideByValue.
  const isHidden = fields.map(({ hidden = [], filter }, level) =>
    members[level]!.labels.map(label => hidden.includes(label) || (filter?.kind === 'label' && !matches(label, filter))),
  )
  return { fields, members, isHidden, root: rootGroup(), count: 1 }
}

function matches(label: string, { op, value }: { op: 'equal' | 'contains' | 'beginsWith'; value: string }): boolean {
  const [text, wanted] = [label.toLowerCase(), value.toLowerCase()]
  if (op === 'equal') return text === wanted
  return op === 'contains' ? text.includes(wanted) : text.startsWith(wanted)
}

/** Members whose own total does not reach what is asked for. Each is measured over all that other filters leave. */
function hideByValue({ fieldNames, values }: PivotDesign, source: SourceData, axes: readonly Axis[]): void {
  // All filters are measured before any of them hides a member, so the outcome does not depend on
  // their order.
  const found = axes.flatMap(({ fields, isHidden }) =>
    fields.flatMap(({ field, grouping, filter }, level) => {
      // A filter that points at no measure is passed over and hides nothing.
      const measure = filter?.kind === 'value' ? values[filter.dataField] : undefined
      if (filter?.kind !== 'value' || !measure) return []
      // A filter compares plain amounts, so a share such as percentOfTotal is taken off. The same
      // copy must go to Totals and to `value`, since formulas are found by the measure object
      // itself.
      const { showDataAs: _, ...plain } = measure
      // An axis of this field alone, so that outer levels do not split its members: Norrvik counts
      // as 100 + 20 = 120, though it lies under both leads. Field and grouping are the same, so
      // the member places fit `isHidden`.
      const own = newAxis([{ field, ...(grouping && { grouping }) }], source)
      const totals = new Totals(fieldNames, [plain])
      const all = rootGroup()
      for (const [at, row] of source.rows.entries()) if (axes.every(axis => isShown(axis, at))) totals.add(row, groupsOf(own, at), [all])
      const sizes = own.members[0]!.labels.map((__, member) => {
        const group = own.root.children.get(member)
        const size = group && totals.value(plain, group, all, own.root, all)
        // A member with no rows left, or with an error for its total, ranks below every number.
        return typeof size === 'number' ? size : -Infinity
      })
      return [{ isHidden: isHidden[level]!, isEnough: sizeTest(filter, sizes), sizes }]
    }),
  )
  // Only ever hides more; a member that is unticked stays out however large it is.
  for (const { isHidden, isEnough, sizes } of found) for (const [member, size] of sizes.entries()) isHidden[member] ||= !isEnough(size)
}

function sizeTest(
  { op, count = 1, from = -Infinity, to = Infinity }: Extract<FieldFilter, { kind: 'value' }>,
  sizes: readonly number[],
): (size: number) => boolean {
  if (op === 'greaterThan') return size => size > from
  if (op === 'between') return size => size >= from && size <= to
  // Of 120, 50 and 30 with a count of 2 the limit is 50. Members that tie with the limit all stay,
  // and with fewer members than asked for nothing is left out.
  const least = sizes.toSorted((a, b) => b - a)[count - 1] ?? -Infinity
  return size => size >= least
}

function isShown({ members, isHidden }: Axis, at: number): boolean {
  // An axis without fields lets every row pass.
  return members.every(({ places }, level) => !isHidden[level]![places[at]!])
}

/** From the group of everything to the row's own. */
function groupsOf(axis: Axis, at: number): Group[] {
  const groups = [axis.root]
  for (const [level, { places }] of axis.members.entries()) {
    const [member, parent] = [places[at]!, groups[level]!]
    // Groups are made when a row first needs them, and an id is used up only then.
    const group = parent.children.get(member) ?? { parent, member, id: axis.count++, children: new Map<number, Group>() }
    parent.children.set(member, group)
    groups.push(group)
  }
  return groups
}

/** Each group is followed by its subtotal, but for those of the innermost level. */
function linesOf({ root, fields }: Axis): Line[] {
  const lines: Line[] = []
  const visit = (group: Group, members: number[]): void => {
    // An axis without fields gets no line at all, only the grand total that is added elsewhere.
    if (members.length === fields.length && members.length > 0) {
      lines.push({ t: 'data', members, group })
      return
    }
    // The children stand in the order in which the source brought them; their places give the
    // order of the labels.
    for (const child of [...group.children.values()].toSorted((a, b) => a.member - b.member)) visit(child, [...members, child.member])
    if (members.length > 0) lines.push({ t: 'default', members, group })
  }
  visit(root, [])
  return lines
}

/** A member is named where it begins. */
function lineLabels({ fields, members }: Axis, lines: readonly Line[], words: PivotWords): PivotCell[][] {
  let before: readonly number[] = []
  return lines.map(({ t, members: own }) => {
    const cells: PivotCell[] = blanks(fields.length)
    // The first level that differs from the line above. After [0, 0, 1] the line [0, 0, 2] gives
    // 2, so only its last member is named.
    const shared = own.findIndex((member, level) => member !== before[level])
    for (const [level, member] of own.entries()) {
      const isLast = level === own.length - 1
      // A subtotal names just its own level. A data line leaves out what it shares with the line
      // above, but always names its innermost member.
      if (t === 'default' ? !isLast : level < shared && !isLast) continue
      const { labels, shown } = members[level]!
      const label = labels[member]!
      const { field, grouping } = fields[level]!
      if (t === 'default') cells[level] = { value: words.total(label || words.blank) }
      else cells[level] = { value: label === '' ? words.blank : shown[member]!, ...(!grouping && { field }) }
    }
    before = own
    return cells
  })
}

/** The names of the fields, and above the values their members. */
function headerOf(design: PivotDesign, columns: Axis, lines: readonly Line[], words: PivotWords): PivotCell[][] {
  const { fieldNames, rows, values } = design
  const captions = valueCaptions({ fieldNames, values })
  const names = rows.map(({ field }): PivotCell => ({ value: fieldNames[field]! }))
  if (design.columns.length === 0) return [[...names, ...captions.map((value): PivotCell => ({ value, isHead: true }))]]
  const labels = lineLabels(columns, lines, words)
  const width = lines.length + 1
  // The names of the column fields run along the first line from the first value column on; those
  // that find no column there are not shown.
  const fields = Array.from({ length: width }, (_, at): PivotCell => {
    const field = design.columns[at]
    return { value: field ? fieldNames[field.field]! : null }
  })
  const levels = design.columns.map((_, level) => {
    const isLast = level === design.columns.length - 1
    const total: PivotCell = { value: level === 0 ? words.grandTotal : null }
    const heads = [...labels.map(line => line[level]!), total].map((cell): PivotCell => ({ ...cell, isHead: true }))
    // The names of the row fields stand on the last header line, right above their members.
    return [...(isLast ? names : blanks(rows.length)), ...heads]
  })
  return [[{ value: captions[0]! }, ...blanks(rows.length - 1), ...fields], ...levels]
}

function resultOf({ members, isHidden }: Axis, lines: readonly Line[]): PivotAxisResult {
  return {
    labels: members.map(({ labels }) => labels),
    hidden: isHidden.map(level => level.flatMap((isOut, member) => (isOut ? member : []))),
    lines: lines.map(({ t, members: own }) => ({ t, members: own })),
  }
}

function blanks(count: number): PivotCell[] {
  return Array.from({ length: Math.max(0, count) }, () => ({ value: null }))
}

function marked(cells: readonly PivotCell[], isTotal: boolean): PivotCell[] {
  return isTotal ? cells.map(cell => ({ ...cell, isTotal: true })) : [...cells]
}
