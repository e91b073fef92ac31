// Names within formulas, and functions that formulas make themselves.

import type { Node } from '../formulas'
import { NOTHING } from '../formulas'
import { forEach, single, toNumber } from '../functions'
import type { Form, Scope } from '../scope'
import { CALC, Fail, Lambda, Matrix, VALUE, type Rows, type Scalar, type Value } from '../values'

/** A list that is made cell by cell is no longer than a column. */
const MOST_MADE = 2 ** 20

function nameIn(node: Node | undefined): string | undefined {
  return node?.kind === 'name' ? node.name : undefined
}

/** The functions below end with what they call. */
function calling(form: (values: readonly Value[], call: (...given: Value[]) => Scalar, scope: Scope) => Value): Form {
  return (given, scope) => {
    const values = given.map(node => scope.run(node))
    const made = values.pop()
    if (!(made instanceof Lambda)) return made instanceof Fail ? made : VALUE
    return form(values, (...each) => single(made.call(each), scope.inArrays), scope)
  }
}

const sizeOf = (value: Value | undefined, scope: Scope): number => Math.trunc(toNumber(single(value ?? null, scope), scope.writing))

export const LAMBDAS: Record<string, Form> = {
  LET: (given, scope) => {
    const names = new Map(scope.names)
    const inner = scope.naming(names)
    for (let at = 0; at + 1 < given.length; at += 2) {
      const name = nameIn(given[at])
      if (name === undefined) return VALUE
      names.set(name, inner.run(given[at + 1]!))
    }
    return inner.run(given.at(-1) ?? NOTHING)
  },
  LAMBDA: (given, scope) => {
    const names = given.slice(0, -1).map(nameIn)
    if (names.includes(undefined)) return VALUE
    return new Lambda(names.length, values => {
      if (values.length > names.length) return VALUE
      const inner = scope.naming(new Map([...scope.names, ...names.map((name, at) => [name!, values[at] ?? null] as const)]))
      return scope.calling(() => inner.run(given.at(-1)!))
    })
  },
  MAP: calling((values, call, scope) =>
    forEach(
      values,
      scope,
      each => call(...each),
      () => true,
    ),
  ),
  REDUCE: ([first = NOTHING, list = NOTHING, made = NOTHING], scope) => {
    const lambda = scope.run(made)
    if (!(lambda instanceof Lambda)) return lambda instanceof Fail ? lambda : VALUE
    return scope
      .rows(scope.run(list))
      .flat()
      .reduce<Value>((result, cell) => lambda.call([result, cell]), scope.run(first))
  },
  SCAN: calling(([first = null, list = null], call, scope) => {
    let last = first
    return new Matrix(scope.rows(list).map(cells => cells.map(cell => (last = call(last, cell)) as Scalar)))
  }),
  BYROW: calling(([list = null], call, scope) => new Matrix(scope.rows(list).map(cells => [call(new Matrix([cells]))]))),
  BYCOL: calling(([list = null], call, scope) => {
    const rows: Rows = scope.rows(list)
    return new Matrix([(rows[0] ?? []).map((_, at) => call(new Matrix(rows.map(cells => [cells[at]!]))))])
  }),
  MAKEARRAY: calling(([rows, columns], call, scope) => {
    const [height, width] = [sizeOf(rows, scope), sizeOf(columns, scope)]
    if (height < 1 || width < 1 || height * width > MOST_MADE) return CALC
    return new Matrix(Array.from({ length: height }, (_, row) => Array.from({ length: width }, (__, column) => call(row + 1, column + 1))))
  }),
}
