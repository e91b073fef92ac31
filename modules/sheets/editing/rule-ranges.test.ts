import { expect, test } from 'vitest'
import type { Book } from '../book/book'
import type { Place } from '../model/steps'
import type { Sheet } from '../model/workbook'
import { comparedFormat } from './rule-ranges'

test('dates below a heading are compared with dates', () => {
  const cell = (_: Sheet, { row }: Place) =>
    row === 0 ? { value: 'Due', style: {} } : { value: 45_809, style: { numberFormat: 'dd/mm/yyyy' } }
  const formatOf = (startRow: number, endRow: number): string | undefined =>
    comparedFormat({ cell } as unknown as Book, {} as Sheet, [{ startRow, endRow, startColumn: 2, endColumn: 2 }])
  expect([formatOf(0, 1_048_575), formatOf(1, 5), formatOf(0, 0)]).toEqual(['dd/mm/yyyy', 'dd/mm/yyyy', undefined])
})
