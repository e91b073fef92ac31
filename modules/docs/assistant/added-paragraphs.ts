// Paragraphs that a model adds: each looks like another one and is numbered as that is.

import { Fragment, type Node } from 'prosemirror-model'
import type { Transaction } from 'prosemirror-state'
import { writtenText } from '../editing/words-in-place'
import type { ParagraphAttrs } from '../look/paragraph-look'
import { liveWords } from '../model/live-text'
import { placesOf } from '../proofread/corrections'
import { typedNumber, type NumberKind } from './clause-paths'
import { findModel, NotFound, withoutNumber } from './find-words'
import { lookOf } from './told-rows'
import { toldNumber, type ToldDocument } from './told-text'

export interface NewParagraph {
  text: string
  /** Words of a paragraph that it shall look like. */
  like?: string
}

interface Place {
  node: Node
  at: number
}

interface Planned {
  text: string
  model: Node
  /** The line of the model's paragraph that holds the words by which it was named. */
  line: number
}

/** Without a model of their own they look like the one before, so that a clause after a clause has the next number. `end` is where they begin. Answers how many they are. */
export function addAfter(tr: Transaction, document: ToldDocument, before: Place & { end: number }, added: readonly NewParagraph[]): number {
  const { schema } = before.node.type
  let place = before.end
  const paragraphs = linesJoined(planned(document, before, added))
  for (const { text, model, line } of paragraphs) {
    const { styleId, list, format } = model.attrs as ParagraphAttrs
    const typed = list || line > 0 ? undefined : typedNumber(liveWords(model))
    if (typed && !typedNumber(text)) {
      throw new NotFound(
        `the numbers of this document are typed, as "${typed.label}": begin "${text.slice(0, 40)}" with its own, and change those that follow`,
      )
    }
    const paragraph = (words: string): Node =>
      schema.node('paragraph', { styleId, list, format: { ...format, pageBreakBefore: undefined } }, writtenLike(model, words, line))
    tr.insert(place, paragraph(text))
    const words = list ? withoutOwnNumber(text.replace(/^\s*[-–•*]\s+/, ''), document, tr.doc, place + 1) : text
    if (words !== text) tr.replaceWith(place, place + tr.doc.nodeAt(place)!.nodeSize, paragraph(words))
    place += tr.doc.nodeAt(place)!.nodeSize
  }
  return paragraphs.length
}

/** Each line as that of the model: a heading is often bold, and what stands below it in brackets is not. */
function writtenLike(model: Node, words: string, firstLine: number): Fragment {
  const looks: Node['marks'][] = [lookOf(null)]
  model.forEach(node => {
    if (node.type.name === 'break') looks.push(looks.at(-1)!)
    else looks[looks.length - 1] = lookOf(node)
  })
  const lines = words.split('\n').map((line, index) => {
    const look = looks[Math.min(firstLine + index, looks.length - 1)]
    return writtenText(model.type.schema, index > 0 ? `\n${line}` : line, look)
  })
  return lines.reduce((all, line) => all.append(line), Fragment.empty)
}

/** An empty line in a text begins another paragraph. */
function planned(document: ToldDocument, before: Place, added: readonly NewParagraph[]): Planned[] {
  let previous = ''
  return added.flatMap(({ text, like }) =>
    text.split(/\n{2,}/).map(part => {
      const { node: model, old } = like === undefined ? modelOf(document, before, part, previous) : findModel(document, like, before.at)
      previous = part
      const words = liveWords(model)
      return { text: part, model, line: words.slice(0, placesOf(words, old)[0] ?? 0).split('\n').length - 1 }
    }),
  )
}

/**
 * A heading "Cláusula 5.ª" looks like the other headings, also after a paragraph "2.", and what follows it like the text below another.
 * `previous` is the text that is added before it.
 */
