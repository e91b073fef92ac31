// Text as it is read: without what was deleted under change tracking.

import type { Node } from 'prosemirror-model'
import { bodyOf } from './stories'

/** Stands for fields, notes and pictures in a line. */
export const PIECE = '\uFFFC'

export function isDeleted({ marks }: Node): boolean {
  return marks.some(({ type }) => type.name === 'deleted')
}

export function isInserted({ marks }: Node): boolean {
  return marks.some(({ type }) => type.name === 'inserted')
}

export interface LiveText {
  text: string
  /** Where one of its letters stands in the paragraph. */
  placeOf: (letter: number) => number
  /** What lies between two letters, counted from the start of the paragraph's node. */
  rangeOf: (from: number, to: number) => { from: number; to: number }
  /** What a range leaves of the fields that it cuts, before and behind it. */
  leftOf: (from: number, to: number) => [before: string, behind: string]
  /** Whether a range takes no part of what is no text, such as a field. */
  isWhole: (from: number, to: number) => boolean
}

/** `wordsOf` gives what fields and the like say. */
export function liveText(paragraph: Node, wordsOf: (piece: Node) => string = () => PIECE): LiveText {
  let text = ''
  const starts: { letter: number; place: number; isPiece: boolean }[] = []
  paragraph.forEach((node, place) => {
    if (isDeleted(node)) return
    starts.push({ letter: text.length, place, isPiece: !node.isText })
    text += node.text ?? (node.type.name === 'tab' ? '\t' : wordsOf(node))
  })
  const startOf = (letter: number) => starts.findLast(one => one.letter <= letter)
  const placeOf = (letter: number): number => {
    const start = startOf(letter)
    return start ? start.place + (start.isPiece ? 0 : letter - start.letter) : 0
  }
  const leftOf = (from: number, to: number): [string, string] => {
    // Behind the last letter nothing begins.
    const [first, last] = [from < text.length ? startOf(from) : undefined, startOf(to - 1)]
    const next = starts.find(({ letter }) => letter >= to)
    return [first?.isPiece ? text.slice(first.letter, from) : '', last?.isPiece ? text.slice(to, next?.letter) : '']
  }
  const rangeOf = (from: number, to: number): { from: number; to: number } => {
    const start = 1 + (from < text.length ? placeOf(from) : paragraph.content.size)
    return { from: start, to: to > from ? 2 + placeOf(to - 1) : start }
  }
  return { text, placeOf, rangeOf, leftOf, isWhole: (from, to) => leftOf(from, to).join('') === '' }
}

/** With the words of fields, but without the numbers of notes, which would read as part of the word before them. */
export function liveWords(
  paragraph: Node,
  wordsOf = (piece: Node): string => (piece.attrs.fields?.noteRef ? '' : wordsOfPiece(piece)),
): string {
  return paragraph.children.map(node => (isDeleted(node) ? '' : (node.text ?? wordsOf(node)))).join('')
}

export function wordsOfPiece(piece: Node): string {
  return piece.type.spec.leafText?.(piece) ?? ''
}

/** One for each paragraph in a document or a note. */
export function liveLines(part: Node): string[] {
  const lines: string[] = []
  part.descendants(block => {
    if (block.isTextblock) lines.push(liveWords(block))
    return !block.isTextblock
  })
  return lines
}

/** The whole text without headers and notes. */
export function documentText(doc: Node): string {
  return liveLines(bodyOf(doc)).join('\n')
}
