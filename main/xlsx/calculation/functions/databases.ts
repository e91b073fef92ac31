// Totals of a list with headings, of those rows that meet the conditions below the same headings elsewhere.

import { Fail, NUM, VALUE, type Rows, type Scalar } from '../values'
import { readCondition } from './conditions'
import { rows, scalar, toText } from './kinds'
import { optional, row, type Context, type FunctionRow, type Kind } from './row'
import { deviation, largest, mean, product, sampleDeviation, sampleVariance, smallest, sum, variance, type Summary } from './summaries'

/** Errors may stand in its cells, but not in its place. */
const list: Kind<Rows> = {
  ...rows,
  read(value, context) {
    if (value instanceof Fail) throw value
    return rows.read(value, context)
  },
}

function ofRows(apply: (cells: readonly Scalar[]) => Scalar): FunctionRow {
  return row([list, optional(scalar), list], ([[headings = [], ...records], field, conditions], context) => {
    const found = matching(headings, records, conditions, context)
    // Without a field whole rows are counted.
    if (field === undefined || field === null || field === 0) return apply(found.map(() => 1))
    const column = typeof field === 'number' ? Math.trunc(field) - 1 : columnOf(headings, field, context)
    return column < 0 || column >= headings.length ? VALUE : apply(found.map(record => record[column] ?? null))
  })
}

const ofNumbers = (summary: Summary): FunctionRow =>
  ofRows(cells => cells.find(cell => cell instanceof Fail) ?? summary(cells.filter(cell => typeof cell === 'number')))

function columnOf(headings: readonly Scalar[], wanted: Scalar, { writing }: Context): number {
  const name = toText(wanted, writing).trim().toLowerCase()
  return headings.findIndex(heading => !(heading instanceof Fail) && toText(heading, writing).trim().toLowerCase() === name)
}

/** What stands beside each other must all be met, or what stands in another row. */
function matching(headings: readonly Scalar[], records: Rows, [names = [], ...lines]: Rows, context: Context): Rows {
  const choices = lines.map(line =>
    line.flatMap((wanted, at) => {
      const column = wanted === null || names[at] === null ? -1 : columnOf(headings, names[at]!, context)
      // A word alone is what texts begin with.
      const written = typeof wanted === 'string' && /^[^<>=]/.test(wanted) && !/^[\d.,\s]+$/.test(wanted) ? `${wanted}*` : wanted
      return column < 0 ? [] : [{ column, condition: readCondition(written!, context.writing) }]
    }),
  )
  return records.filter(record =>
    choices.some(choice => choice.every(({ column, condition }) => condition.isMetBy(record[column] ?? null))),
  )
}

export const DATABASES = {
  DSUM: ofNumbers(sum),
  DAVERAGE: ofNumbers(mean),
  DCOUNT: ofRows(cells => cells.filter(cell => typeof cell === 'number').length),
  DCOUNTA: ofRows(cells => cells.filter(cell => cell !== null).length),
  DMAX: ofNumbers(largest),
  DMIN: ofNumbers(smallest),
  DPRODUCT: ofNumbers(product),
  DSTDEV: ofNumbers(sampleDeviation),
  DSTDEVP: ofNumbers(deviation),
  DVAR: ofNumbers(sampleVariance),
  DVARP: ofNumbers(variance),
  DGET: ofRows(cells => (cells.length === 0 ? VALUE : cells.length > 1 ? NUM : cells[0]!)),
}