function modelOf(document: ToldDocument, { node, at }: Place, text: string, previous: string): { node: Node; old: string } {
  const kindOf = (one: Node | undefined): NumberKind | undefined => (one && !one.attrs.list ? typedNumber(liveWords(one))?.kind : undefined)
  const [kind, before] = [typedNumber(text)?.kind, kindOf(node)]
  const { list } = node.attrs as ParagraphAttrs
  const next = document.view.state.doc.nodeAt(at + node.nodeSize)
  const below = (next?.attrs as Partial<ParagraphAttrs> | undefined)?.list
  const isBelowHeading = typedNumber(previous)?.kind === 'clause'
  if (kind === 'clause' || (!kind && isBelowHeading)) {
    const counted = countedLike(document, at, 'clause')
    const like = kind ? counted?.node : counted?.below
    if (like) return { node: like, old: '' }
  } else if (kind && list) return { node: countedLike(document, at, kind)?.node ?? node, old: '' }
  // Between a heading and its text nothing can be another heading.
  if (list && below && below.ilvl > list.ilvl && kind !== 'clause') return { node: next!, old: '' }
  if (node.attrs.list || kind === before || (!kind && before !== 'clause')) return { node, old: '' }
  let best: Place | undefined
  let previousNode: Node | undefined
  document.view.state.doc.descendants((other, place) => {
    if (!other.isTextblock) return true
    const isBody = kind !== undefined || (kindOf(previousNode) === 'clause' && liveWords(other).trim() !== '')
    const isLike = !other.attrs.list && kindOf(other) === kind && isBody
    if (isLike && (!best || Math.abs(place - at) < Math.abs(best.at - at))) best = { node: other, at: place }
    previousNode = other
    return false
  })
  return { node: best?.node ?? node, old: '' }
}

/** The nearest paragraph whose numbering gives it such a number, as "Cláusula 4.ª" or "a)", and what stands below it. */
function countedLike(document: ToldDocument, near: number, kind: NumberKind): { node: Node; below: Node | undefined } | undefined {
  const { doc } = document.view.state
  let found: { node: Node; at: number; below: Node | undefined } | undefined
  let isBelow = false
  doc.descendants((node, at) => {
    if (!node.isTextblock) return true
    if (isBelow) found!.below = node
    isBelow = !!node.attrs.list && isCounted(document, at, kind) && (!found || Math.abs(at - near) < Math.abs(found.at - near))
    if (isBelow) found = { node, at, below: undefined }
    return false
  })
  return found
}

function isCounted(document: ToldDocument, at: number, kind: NumberKind): boolean {
  const told = toldNumber(document, at + 1)
  const typed = typedNumber(told)
  if (kind === 'clause') return typed?.kind === kind && typed.label === told
  const own = document.clauses.ownAt(document.view.state.doc, at + 1)
  // It comes without its point.
  return typedNumber(/\d$/.test(own) ? `${own}. ` : `${own} `)?.kind === kind
}

/** "Cláusula 5.ª" and "(Foro)" are often two lines of one paragraph, which a model reads as two. */
function linesJoined(paragraphs: readonly Planned[]): Planned[] {
  const joined: Planned[] = []
  for (const one of paragraphs) {
    const last = joined.at(-1)
    if (last && last.model === one.model && last.line < one.line)
      joined.splice(-1, 1, { ...one, text: `${last.text}\n${one.text}`, line: last.line })
    else joined.push(one)
  }
  return joined
}

/** Models write the number that they expect. "4 weeks", "1.5 million" and the articles of a law are none. */
function withoutOwnNumber(text: string, document: ToldDocument, doc: Node, place: number): string {
  const number = toldNumber(document, place, doc)
  const typed = typedNumber(text)
  const rest = typed ? text.trimStart().slice(typed.label.length) : ''
  const isOwn = typed?.kind === 'clause' ? /^\p{L}{2}/u.test(number) : typed?.kind !== 'parts' || !/^\s*\p{Ll}/u.test(rest)
  if (typed && isOwn) return rest.replace(/^[\s.:–—-]+/, '')
  return typed || /^\d+\s+\p{Ll}/u.test(text) ? text : withoutNumber(text, [number, document.clauses.ownAt(doc, place)])
}
