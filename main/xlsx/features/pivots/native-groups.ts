// Groups as the format has them. Other programs fill a table again when they open it: without these they would show single days there.

import { DAYS_TO_1904, chartTimeOfSerial } from '../../../../common'
import { element, type Attributes } from '../../../office-graphics/markup'
import { attrsOf, findChild, findChildren, flagOf, integerOf, type XNode } from '../../../office-graphics/xml'
import type { CellScalar, PivotGrouping } from '../../contract'
import { MONTH_LABELS, QUARTER_LABELS, groupLabel } from './grouping'
import type { NativeGroup, PivotAxis, PivotLayout } from './layout'

/**
 * `names` are the groups between the two outer ones, in order and without gaps. `range` becomes
 * the attributes of `rangePr`.
 */
interface Steps {
  names: readonly string[]
  range: Attributes
}
type RangeGrouping = Extract<PivotGrouping, { kind: 'range' }>

/**
 * Bounds the list that `rangesOf` builds: two labels far apart with a small step would otherwise
 * ask for a huge array.
 */
const MOST_RANGES = 10_000
/** The days of a layout without data: whoever fills it finds the true ones. */
const [FIRST_DAY, LAST_DAY] = [1, 2_958_464]

/** The members of such fields become all groups that there could be. The format has none for the months of each year. */
export function withNativeGroups(layout: PivotLayout, rows: readonly (readonly CellScalar[])[], date1904 = false): PivotLayout {
  // Each grouping works on the layout that the one before returned. A field that cannot have such
  // groups leaves that layout as it is, with the labels it came with.
  return layout.groupings.reduce((known, { fieldIndex: field, ...grouping }) => {
    const values = [...new Set(rows.map(row => row[field] ?? null))]
    // A blank cell counts as null, so one blank is enough to keep the field as it was. Without
    // rows the list is empty and passes, and `groupOf` falls back to its own days.
    if (!values.every(value => typeof value === 'number')) return known
    // `groupOf` and `groupedFieldXml` read the smallest and the largest value from the two ends,
    // so the order matters.
    const sorted = values.toSorted((a, b) => a - b)
    // A field that is not on an axis has index -1 there, which finds no level and adds no labels.
    const labels = [known.rows, known.columns].flatMap(({ fields, levels }) => levels[fields.indexOf(field)] ?? [])
    const group = groupOf(grouping, labels, sorted, date1904)
    if (!group) return known
    const regrouped = (axis: PivotAxis): PivotAxis => withMembers(axis, axis.fields.indexOf(field), group.items)
    return { ...known, rows: regrouped(known.rows), columns: regrouped(known.columns), groups: new Map([...known.groups, [field, group]]) }
  }, layout)
}

export function groupedFieldXml({ values, daysTo1900, items, steps }: NativeGroup, field: number): string {
  const areDates = daysTo1900 !== undefined
  const texts = values.map(value => (areDates ? dateText(value + daysTo1900) : String(value)))
  // The end of dates is the day after the last value: for 45,400 it is the date of 45,401. Without
  // values `first` is undefined, and the bounds are left out below.
  const [first, last] = [texts[0], areDates ? dateText((values.at(-1) ?? 0) + daysTo1900 + 1) : texts.at(-1)]
  const kinds = areDates
    ? { containsNonDate: 0, containsDate: 1, containsString: 0, ...(first && { minDate: first, maxDate: last }) }
    : { containsString: 0, containsNumber: 1, ...(first && { minValue: first, maxValue: last }) }
  const shared = texts.map(text => element(areDates ? 'd' : 'n', { v: text }))
  const groups = items.map(item => element('s', { v: item }))
  return (
    element('sharedItems', { containsSemiMixedTypes: 0, ...kinds, count: shared.length || undefined }, shared.join('')) +
    element('fieldGroup', { base: field }, element('rangePr', steps) + element('groupItems', { count: groups.length }, groups.join('')))
  )
}

/** Groups that another program has made, with the names that they have here. Undefined for those that the page does not know. */
export function readNativeGroup(field: XNode, at: number): { grouping: PivotGrouping; labels: readonly string[] } | undefined {
  const group = findChild(field, 'fieldGroup')
  const steps = group && findChild(group, 'rangePr')
  // Groups built on another field, or nested under a parent group, are refused.
  if (!steps || integerOf(attrsOf(group)['base']) !== at || attrsOf(group)['par'] !== undefined) return undefined
  const { groupBy = 'range', startNum, groupInterval, autoStart, autoEnd } = attrsOf(steps)
  // The first and the last item stand for what lies outside the groups. With fewer than two items
  // `last` stays undefined, and the field is refused.
  const [first, ...items] = findChildren(findChild(group, 'groupItems') ?? {}, 's').map(item => attrsOf(item)['v'] ?? '')
  const [last] = items.splice(-1)
  // Whatever lies outside would count here, too.
  if (first === undefined || last === undefined || flagOf(autoStart) === false || flagOf(autoEnd) === false) return undefined
  // Months and quarters are known by their place, so a translated "avr." becomes "Apr" here. The
  // two outer labels stay as they were.
  if (groupBy === 'months') return { grouping: { kind: 'date', dateUnit: 'month' }, labels: [first, ...MONTH_LABELS, last] }
  if (groupBy === 'quarters') return { grouping: { kind: 'date', dateUnit: 'quarter' }, labels: [first, ...QUARTER_LABELS, last] }
  if (groupBy === 'years') return { grouping: { kind: 'date', dateUnit: 'year' }, labels: [first, ...items, last] }
  // A missing start becomes NaN and is refused, while a missing interval counts as 1. Testing for
  // `> 0` refuses NaN along with zero and negative steps.
  const [rangeStart, rangeStep] = [Number(startNum), Number(groupInterval ?? 1)]
  if (groupBy !== 'range' || !Number.isFinite(rangeStart) || !(rangeStep > 0)) return undefined
  const grouping = { kind: 'range', rangeStart, rangeStep } as const
  // The texts of the items are not read, just their number: three items from 0 by 50 give "0-50",
  // "50-100" and "100-150".
  return { grouping, labels: [first, ...items.map((_, step) => groupLabel(grouping, rangeStart + step * rangeStep)), last] }
}

