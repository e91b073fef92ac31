/*
 * Checks, on fake timers, that a wait is reported only once reading has gone on for 300 ms, and is
 * over only when no read is running. Each read stays open until the test answers it, oldest first.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { PackedCells } from '../../../main/xlsx/contract'
import { CellBlocks } from './cell-blocks'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('only cells that are long in coming are told of, until the last of them is there', async () => {
  const empty = new TextEncoder().encode(JSON.stringify({ rows: [], values: [], styles: [], more: [] } satisfies PackedCells))
  const told: boolean[] = []
  const answers: (() => void)[] = []
  const cells = new CellBlocks({
    sessionId: 'one',
    read: () => new Promise(resolve => answers.push(() => resolve(empty))),
    arrived: () => undefined,
    lasting: isLasting => void told.push(isLasting),
    failed: error => expect.fail(String(error)),
  })
  const want = (row: number): void => {
    cells.at('sheet', row, 0)
    cells.request()
  }
  const answer = async (): Promise<void> => {
    answers.shift()!()
    // Advancing by nothing still lets pending promises run, so `lasting` has been called before
    // the next expectation.
    await vi.advanceTimersByTimeAsync(0)
  }
  want(0)
  await vi.advanceTimersByTimeAsync(100)
  await answer()
  await vi.advanceTimersByTimeAsync(1_000)
  expect(told).not.toContain(true)

  want(1_000)
  // Rows 1000 and 2000 lie in different blocks of 64 rows, so two reads are open at once.
  want(2_000)
  await vi.advanceTimersByTimeAsync(1_000)
  await answer()
  expect(told.at(-1)).toBe(true)
  await answer()
  expect(told.at(-1)).toBe(false)
})
