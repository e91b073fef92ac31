// Functions that look for cells by criteria, written so that the engine finds all of them.

import type { ValueWriting } from '../../../../main/xlsx/number-format'
import { toA1Address } from '../../../../main/xlsx/package'
import type { Call } from './function-calls'
import { asRange, readReference } from './given'
import { readCondition } from './written-values'

interface Criterion {
  range: string
  criterion: string
  /** Of a number that texts may say, too. */
  asText?: string
}

/** A text without wildcards: the engine knows what differs from those, and from numbers. */
const OTHER_TEXT = /^\s*"<>((?!-?[\d.]*"|TRUE"|FALSE")[^*?~"]+)"\s*$/i
const OTHER_THAN = /^\s*"<>"\s*&(.+)$/s
/** With texts the engine takes "at least" for "at most". */
const ORDERED_TEXT = /^(\s*")([<>])(?==[\p{L}])/u
/** Each doubles the calls. */
const MOST_OTHERS = 3

/** COUNTIF, SUMIF and AVERAGEIF, and those that take many criteria. */
export function withCriteria({ name, given }: Call, writing: ValueWriting): string | undefined {
  if (given.length < 2) return undefined
  const takesMany = name.endsWith('S')
  const summed = name.startsWith('COUNT') ? undefined : takesMany ? given[0] : given[2]?.trim() ? given[2] : undefined
  const pairs = takesMany ? given.slice(summed === undefined ? 0 : 1) : given.slice(0, 2)
  const criteria: Criterion[] = []
  for (let at = 0; at + 1 < pairs.length; at += 2) {
    const { criterion, asText } = readCondition(pairs[at + 1]!, writing)
    const ordered = criterion.replace(ORDERED_TEXT, (_, start: string, sign: string) => start + (sign === '<' ? '>' : '<'))
    criteria.push({ range: asRange(pairs[at]!), criterion: ordered, ...(asText && { asText }) })
  }
  const range = summed === undefined ? undefined : takesMany ? asRange(summed) : withSizeOf(asRange(summed), criteria[0]!.range)
  const write = (all: readonly Criterion[]): string => {
    const pieces = piecesOf(all)
    return `${name}(${(range === undefined ? pieces : takesMany ? [range, ...pieces] : [...pieces, range]).join(',')})`
  }
  const written = /^M(?:AX|IN)/.test(name)
    ? write(criteria)
    : name.startsWith('AVERAGE') && criteria.some(othersOf)
      ? averageOfOthers(range ?? criteria[0]!.range, criteria)
      : withAllOthers(criteria, write)
  return written === `${name}(${given.join(',')})` ? undefined : written
}

function averageOfOthers(range: string, criteria: readonly Criterion[]): string {
  const sum = withAllOthers(criteria, all => `SUMIFS(${[range, ...piecesOf(all)].join(',')})`)
  const isNumber = { range, criterion: '">-1E+307"' }
  return `(${sum}/${withAllOthers([...criteria, isNumber], all => `COUNTIFS(${piecesOf(all).join(',')})`)})`
}

function piecesOf(criteria: readonly Criterion[]): string[] {
  return criteria.flatMap(({ range, criterion }) => [range, criterion])
}

/**
 * "<>paid" finds numbers and empty cells as well, which the engine leaves out. It finds all cells that do not begin with "paid", and
 * those that go on after it are added.
 */
function withAllOthers(criteria: readonly Criterion[], write: (criteria: readonly Criterion[]) => string): string {
  let terms: { criteria: Criterion[]; factors: string[] }[] = [{ criteria: [], factors: [] }]
  let others = 0
  for (const one of criteria) {
    const parts = othersOf(one)
    if (!parts || ++others > MOST_OTHERS) {
      for (const term of terms) term.criteria.push(one)
      continue
    }
    const [differs, goesOn, factors] = parts
    terms = terms.flatMap(term => [
      { ...term, criteria: [...term.criteria, { ...one, criterion: differs }] },
      { criteria: [...term.criteria, { ...one, criterion: goesOn }], factors: [...term.factors, ...factors] },
    ])
  }
  const texts = terms.map(term => [write(term.criteria), ...term.factors].join('*'))
  return texts.length === 1 ? texts[0]! : `(${texts.join('+')})`
}

function othersOf({ criterion, asText }: Criterion): [differs: string, goesOn: string, factors: string[]] | undefined {
  if (asText !== undefined) return [criterion, asText, []]
  const text = OTHER_TEXT.exec(criterion)?.[1]
  if (text !== undefined) return [`"<>${text}*"`, `"${text}?*"`, []]
  const than = OTHER_THAN.exec(criterion)?.[1]
  if (than === undefined) return undefined
  const isText = `AND(${than}<>"",ISERROR((${than})*1))`
  return [`"<>"&${than}&IF(${isText},"*","")`, `${than}&"?*"`, [isText]]
}

/** What is summed begins where it says, but is as large as what is searched. */
function withSizeOf(text: string, searched: string): string {
  const [sum, like] = [readReference(text), readReference(searched)]
  const [start, end] = sum?.corners ?? []
  const [first, last] = like?.corners ?? []
  if (start?.row === undefined || start.column === undefined || first?.row === undefined || first.column === undefined) return text
  const [row, column] = [start.row + last!.row! - first.row, start.column + last!.column! - first.column]
  if (row === end?.row && column === end.column) return text
  return `${text.slice(0, sum!.from)}${toA1Address(start.row, start.column)}:${toA1Address(row, column)}`
}
