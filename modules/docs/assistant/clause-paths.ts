// In which clause each paragraph stands. Its number may come by itself or be typed, and what follows without one belongs to it.

import type { Node } from 'prosemirror-model'
import { liveWords } from '../model/live-text'
import { toldNumber, type ToldDocument } from './told-text'

export interface ClausePath {
  /** As they are written, from the outermost on: "Cláusula 3.ª", "2." */
  labels: readonly string[]
  /** "3", "2": what people say of them. */
  numbers: readonly string[]
}

/** Those in letters are few, and "Clause headings" is none: "Primeira", "Décima Segunda", "Tercera", "One". */
export const ORDINAL = String.raw`(?:\p{L}*(?:primeir|segund|terceir|quart|quint|sext|s[ée]p?tim|o[ic]tav|non|noven|d[ée]cim|g[ée]sim|[úu]nic|primer|tercer)[oa]|one|two|three|four|five|six|seven|eight|nine|ten)`

/** What begins a typed clause. The same kind again begins the next one at that level, and ends all that stand below. */
const TYPED = {
  clause: new RegExp(
    String.raw`^(?:cl[áa]usula|clause|artigo|art[íi]culo|article|art\.|section|sec\.|§)\s*(?:n\.?º\s*)?(?:\d+(?:\.?[ªº°])?(?:\.\d+)*|(?<!\p{L})(?:[ivxlc]+|[a-z]|${ORDINAL}(?:\s+${ORDINAL})*))(?![\p{L}\p{N}])`,
    'iu',
  ),
  parts: /^\d{1,3}(?:\.\d{1,3})+\.?(?=[\s)])/,
  number: /^\d{1,3}(?:\.?[ªº°]|\.|\)|(?=\s[-–]\s))(?=\s|$)/,
  /** But no telephone number: "(585) 857-1818". */
  bracketed: /^\(\d{1,3}\)(?=\s|$)(?!\s*\d{3}[ -]\d)/,
  roman: /^\(?[ivx]{2,5}\)(?=\s|$)/i,
  letter: /^\(?[a-z]\)(?=\s|$)/i,
}
export type NumberKind = keyof typeof TYPED

const paths = new WeakMap<Node, Map<number, ClausePath>>()
const NO_CLAUSE: ClausePath = { labels: [], numbers: [] }

/** `at` is where the paragraph begins. */
export function clausePathAt(document: ToldDocument, at: number): ClausePath {
  const { doc } = document.view.state
  const known = paths.get(doc) ?? readPaths(document)
  paths.set(doc, known)
  return known.get(at) ?? NO_CLAUSE
}

function readPaths(document: ToldDocument): Map<number, ClausePath> {
  const found = new Map<number, ClausePath>()
  let open: { kind?: NumberKind; label: string }[] = []
  document.view.state.doc.descendants((node, at) => {
    // A note or a header stands in no clause of the text.
    if (node.type.name === 'story') open = []
    if (!node.isTextblock) return true
    const number = node.attrs.list ? toldNumber(document, at + 1) : ''
    const typed = number ? undefined : typedIn(node)
    if (number) open = [{ label: number }]
    else if (typed) {
      const same = typed.kind === 'clause' || typed.kind === 'parts' ? 0 : open.findIndex(({ kind }) => kind === typed.kind)
      open = [...open.slice(0, same < 0 ? open.length : same), typed]
    }
    const labels = open.map(({ label }) => label)
    found.set(at, { labels, numbers: labels.flatMap(numbersOf) })
    return false
  })
  return found
}

/**
 * Where typed numbers do not count on from each other: "Cláusula 6.ª" after "Cláusula 6.ª", or "4." after "2.". Annexes and the points of
 * each clause begin anew, and quoted laws anywhere. Columns of a table count for themselves: contracts in two languages have one for each.
 */
