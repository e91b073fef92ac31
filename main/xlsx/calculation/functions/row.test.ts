import { expect, test } from 'vitest'
import { valueWriting } from '../../number-format'
import { Sum } from '../sum'
import { Matrix, NA, VALUE, type Value } from '../values'
import { FUNCTIONS } from '.'
import { call, type Context } from './row'

function answer(name: string, values: readonly Value[], locale = 'en'): Value {
  const context: Context = {
    place: { sheet: 0, row: 0, column: 0, isArray: false },
    writing: valueWriting(locale),
    rows: value => (value instanceof Matrix ? value.rows : [[value as string]]),
    filled: () => [],
    line: () => [],
    placesOf: () => undefined,
    cellsAt: () => [],
    sumOf: () => new Sum(),
    formulasIn: () => [],
    workbook: { sheets: ['A'], folder: '/', name: 'a.xlsx', money: '"$"0' },
    cell: () => null,
    formula: () => undefined,
    hiddenRows: () => new Set(),
    now: () => 45_000,
  }
  return call(FUNCTIONS.get(name)!, values, context)
}

test('arguments are read as their function wants them, and errors go through it', () => {
  for (const [name, values, result] of [
    ['LEFT', ['rent'], 'r'],
    ['LEFT', ['rent', 2], 're'],
    ['LEFT', ['rent', NA], NA],
    ['LEFT', ['rent', 'x'], VALUE],
    ['LEFT', [], VALUE],
    ['LEFT', ['rent', 1, 1], VALUE],
    ['CONCATENATE', ['a', 1.5, true, null], 'a1.5TRUE'],
    ['LEFT', [new Matrix([['rent', NA]]), 2], new Matrix([['re', NA]])],
  ] as const)
    expect(answer(name, values), name).toEqual(result)
  expect(answer('CONCATENATE', ['a', 1.5], 'pt')).toBe('a1,5')
})
