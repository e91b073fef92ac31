// Functions that the engine calculates for ranges, but not for what is worked out of them: "COUNT(IF(A1:A9>1,A1:A9))" is 0 there.

import type { ValueWriting } from '../../../../main/xlsx/number-format'
import { toA1Address } from '../../../../main/xlsx/package'
import { rewriteCalls, type Call } from './function-calls'
import { asRange, isArray, readReference } from './given'

/** What letters with accents are sorted as. The engine has them after Z. */
const PLAIN_LETTERS = 'ÁA ÀA ÂA ÃA ÄA ÅA ÇC ÉE ÈE ÊE ËE ÍI ÌI ÎI ÏI ÑN ÓO ÒO ÔO ÕO ÖO ÚU ÙU ÛU ÜU'.split(' ')

const MOST_CELLS_NAMED = 30

/** Goes through all values, one by one. */
function each(start: string, values: string, step: string): string {
  return `REDUCE(${start},${asRange(values)},LAMBDA(sofar,one,${step}))`
}

/** Of the numbers among them. */
export function countOf({ given }: Call): string | undefined {
  if (!given.some(isArray)) return undefined
  return `(${given.map(values => `IFERROR(${each('0', values, 'sofar+ISNUMBER(one)')},0)`).join('+')})`
}

export function productOf({ given }: Call): string | undefined {
  if (!given.some(isArray)) return undefined
  return `(${given.map(values => each('1', values, 'IF(ISTEXT(one),sofar,IF(ISLOGICAL(one),sofar,sofar*one))')).join('*')})`
}

/** Numbers in texts are written in the user's language, which the engine does not do (`numbers-in-texts.ts`). */
interface Surroundings {
  writing: ValueWriting
}

export function joinedTexts({ given: [separator = '', skipsEmpty = '', ...texts] }: Call, { writing }: Surroundings): string | undefined {
  // The engine passes over empty cells, but not over empty texts.
  const isRight = writing.separators.decimal !== ',' && /^\s*(?:FALSE|0)?\s*$/i.test(skipsEmpty)
  if (isRight && !texts.some(isArray)) return undefined
  const mark = separator.trim() || '""'
  const isSkipped = (text: string): string =>
    /^\s*(?:TRUE|1)\s*$/i.test(skipsEmpty) ? `${text}=""` : `AND(${skipsEmpty.trim() || 'FALSE'},${text}="")`
  const pieces = texts
    .flatMap(cellsIn)
    .map(text =>
      isArray(text) || readReference(text)?.corners.length === 2
        ? each('""', text, `IF(${isSkipped('one')},sofar,sofar&${mark}&one)`)
        : `IF(${isSkipped(text)},"",${mark}&${text})`,
    )
  return `MID(${pieces.join('&')},LEN(${mark})+1,32767)`
}

export function allTexts({ given }: Call, { writing }: Surroundings): string | undefined {
  if (writing.separators.decimal !== ',' && !given.some(isArray)) return undefined
  const pieces = given.flatMap(cellsIn)
  return `(${pieces.map(text => (isArray(text) || readReference(text)?.corners.length === 2 ? each('""', text, 'sofar&one') : text)).join('&')})`
}

/** A few cells are named one by one: going through a range takes the engine long, however short it is. */
function cellsIn(text: string): string[] {
  const range = readReference(text)
  const [start, end] = range?.corners ?? []
  if (start?.row === undefined || end?.row === undefined || start.column === undefined || end.column === undefined) return [text]
  const [height, width] = [end.row - start.row + 1, end.column - start.column + 1]
  if (height < 1 || width < 1 || height * width > MOST_CELLS_NAMED) return [text]
  const qualifier = text.slice(0, range!.from).trim()
  return Array.from(
    { length: height * width },
    (_, at) => qualifier + toA1Address(start.row! + Math.floor(at / width), start.column! + (at % width)),
  )
}

/** How many rows, or columns. */
export function sizeOf({ name, given: [values = ''] }: Call): string | undefined {
  return isArray(values) ? each('0', `INDEX(${values},${name === 'ROWS' ? '0,1' : '1,0'})`, 'sofar+1') : undefined
}

/** Where a condition is not met, FALSE counts as 0 for the engine. */
export function withoutUnmet({ name, given }: Call): string | undefined {
  const written = given.map(values => rewriteCalls(values, 'IF', unmetAsText))
  return written.some((text, at) => text !== given[at]) ? `${name}(${written.join(',')})` : undefined
}

function unmetAsText({ given }: Call): string | undefined {
  return given.length === 2 && isArray(given[0]!) ? `IF(${given.join(',')},"")` : undefined
}

/**
 * The last value that is not larger. So "LOOKUP(2,1/(A1:A9=B1),C1:C9)" finds the last row that meets a condition: all others are errors.
 */
export function lastNotLarger({ given: [wanted = '', values = '', results = values] }: Call): string | undefined {
  return isArray(values) ? `INDEX(${results},XMATCH(TRUE,IFERROR((${values})<=(${wanted}),FALSE),0,-1))` : undefined
}

/** "CHOOSE({1,2},B1:B9,A1:A9)" puts columns side by side. */
export function chosenColumns({ given: [places = '', ...columns] }: Call): string | undefined {
  const numbers = /^\s*\{([\d,\s]+)\}\s*$/.exec(places)?.[1]?.split(',').map(Number)
  return numbers?.every(place => columns[place - 1]) ? `HSTACK(${numbers.map(place => columns[place - 1]).join(',')})` : undefined
}

export function sorted({ given: [values = '', place = '', order = '', byColumn = ''] }: Call): string | undefined {
  if (byColumn.trim() !== '') return undefined
  return `SORTBY(${values},${sortingKeys(`INDEX(${values},0,${place.trim() || '1'})`)},${order.trim() || '1'})`
}

export function sortedBy({ given: [values = '', ...keys] }: Call): string {
  return `SORTBY(${[values, ...keys.map((text, at) => (at % 2 === 0 ? sortingKeys(text) : text))].join(',')})`
}

function sortingKeys(values: string): string {
  const plain = PLAIN_LETTERS.reduce((text, [letter, other]) => `SUBSTITUTE(${text},"${letter}","${other}")`, 'UPPER(one)')
  return `MAP(${values},LAMBDA(one,IF(ISTEXT(one),${plain},one)))`
}