/** Undefined where the format knows no such groups, or a member is none of them. */
function groupOf(
  grouping: PivotGrouping,
  labels: readonly string[],
  values: readonly number[],
  date1904: boolean,
): NativeGroup | undefined {
  const groups = grouping.kind === 'date' ? datesOf(grouping.dateUnit, labels) : rangesOf(grouping, labels)
  // `withMembers` relies on this: a label that is not among the names would get the place -1
  // there.
  if (!groups || !labels.every(label => groups.names.includes(label))) return undefined
  const { names, range } = groups
  if (grouping.kind === 'range')
    return { values, daysTo1900: undefined, items: [`<${range['startNum']}`, ...names, `>${range['endNum']}`], steps: range }
  const daysTo1900 = date1904 ? DAYS_TO_1904 : 0
  const [startDate, endDate] = [dateText((values[0] ?? FIRST_DAY) + daysTo1900), dateText((values.at(-1) ?? LAST_DAY) + daysTo1900 + 1)]
  return { values, daysTo1900, items: [`<${startDate}`, ...names, `>${endDate}`], steps: { ...range, startDate, endDate } }
}

function datesOf(unit: string, labels: readonly string[]): Steps | undefined {
  if (unit === 'month') return { names: MONTH_LABELS, range: { groupBy: 'months' } }
  if (unit === 'quarter') return { names: QUARTER_LABELS, range: { groupBy: 'quarters' } }
  const years = labels.map(Number)
  const first = Math.min(...years)
  // This stands before the array is built, since labels such as "2021-03" give NaN. Years without
  // data between the first and the last get a name as well.
  if (unit !== 'year' || !years.every(Number.isInteger)) return undefined
  return { names: Array.from({ length: Math.max(...years) - first + 1 }, (_, at) => String(first + at)), range: { groupBy: 'years' } }
}

/** As `groupLabel` calls them. */
function rangesOf({ rangeStep, rangeStart = 0 }: RangeGrouping, labels: readonly string[]): Steps | undefined {
  // `parseFloat` stops at the dash and so reads the lower bound, "20-30" as 20. Rounding repairs
  // binary fractions: 0.3 / 0.1 is 2.9999999999999996 but means place 3.
  const places = labels.map(label => Math.round((Number.parseFloat(label) - rangeStart) / rangeStep))
  const [first, last] = [Math.min(...places), Math.max(...places)]
  // No labels give Infinity and a label without a number gives NaN; neither is finite.
  if (!Number.isFinite(first) || last - first > MOST_RANGES) return undefined
  const startAt = (place: number): number => rangeStart + place * rangeStep
  const names = Array.from({ length: last - first + 1 }, (_, at) =>
    groupLabel({ kind: 'range', rangeStep, rangeStart }, startAt(first + at)),
  )
  return { names, range: { autoStart: 0, autoEnd: 0, startNum: startAt(first), endNum: startAt(last + 1), groupInterval: rangeStep } }
}

/** At one level of an axis, with all that names its members by their numbers. */
function withMembers(axis: PivotAxis, level: number, items: readonly string[]): PivotAxis {
  if (level < 0) return axis
  // From old places to new ones: "Jan" and "Apr" move from 0 and 1 to 1 and 4, as the first item
  // is what lies before the groups. Hidden members and lines must move along, or they would point
  // at other groups.
  const places = axis.levels[level]!.map(label => items.indexOf(label))
  const moved = (members: readonly number[]): number[] => members.map(member => places[member]!)
  return {
    ...axis,
    levels: axis.levels.with(level, items),
    hidden: axis.hidden.map((members, at) => (at === level ? moved(members) : members)),
    lines: axis.lines.map(line => ({ ...line, members: line.members.map((member, at) => (at === level ? places[member]! : member)) })),
  }
}

function dateText(serial: number): string {
  // Fractions of a day seldom hit whole milliseconds, so the time is rounded to seconds before the
  // text is cut after them.
  return new Date(Math.round(chartTimeOfSerial(serial) / 1000) * 1000).toISOString().slice(0, 19)
}
