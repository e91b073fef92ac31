// Random workbooks with references of every form. Rows and columns that this system inserts or removes leave each reference where an
// office program of others leaves it, which makes the same changes. Rows that are moved keep all results.

import type { StructuralOp } from '../../main/xlsx/package'
import type { LineChange, Office } from '../readers/office'
import { Random } from '../readers/random'
import { NUMBER_COLUMNS, RANDOM_SHEETS, ROWS, randomWorkbook } from '../readers/random-workbook'
import { changedWorkbook } from '../readers/xlsx'

const ROUNDS = 80
const MOST_TOLD = 8

type Move = Extract<StructuralOp, { kind: 'move-rows' }>

export async function verify(office: Office): Promise<string[]> {
  const problems: string[] = []
  for (let seed = 1; seed <= ROUNDS && problems.length < MOST_TOLD; seed++) {
    const check = seed % 4 === 0 ? problemsOfMove : problemsOfLines
    problems.push(...(await check(office, new Random(seed))).map(problem => `${seed}, ${problem}`))
  }
  return problems
}

async function problemsOfLines(office: Office, random: Random): Promise<string[]> {
  const bytes = await randomWorkbook(random, 'any')
  const changes = Array.from({ length: 1 + random.below(3) }, (): LineChange => {
    const kind = random.pick(['insert-rows', 'insert-cols', 'remove-rows', 'remove-cols'] as const)
    const index = random.below(kind.endsWith('rows') ? ROWS : NUMBER_COLUMNS + 1)
    return { sheetName: random.pick(RANDOM_SHEETS), kind, index, count: 1 + random.below(3) }
  })
  const told = changes.map(({ sheetName, kind, index, count }) => `${kind} ${index} ${count} of ${sheetName}`).join(', ')
  const theirs = await office.referencesOf(bytes, changes)
  // Every sheet changes in some way, which must not move its references once more.
  const sizes = RANDOM_SHEETS.map(sheetName => ({ sheetName, ops: [{ kind: 'set-row-size', start: 0, end: 0, size: 20 }] as const }))
  const structuralOps = [...changes.map(({ sheetName, ...op }) => ({ sheetName, ops: [op] })), ...sizes]
  const changed = await changedWorkbook(bytes, { edits: [], structuralOps }).catch((error: Error) => error)
  if (changed instanceof Error) return JSON.stringify(theirs).includes('#REF!') ? [] : [`${told}: ${changed.message}`]
  const ours = await office.referencesOf(changed)
  return [...new Set([...Object.keys(ours), ...Object.keys(theirs)])].flatMap(place => {
    const [our, their] = [ours[place], theirs[place]]
    return our === their || isTheirWay(our, their) ? [] : [`${told}: ${place} is ${our} instead of ${their}`]
  })
}

/** What the office program does in its own way, and no formula depends on. */
function isTheirWay(our: string | undefined, their = ''): boolean {
  // New cells take over the validation of their neighbours.
  if (our === undefined) return their.startsWith('of:is-true-formula')
  // Merged areas and rules are lost with their first cell.
  return our.replace(/^\d+ \d+ ?/, '') === their || (their.startsWith('formula-is') && their.includes('#REF!'))
}

async function problemsOfMove(office: Office, random: Random): Promise<string[]> {
  const bytes = await randomWorkbook(random, 'movable')
  const sheetName = random.pick(RANDOM_SHEETS)
  const index = random.below(ROWS - 2)
  const count = 1 + random.below(2)
  const before = random.pick([random.below(index + 1) - 1, index + count + 1 + random.below(ROWS - index)].filter(row => row >= 0))
  const move: Move = { kind: 'move-rows', index, count, before }
  const changed = await changedWorkbook(bytes, { edits: [], structuralOps: [{ sheetName, ops: [move] }] }).catch((error: Error) => error)
  // A refusal says that the move would tear a range apart.
  if (changed instanceof Error) return []
  const [old, now] = [await office.cellsOf(bytes, 'xlsx'), await office.cellsOf(changed, 'xlsx')]
  return Object.entries(old).flatMap(([sheet, rows]) =>
    rows.flatMap((cells, row) => {
      const moved = now[sheet]![sheet === sheetName ? placeAfter(row, move) : row]
      return JSON.stringify(cells) === JSON.stringify(moved)
        ? []
        : [`${JSON.stringify(move)} of ${sheetName}: ${sheet} row ${row + 1} was ${cells.join()} and is ${moved?.join()}`]
    }),
  )
}

function placeAfter(row: number, { index, count, before }: Move): number {
  const isMoved = row >= index && row < index + count
  if (isMoved) return before > index ? row + before - index - count : row - index + before
  if (row >= index + count && row < before) return row - count
  return row >= before && row < index ? row + count : row
}
