// The formulas of a table follow its numbers. One whose result is not what the page reckons from the same numbers is left alone.

import type { Node } from 'prosemirror-model'
import { Plugin } from 'prosemirror-state'
import { changedRange } from '../../layout/touched-range'
import { liveLines } from '../../model/live-text'
import { inAllFields, oncePerNode } from '../../model/once-per-node'
import { instructionOf, isLocked, withInstruction, withText } from '../../records/field-xml'
import type { PieceFields } from '../../records/runs'
import { CELL_NAMES, cellNamed, nameOfCell, valueOf, type Cell, type Decimal, type Numbers } from './expression'
import { numberIn, writtenLike } from './written-number'

interface Formula {
  at: number
  fields: PieceFields
  /** Without its first sign and its picture. */
  says: string
  picture: string | undefined
}

/**
 * "=SUM(ABOVE) \# "0.00" \* MERGEFORMAT" gives "SUM(ABOVE) " and the picture 0.00. An instruction
 * with any other switch does not match, and so its field is not treated as a formula.
 */
const FORMULA = /^=([^\\]*)(?:\\#\s*(?:"([^"]*)"|(\S+)))?\s*(?:\\\*\s*MERGEFORMAT\s*)?$/i
/**
 * The order counts: decimalOf takes the comma where both fit equally well.
 */
const DECIMALS = [',', '.'] as const
/** Two formulas may be made of each other. */
const MOST_ROUNDS = 10

const allFormulas = inAllFields((fields, at, { type }): Formula | undefined => {
  const isFormula = type.name === 'table' && fields.fieldXml?.includes('=') && !isLocked(fields)
  const [, says, quoted, plain] = (isFormula && FORMULA.exec(instructionOf(fields))) || []
  return says ? { at, fields, says, picture: quoted ?? plain } : undefined
})

export function followFormulas(): Plugin {
  return new Plugin({
    appendTransaction(transactions, { doc: before }, { doc, tr }) {
      const formulas = transactions.some(({ docChanged }) => docChanged) ? allFormulas(doc) : []
      const changed = formulas.length > 0 ? changedRange(before, doc) : undefined
      if (!changed) return null
      // Carries a position of the old document through the transactions in their order. Undefined
      // when what stood on both sides of it was deleted.
      const placeNow = (at: number): number | undefined => {
        let place = at
        for (const { mapping } of transactions) {
          const result = mapping.mapResult(place)
          if (result.deletedAcross) return undefined
          place = result.pos
        }
        return place
      }
      // Keyed by the place in the new document, so that each formula there finds its former self.
      // Deleted ones share the key undefined, which is never looked up.
      const old = new Map(allFormulas(before).map(formula => [placeNow(formula.at), formula]))
      const followed = formulas.flatMap(formula => {
        const table = placeOf(doc, formula.at)
        const known = old.get(formula.at)
        // A formula that has just come in, or whose own text was edited, keeps its result for now,
        // as does one whose table the change did not touch.
        if (!known || known.says !== formula.says || table.to < changed.from || table.from > changed.to) return []
        // Reckoned in the old document: there the formula must give just the text it showed. After
        // the change its numbers may differ already, and the comparison would say nothing.
        const decimal = decimalOf(before, known)
        const says = decimal && movedNames(known, before, doc, placeNow)
        return decimal && says ? { ...formula, says, decimal, before: formula } : []
      })
      for (const { at, fields, text, says, before: old } of withResults(doc, followed)) {
        if (text === fields.text && says === old.says) continue
        const moved = says === old.says ? fields : withInstruction(fields, instructionOf(fields).replace(old.says, says))
        // Setting an attribute leaves the size of the node as it is, so the places of the formulas
        // still to come stay right.
        tr.setNodeAttribute(at, 'fields', withText(moved, text))
      }
      return tr.docChanged ? tr : null
    },
  })
}

/** Round by round, as long as one of them changes what others are made of. */
function withResults<Followed extends Formula & { decimal: Decimal }>(
  doc: Node,
  followed: readonly Followed[],
): (Followed & { text: string })[] {
  const numbers = new Map<number, (number | undefined)[][]>()
  const found = followed.map(formula => ({ ...formula, ...placeOf(doc, formula.at), text: formula.fields.text }))
  // With A1 =B1*2, B1 =C1+1 and C1 going from 4 to 9, the first round leaves A1 at 10 and sets B1
  // to 10, the second sets A1 to 20, and the third changes nothing and ends it. Formulas that go
  // round in a circle stop at MOST_ROUNDS.
  for (let round = 0, isDone = false; !isDone && round < MOST_ROUNDS; round++) {
    isDone = true
    for (const formula of found) {
      const { table, from, row, column, fields, says, picture, decimal } = formula
      const rows = numbers.get(from) ?? shownNumbers(table)[decimal].rows.map(cells => [...cells])
      numbers.set(from, rows)
      const value = valueOf(says, { row, column, rows }, decimal)
      const text = value === undefined ? fields.text : writtenLike(value, fields.text, decimal, picture)
      if (text === formula.text) continue
      isDone = false
      formula.text = text
      // Read back from the text, so that other formulas reckon with the number as it is written.
      // The rows are copies, which leaves those of shownNumbers untouched.
      rows[row]![column] = numberIn(text, decimal)
    }
  }
  return found
}

/** Cells have other names where a row or a column came or went before them. Nothing when one is gone, unless it ended a range. */
function movedNames({ at, says }: Formula, before: Node, doc: Node, placeNow: (at: number) => number | undefined): string | undefined {
  const { table, from } = placeOf(before, at)
  const sizeOf = (nodes: readonly Node[]): number => nodes.reduce((size, { nodeSize }) => size + nodeSize, 0)
  const nameNow = ({ row, column }: Cell): string | undefined => {
    const cells = table.maybeChild(row)
    // A name outside the old table has no place that could move, and stays.
    if (!cells?.maybeChild(column)) return nameOfCell({ row, column })
    // The 3 steps into the table, the row and the cell. From inside the cell placeOf can tell its
    // row and column, and typing there does not count as its deletion.
    const place = placeNow(from + 3 + sizeOf(table.children.slice(0, row)) + sizeOf(cells.children.slice(0, column)))
    return place === undefined ? undefined : nameOfCell(placeOf(doc, place))
  }
  let isGone = false
  const now = says.replaceAll(CELL_NAMES, (_, start: string, end: string | undefined) => {
    const [first, last] = [start, end ?? start].map(cellNamed) as [Cell, Cell]
    const rows = Array.from({ length: last.row - first.row + 1 }, (__, index) => first.row + index)
    // Looks inwards from each end for a row that is still there. When the first row goes, B1:B3
    // starts from the old B2, now B1, and becomes B1:B2. A single name has one row only, so
    // without it the formula is given up.
    const firstNow = rows.map(row => nameNow({ ...first, row })).find(name => name !== undefined)
    const lastNow = rows.map(row => nameNow({ ...last, row })).findLast(name => name !== undefined)
    isGone ||= firstNow === undefined || lastNow === undefined
    return end === undefined ? `${firstNow}` : `${firstNow}:${lastNow}`
  })
  return isGone ? undefined : now
}

/** With which the formula gives what it shows; of both, that in which more of the table are numbers. */
function decimalOf(doc: Node, { at, fields, says, picture }: Formula): Decimal | undefined {
  const { table, row, column } = placeOf(doc, at)
  const fitting = DECIMALS.flatMap(decimal => {
    const { rows, count } = shownNumbers(table)[decimal]
    const value = valueOf(says, { row, column, rows }, decimal)
    return value !== undefined && writtenLike(value, fields.text, decimal, picture) === fields.text ? { decimal, count } : []
  })
  // Sorting is stable, so a tie keeps the order of DECIMALS. Where neither fits there is no first
  // entry, and the formula is left alone.
  return fitting.toSorted((one, other) => other.count - one.count)[0]?.decimal
}

/**
 * Nodes of ProseMirror do not change once they are made, so what was read from one stays true for
 * it.
 */
const shownNumbers = oncePerNode((table: Node) => {
  const read = (decimal: Decimal) => {
    const rows = numbersIn(table, decimal)
    return { rows, count: rows.flat().filter(one => one !== undefined).length }
  }
  return { ',': read(','), '.': read('.') }
})

function numbersIn(table: Node, decimal: Decimal): Numbers {
  // A cell stands at its index among the children of its row, the same count that placeOf gives,
  // so names and numbers agree.
  return table.children.map(row => row.children.map(cell => numberIn(liveLines(cell).join(' '), decimal)))
}

/** In the innermost table. */
function placeOf(doc: Node, at: number): { table: Node; from: number; to: number; row: number; column: number } {
  // The position has to be inside a table, as the way up ends only at one. Row and column count
  // from 0.
  const $at = doc.resolve(at)
  let { depth } = $at
  while ($at.node(depth).type.name !== 'table') depth--
  return { table: $at.node(depth), from: $at.before(depth), to: $at.after(depth), row: $at.index(depth), column: $at.index(depth + 1) }
}
