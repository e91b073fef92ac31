// Bold, italic, struck-out and raised words of what is pasted, and its links, with the marks that a note has for them.

import { isPasted, pastedAddress, pastedLook, raisedLook, type PastedLook } from '../../clipboard'

interface Look extends PastedLook {
  tag?: 'sup' | 'sub'
  /** Of its link. The note finds bare addresses by itself. */
  address?: string | undefined
}

/** Texts of one look that follow each other. */
interface Run {
  look: Look
  texts: Text[]
}

const WORD = /[\p{L}\p{N}]/u

/** Headings are bold as they are. */
export function writeMarks(parent: HTMLElement, { isHeading = false } = {}): void {
  const runs: Run[] = []
  read(parent, {}, runs)
  const marked = runs.filter(({ texts }) => wordsOf(texts) !== '')
  marked.forEach(({ look, texts }, at) => {
    const [before, after] = [wordsOf(marked[at - 1]?.texts, false).at(-1), wordsOf(marked[at + 1]?.texts, false).at(0)]
    const words = wordsOf(texts)
    // Beside a letter a mark would only count next to another one.
    const isClear = !isInside(before, words.at(0)) && !isInside(after, words.at(-1))
    const isBare = look.address?.replace(/^mailto:/i, '') === words
    for (const [start, end] of marksOf(isBare ? { ...look, address: undefined } : look, isHeading, isClear)) putAround(texts, start, end)
  })
}

function read(parent: Node, look: Look, runs: Run[]): void {
  for (const node of parent.childNodes) {
    if (node instanceof Text) {
      const last = runs.at(-1)
      if (last && isSame(last.look, look)) last.texts.push(node)
      else runs.push({ look, texts: [node] })
    } else if (node instanceof HTMLElement && isPasted(node)) {
      const tag = raisedLook(node)
      const address = pastedAddress(node)
      read(node, { ...look, ...pastedLook(node), ...(tag && { tag }), ...(address && { address }) }, runs)
    }
  }
}

/** From the innermost to the outermost. */
function marksOf(look: Look, isHeading: boolean, isClear: boolean): (readonly [string, string])[] {
  const { bold, italic, strike, tag, address } = look
  const mark = (sign: string, name: string): readonly [string, string] => (isClear ? [sign, sign] : [`<${name}>`, `</${name}>`])
  return [
    ...(tag ? [[`<${tag}>`, `</${tag}>`] as const] : []),
    ...(italic ? [mark('*', 'i')] : []),
    ...(bold && !isHeading ? [mark('**', 'b')] : []),
    ...(strike ? [mark('~~', 's')] : []),
    ...(address ? [['[', `](${/[()\s]/.test(address) ? `<${address}>` : address})`] as const] : []),
  ]
}

/** Blanks stay outside. */
function putAround(texts: readonly Text[], start: string, end: string): void {
  const [first, last] = [texts.find(hasWords)!, texts.findLast(hasWords)!]
  first.data = first.data.replace(/^\s*/, blanks => blanks + start)
  last.data = last.data.replace(/\s*$/, blanks => end + blanks)
}

function hasWords({ data }: Text): boolean {
  return data.trim() !== ''
}

function wordsOf(texts: readonly Text[] = [], isTrimmed = true): string {
  const words = texts.map(({ data }) => data).join('')
  return isTrimmed ? words.trim() : words
}

function isInside(beside: string | undefined, own: string | undefined): boolean {
  return beside !== undefined && WORD.test(beside) && !WORD.test(own ?? 'a')
}

function isSame(one: Look, other: Look): boolean {
  return (['bold', 'italic', 'strike', 'tag', 'address'] as const).every(name => (one[name] || undefined) === (other[name] || undefined))
}
