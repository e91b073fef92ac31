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

/** What begins a typed clause. The same kind again begins the next one at that level, and ends all that stand below. */
const TYPED = {
  clause: /^(?:cl[áa]usula|clause|artigo|article|art\.|section|sec\.|§)\s*(?:n\.?º\s*)?[\p{L}\d]+(?:\.?[ªº°])?(?:\.\d+)*/iu,
  parts: /^\d{1,3}(?:\.\d{1,3})+\.?(?=[\s)])/,
  number: /^\d{1,3}(?:\.?[ªº°]|\.|\)|(?=\s[-–]\s))(?=\s|$)/,
  roman: /^\(?[ivx]{2,5}\)(?=\s|$)/i,
  letter: /^\(?[a-z]\)(?=\s|$)/i,
}
type Kind = keyof typeof TYPED

const paths = new WeakMap<Node, Map<number, ClausePath>>()
const NO_CLAUSE: ClausePath = { labels: [], numbers: [] }

/** `at` is where the paragraph begins. */
export function clausePathAt(document: ToldDocument, at: number): ClausePath {
  const { doc } = document.view.state
  const known = paths.get(doc) ?? readPaths(document)
  paths.set(doc, known)
  return known.get(at) ?? NO_CLAUSE
}

/** The number that is typed at the start of a text, if it begins with one. */
export function typedNumber(text: string): string | undefined {
  return readTyped(text)?.label
}

function readPaths(document: ToldDocument): Map<number, ClausePath> {
  const found = new Map<number, ClausePath>()
  let open: { kind?: Kind; label: string }[] = []
  document.view.state.doc.descendants((node, at) => {
    if (!node.isTextblock) return true
    const number = node.attrs.list ? toldNumber(document, at + 1) : ''
    const typed = number ? undefined : readTyped(liveWords(node))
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

function readTyped(text: string): { kind: Kind; label: string } | undefined {
  const words = text.trimStart()
  for (const [kind, pattern] of Object.entries(TYPED)) {
    const label = pattern.exec(words)?.[0]
    if (label) return { kind: kind as Kind, label }
  }
  return undefined
}

/** "Clause 4.2(a)" and "4.2 a" have 4, 2 and a; "Cláusula 4.ª, n.º 2" has 4 and 2. */
export function numbersOf(label: string): string[] {
  const parts =
    label
      .toLowerCase()
      .replaceAll(/n\.?\s*[ºo°]|[ªº°]/g, ' ')
      .match(/\d+|\p{L}+/gu) ?? []
  return parts.filter(part => /^(?:\d+|\p{L}|[ivxlc]+)$/u.test(part))
}
