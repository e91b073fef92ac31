// Truths, and questions about values and cells.

import { columnToLetters } from '../../package'
import { Area, Areas, Fail, Lambda, Matrix, NA, Unknown, VALUE, type Scalar } from '../values'
import { anything, area, firstOne, holdsCells, scalar, text, toNumber, toTruth, truth } from './kinds'
import { optional, rest, row, single, type Context, type FunctionRow, type Kind } from './row'

/** Truths of cells and lists, where texts do not count; and a value of its own. */
const truths: Kind<readonly boolean[]> = {
  isSingle: false,
  read(value, context) {
    if (!holdsCells(value)) return [truth.read(value, context)]
    return context.filled(value).flatMap(cell => (typeof cell === 'string' ? [] : [toTruth(cell, context.writing)]))
  },
}

function ofTruths(apply: (all: readonly boolean[]) => boolean): FunctionRow {
  return row([truths, rest(truths)], ([first, more]) => {
    const all = [first, ...more].flat()
    return all.length === 0 ? VALUE : apply(all)
  })
}

const isKind = (test: (value: Scalar) => boolean): FunctionRow => row([anything], ([value]) => test(value))
const isDivisible = (remainder: number): FunctionRow =>
  row([scalar], ([value], { writing }) =>
    typeof value === 'boolean' ? VALUE : Math.abs(Math.trunc(toNumber(value, writing)) % 2) === remainder,
  )

/** As ERROR.TYPE numbers them. */
const ERRORS = ['#NULL!', '#DIV/0!', '#VALUE!', '#REF!', '#NAME?', '#NUM!', '#N/A', '#GETTING_DATA', '#SPILL!']

const unread: Kind<Parameters<Kind<unknown>['read']>[0]> = { isSingle: false, read: value => value }

function cellInfo(kind: string, at: Area | undefined, context: Context): Scalar {
  const { place, workbook } = context
  const { sheet, startRow, startColumn } = at ?? new Area(place.sheet, place.row, place.column, place.row, place.column)
  const value = (): Scalar => context.cell(sheet, startRow, startColumn)
  switch (kind) {
    case 'row':
      return startRow + 1
    case 'col':
      return startColumn + 1
    case 'address':
      return `$${columnToLetters(startColumn)}$${startRow + 1}`
    case 'contents':
      return value()
    case 'type':
      return value() === null ? 'b' : typeof value() === 'string' ? 'l' : 'v'
    case 'filename':
      return `${workbook.folder}[${workbook.name}]${workbook.sheets[sheet]}`
    // Widths, colours and the like.
    default:
      throw new Unknown(`CELL "${kind}"`)
  }
}

export const LOGIC = {
  AND: ofTruths(all => all.every(Boolean)),
  OR: ofTruths(all => all.some(Boolean)),
  XOR: ofTruths(all => all.filter(Boolean).length % 2 === 1),
  NOT: row([truth], ([value]) => !value),
  TRUE: row([], () => true),
  FALSE: row([], () => false),

  ISERROR: isKind(value => value instanceof Fail),
  ISERR: isKind(value => value instanceof Fail && value !== NA),
  ISNA: isKind(value => value === NA),
  ISBLANK: isKind(value => value === null),
  ISNUMBER: isKind(value => typeof value === 'number'),
  ISTEXT: isKind(value => typeof value === 'string'),
  ISNONTEXT: isKind(value => typeof value !== 'string'),
  ISLOGICAL: isKind(value => typeof value === 'boolean'),
  ISEVEN: isDivisible(0),
  ISODD: isDivisible(1),
  ISREF: row([unread], ([value]) => value instanceof Area || value instanceof Areas),
  ISFORMULA: row([area], ([{ sheet, startRow, startColumn }], context) => context.formula(sheet, startRow, startColumn) !== undefined),
  FORMULATEXT: row([area], ([{ sheet, startRow, startColumn }], context) => context.formula(sheet, startRow, startColumn) ?? NA),

  N: row([firstOne], ([value]) => (value instanceof Fail ? value : typeof value === 'string' ? 0 : Number(value))),
  NA: row([], () => NA),
  'ERROR.TYPE': row([anything], ([value]) => (value instanceof Fail ? ERRORS.indexOf(value.code) + 1 || NA : NA)),
  TYPE: row([unread], ([value], context) => {
    if (value instanceof Matrix || (value instanceof Area && !value.isCell && context.place.isArray)) return 64
    if (value instanceof Lambda) return 128
    const one = single(value, context)
    return one instanceof Fail ? 16 : typeof one === 'string' ? 2 : typeof one === 'boolean' ? 4 : 1
  }),
  CELL: row([text, optional(area)], ([kind, at], context) => cellInfo(kind.toLowerCase(), at, context), { isVolatile: true }),
  SHEET: row([optional(unread)], ([value], context) => {
    if (value instanceof Area) return value.sheet + 1
    if (value === undefined) return context.place.sheet + 1
    const name = text.read(value, context).toLowerCase()
    return context.workbook.sheets.findIndex(sheet => sheet.toLowerCase() === name) + 1 || NA
  }),
  SHEETS: row([optional(area)], ([given], { workbook }) => (given ? 1 : workbook.sheets.length)),
}