export function wrongTypedNumber({ view }: ToldDocument): { label: string; before: string } | undefined {
  const columns = new Map<number, Map<NumberKind, { label: string; number: number }>>()
  let wrong: { label: string; before: string } | undefined
  let column = NO_COLUMN
  view.state.doc.descendants((node, _, parent, index) => {
    if (node.type.name === 'table_cell') column = index
    else if (parent === view.state.doc) column = NO_COLUMN
    if (!node.isTextblock) return !wrong
    const typed = node.attrs.list ? undefined : typedIn(node)
    if (!typed || !COUNTED.has(typed.kind)) return false
    const { kind, label } = typed
    const last = columns.get(column) ?? new Map<NumberKind, { label: string; number: number }>()
    columns.set(column, last)
    const [number, before] = [Number(numbersOf(label)[0]), last.get(kind)]
    if (Number.isNaN(number) || (!before && number !== 1)) return false
    if (before && number !== 1 && number !== before.number + 1) wrong ??= { label, before: before.label }
    last.set(kind, { label, number })
    return false
  })
  return wrong
}

const NO_COLUMN = -1
const COUNTED: ReadonlySet<NumberKind> = new Set<NumberKind>(['clause', 'number', 'bracketed'])

/** Of many changes each makes a new document, whose other paragraphs are the same. */
const typedNumbers = new WeakMap<Node, { typed: TypedNumber | undefined }>()

function typedIn(paragraph: Node): TypedNumber | undefined {
  const known = typedNumbers.get(paragraph) ?? { typed: typedNumber(liveWords(paragraph)) }
  typedNumbers.set(paragraph, known)
  return known.typed
}

export interface TypedNumber {
  kind: NumberKind
  label: string
}

/** The number that is typed at the start of a text, if it begins with one. */
export function typedNumber(text: string): TypedNumber | undefined {
  const words = text.trimStart()
  for (const [kind, pattern] of Object.entries(TYPED)) {
    const label = pattern.exec(words)?.[0]
    // "Clause 5 applies as well" begins no clause.
    if (label && !(kind === 'clause' && /^\s*\p{Ll}/u.test(words.slice(label.length)))) return { kind: kind as NumberKind, label }
  }
  return undefined
}

/** "Clause 4.2(a)" and "4.2 a" have 4, 2 and a; "Cláusula 4.ª, n.º 2" has 4 and 2, and so has "Cláusula Quarta, n.º 2". */
export function numbersOf(label: string): string[] {
  const parts =
    withoutWords(label.toLowerCase())
      .replaceAll(/n\.?\s*[ºo°]|[ªº°]/g, ' ')
      .match(/\d+|\p{L}+/gu) ?? []
  return parts.filter(part => /^(?:\d+|\p{L}|[ivxlc]+)$/u.test(part))
}

/** Portuguese, Spanish and English ones. */
const VALUES: readonly [RegExp, number][] = [
  [/^(?:primei?r[oa]|one)$/, 1],
  [/^(?:segund[oa]|two)$/, 2],
  [/^(?:tercei?r[oa]|three)$/, 3],
  [/^(?:[qc]uart[oa]|four)$/, 4],
  [/^(?:quint[oa]|five)$/, 5],
  [/^(?:sext[oa]|six)$/, 6],
  [/^(?:s[ée]p?tim[oa]|seven)$/, 7],
  [/^(?:o[ic]tav[oa]|eight)$/, 8],
  [/^(?:non[oa]|noven[oa]|nine)$/, 9],
  [/^(?:d[ée]cim[oa]|ten)$/, 10],
  [/^vig[ée]sim[oa]$/, 20],
  [/^trig[ée]sim[oa]$/, 30],
]

/** "décima segunda" is 12. */
function withoutWords(label: string): string {
  const valueOf = (word: string): number => VALUES.find(([pattern]) => pattern.test(word))?.[1] ?? 0
  return label.replaceAll(/\p{L}+(?:\s+\p{L}+)*/gu, words => {
    const parts = words.split(/\s+/)
    const others = parts.filter(word => valueOf(word) === 0)
    const value = parts.reduce((sum, word) => sum + valueOf(word), 0)
    return value > 0 ? `${others.join(' ')} ${value}` : words
  })
}
