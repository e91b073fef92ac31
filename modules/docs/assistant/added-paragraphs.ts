// Paragraphs that a model adds: each looks like another one and is numbered as that is.

import { Fragment, Mark, type Node } from 'prosemirror-model'
import type { Transaction } from 'prosemirror-state'
import { Transform } from 'prosemirror-transform'
import { writtenText } from '../editing/words-in-place'
import type { ParagraphAttrs } from '../look/paragraph-look'
import { isDeleted, liveWords } from '../model/live-text'
import { placesOf } from '../proofread/corrections'
import { typedNumber, type NumberKind, type TypedNumber } from './clause-paths'
import { findModel, NotFound } from './find-words'
import { expectedNumber, toldDepth, withoutNumber } from './given-numbers'
import { lookOf } from './told-rows'
import { toldNumber, type ToldDocument } from './told-text'

export interface NewParagraph {
  text: string
  /** Words of a paragraph that it shall look like. */
  like?: string
  /** The paragraph itself, whose place it takes with a number of its own or none. */
  model?: Place
  /** The empty lines around it are given as well. */
  hasOwnGaps?: boolean
}

interface Place {
  node: Node
  at: number
}

interface Planned {
  text: string
  model: Node
  /** Of the model. */
  at: number
  /** The line of the model's paragraph that holds the words by which it was named. */
  line: number
  isInPlace: boolean
}

/** Without a model of their own they look like the one before, so that a clause after a clause has the next number. `end` is where they begin. Answers how many they are. */
export function addAfter(tr: Transaction, document: ToldDocument, before: Place & { end: number }, added: readonly NewParagraph[]): number {
  const { schema } = before.node.type
  let place = before.end
  const plans = linesJoined(planned(document, before, added))
  const isReplaced = added.some(({ model, hasOwnGaps }) => model || hasOwnGaps) || tr.mapping.mapResult(before.at + 1).deleted
  const paragraphs = isReplaced ? plans : withGaps(document, before, plans)
  /** The only text of a new clause needs no number. */
  let isAlone = false
  for (const { text: given, model, line, isInPlace } of paragraphs) {
    const { styleId, format, ...attrs } = model.attrs as ParagraphAttrs
    // An empty line is no point of a list.
    const list = given.trim() === '' ? null : attrs.list
    const typed = list || line > 0 ? undefined : typedNumber(liveWords(model))
    const kind = typedNumber(given)?.kind
    isAlone = kind === 'clause' || (isAlone && !kind)
    // The day and the names below a contract have none.
    if (typed && !isInPlace && !isAlone && SENTENCE.test(given) && !kind) {
      throw new NotFound(
        `the numbers of this document are typed, as "${typed.label}": begin "${given.slice(0, 40)}" with its own, and change those that follow`,
      )
    }
    const text = typed ? spacedLike(given, liveWords(model), typed) : given
    const paragraph = (words: string): Node =>
      schema.node('paragraph', { styleId, list, format: { ...format, pageBreakBefore: undefined } }, writtenLike(model, words, line))
    // What it is counted as there. Whoever decides on the suggestion gets it in one piece: one that is inserted and replaced takes others with it.
    const { doc } = new Transform(tr.doc).insert(place, paragraph(text))
    let added = paragraph(text)
    if (list && isPointWithin(text, document.clauses.ownAt(doc, place + 1))) {
      const indentLeft = format.indentLeft ?? document.shown.numbering.get(list.numId)?.levels.get(list.ilvl)?.indentLeft
      const unlisted = { styleId, list: null, format: { ...format, pageBreakBefore: undefined, indentLeft, indentFirstLine: 0 } }
      added = schema.node('paragraph', unlisted, writtenLike(model, text, line))
    } else if (list) added = paragraph(withoutOwnNumber(text.replace(/^\s*[-–•*]\s+/, ''), document, doc, place + 1, isInPlace))
    tr.insert(place, added)
    place += added.nodeSize
  }
  return paragraphs.length
}

export function isEmptyLine(node: Node | null | undefined): boolean {
  return node?.type.name === 'paragraph' && node.content.size === 0 && !node.attrs.list
}

/** Many contracts have empty lines between their clauses, which models leave out. */
function withGaps(document: ToldDocument, before: Place, paragraphs: readonly Planned[]): Planned[] {
  const { doc } = document.view.state
  const below = doc.nodeAt(before.at + before.node.nodeSize)
  const isApart = !below || isEmptyLine(below)
  if (isEmptyLine(before.node) || paragraphs.some(({ text }) => text.trim() === '')) return [...paragraphs]
  return paragraphs.flatMap((one, index) => {
    const above = doc.resolve(one.at).nodeBefore
    const isNext = isApart || (index > 0 && (one.at !== before.at || typedNumber(one.text)?.kind === 'clause'))
    return isNext && isEmptyLine(above) ? [{ text: '', model: above!, at: one.at, line: 0, isInPlace: false }, one] : [one]
  })
}

/** A tab often stands behind a typed number, or behind the dash that follows it, where models give a blank. */
function spacedLike(text: string, model: string, { kind, label }: TypedNumber): string {
  const own = typedNumber(text)
  const gap = GAP.exec(model.trimStart().slice(label.length))?.[0]
  const rest = own?.kind === kind ? text.trimStart().slice(own.label.length) : ''
  const given = GAP.exec(rest)?.[0]
  const isAlike = gap && given && (gap.trim() !== '') === (given.trim() !== '')
  return own && isAlike ? own.label + gap + rest.slice(given.length) : text
}

const GAP = /^[^\S\n]+(?:[-–—][^\S\n]+)?(?=\S)/

/** Words with one look. */
interface Piece {
  text: string
  look: readonly Mark[]
}

/** Each line as that of the model: a heading is often bold, and what stands below it in brackets is not. */
function writtenLike(model: Node, words: string, firstLine: number): Fragment {
  const lines: Piece[][] = [[]]
  model.forEach(node => {
    const pieces = lines.at(-1)!
    const look = lookOf(node)
    const text = node.isText ? node.text! : ' '
    if (node.type.name === 'break') lines.push([])
    else if (isDeleted(node)) return
    else if (pieces.length > 0 && Mark.sameSet(pieces.at(-1)!.look, look)) pieces.at(-1)!.text += text
    else pieces.push({ text, look })
  })
  return words
    .split('\n')
    .flatMap((line, index) => lookLike(lines[Math.min(firstLine + index, lines.length - 1)]!, line, index > 0 ? '\n' : ''))
    .reduce((all, { text, look }) => all.append(writtenText(model.type.schema, text, look)), Fragment.empty)
}

/** "Notices. They are written." begins with a bold title where others do. A single word that stands out in them says nothing. */
function lookLike(model: readonly Piece[], line: string, before: string): Piece[] {
  const lengthOf = (look: readonly Mark[], pieces: readonly Piece[]): number =>
    pieces.reduce((sum, piece) => sum + (Mark.sameSet(piece.look, look) ? piece.text.length : 0), 0)
  const first = model[0]?.text.trim()
  const at = first && typedNumber(`${first} `)?.label === first ? 1 : 0
  const [title, ...rest] = model.slice(at)
  const isTitled = rest.length > 0 && TITLE.test(title!.text.trim())
  const shown = isTitled ? rest : model
  const look = shown.toSorted((one, other) => lengthOf(other.look, shown) - lengthOf(one.look, shown))[0]?.look ?? []
  const term = definedTerm(model, line)
  if (term) return [{ ...term[0]!, text: before + term[0]!.text }, ...term.slice(1), { text: line.slice(lengthOfAll(term)), look }]
  const number = typedNumber(line)?.label ?? ''
  const own = isTitled ? OWN_TITLE.exec(line.slice(number.length))?.[0] : undefined
  if (own === undefined) return [{ text: before + line, look }]
  const end = number.length + own.length
  return [
    { text: before + line.slice(0, number.length), look: at > 0 ? model[0]!.look : title!.look },
    { text: own, look: title!.look },
    { text: line.slice(end), look },
  ].filter(({ text }) => text !== '')
}

/** In “**Rent**” means 900 euros the term stands out, with or without its quotation marks. */
function definedTerm(model: readonly Piece[], line: string): Piece[] | undefined {
  const words = model.map(({ text }) => text).join('')
  const own = TERM.exec(line)
  const like = TERM.exec(words)
  if (!own || !like) return undefined
  const lookAt = (place: number): readonly Mark[] => {
    let end = 0
    return model.find(({ text }) => (end += text.length) > place)!.look
  }
  const [mark, term] = [lookAt(0), lookAt(1)]
  return [
    { text: own[1]!, look: mark },
    { text: own[2]!, look: term },
    { text: own[3]!, look: mark },
  ]
}

const lengthOfAll = (pieces: readonly Piece[]): number => pieces.reduce((sum, { text }) => sum + text.length, 0)

const TERM = /^(["“«„])([^"“”«»„\n]+)(["“”»])(?=\s)/

const TITLE = /^(?:\S+\s+){0,5}\S+[.:–—]$/
/** As above, with something behind it. */
const OWN_TITLE = /^\s*(?:[^\s.:]+\s+){0,3}[^\s.:]+[.:–—](?=\s+\S)/

/** An empty line in a text begins another paragraph. */
function planned(document: ToldDocument, before: Place, added: readonly NewParagraph[]): Planned[] {
  const plans: Planned[] = []
  /** The last one of a clause that is added: what follows looks like what follows its model. */
  let last: { text: string; model: Place } | undefined
  let number = toldNumber(document, before.at + 1)
  const plan = (part: string, like: string | undefined, own?: Place): void => {
    const next = like === undefined ? nextNumber(part, number, own !== undefined) : undefined
    const counted = next && numberedAs(document, before.at, next.number)
    if (next && counted) {
      number = next.number
      plans.push({ text: next.words, model: counted.node, at: counted.at, line: 0, isInPlace: true })
      last = { text: next.words, model: counted }
      return
    }
    const below = last && like === undefined && !typedNumber(part) ? belowModel(document, last) : undefined
    const found =
      own && isOfKind(own.node, part)
        ? { old: '', ...own }
        : like === undefined
          ? { old: '', ...(below ?? modelOf(document, before, part, last?.text ?? '')) }
          : findModel(document, like, before.at)
    const words = liveWords(found.node)
    const isHeading = typedNumber(part)?.kind === 'clause'
    // "Artigo 5.º" and "Foro" are two paragraphs in most documents, and two lines of one in others.
    const lines = part.split('\n')
    const count = isHeading ? words.trim().split('\n').length : lines.length
    const heading = lines.slice(0, count).join('\n')
    plans.push({
      text: heading,
      model: found.node,
      at: found.at,
      line: words.slice(0, placesOf(words, found.old)[0] ?? 0).split('\n').length - 1,
      isInPlace: !!own,
    })
    last = { text: heading, model: found }
    for (const line of lines.slice(count)) plan(line, undefined)
  }
  for (const { text, like, model } of added) for (const part of text.split(/\n{2,}/)) plan(part, like, model)
  return plans
}

/** A heading that takes the place of the text above it looks like a heading. */
function isOfKind(node: Node, text: string): boolean {
  return !!node.attrs.list || text.trim() === '' || typedNumber(text)?.kind === typedNumber(liveWords(node))?.kind
}

/**
 * "2 Deposit" behind clause 1.4, and then "2.1 It is due": a model copies how clauses were told, and goes on counting. "30 Days" counts
 * nothing there.
 */
function nextNumber(text: string, before: string, isInPlace: boolean): { number: string; words: string } | undefined {
  // What stood before may go with those whose places these take.
  const expected = isInPlace ? expectedNumber(text, (toldDepth(text) ?? 1) > 1 ? '1.1' : (/^\d+/.exec(before)?.[0] ?? '')) : undefined
  if (expected) return { number: expected.replace(/\.$/, ''), words: text.trimStart().slice(expected.length).trimStart() }
  const [, number, words] = /^\s*(\d+(?:\.\d+)*)\.?\s+(?=["“«(]?\p{Lu})(.+)$/su.exec(text) ?? []
  if (!number || !words || !/^\d+(?:\.\d+)*/.test(before)) return undefined
  const counts = /^\d+(?:\.\d+)*/.exec(before)![0].split('.').map(Number)
  const following = [[...counts, 1], ...counts.map((count, level) => [...counts.slice(0, level), count + 1])]
  return following.some(one => one.join('.') === number) ? { number, words } : undefined
}

/** The nearest paragraph that gets a number of as many parts by itself. */
function numberedAs(document: ToldDocument, near: number, number: string): Place | undefined {
  const shapeOf = (one: string): string => one.replaceAll(/\d+/g, '0').replaceAll(/\(\p{L}+\)/gu, '(a)')
  const shape = shapeOf(number)
  let best: Place | undefined
  document.view.state.doc.descendants((node, at) => {
    if (!node.isTextblock) return true
    const isCloser = !best || Math.abs(at - near) < Math.abs(best.at - near)
    if (isCloser && node.attrs.list && shapeOf(toldNumber(document, at + 1)) === shape) best = { node, at }
    return false
  })
  return best
}

/** The paragraph below that which the one before looks like, or another one like that. */
function belowModel(document: ToldDocument, { text, model }: { text: string; model: Place }): Place | undefined {
  // Numbers that come by themselves say more.
  if (model.node.attrs.list) return undefined
  const at = model.at + model.node.nodeSize
  const node = document.view.state.doc.nodeAt(at)
  const isBelow =
    node?.isTextblock && (node.attrs.list ? !isCounted(document, at, 'clause') : liveWords(node).trim() && !typedNumber(liveWords(node)))
  if (isBelow) return { node, at }
  return typedNumber(text) ? undefined : model
}

/**
 * A heading "Cláusula 5.ª" looks like the other headings, also after a paragraph "2.", and what follows it like the text below another.
 * `previous` is the text that is added before it.
 */
function modelOf(document: ToldDocument, { node, at }: Place, text: string, previous: string): Place {
  const kindOf = (one: Node | undefined): NumberKind | undefined => (one && !one.attrs.list ? typedNumber(liveWords(one))?.kind : undefined)
  const [kind, before] = [typedNumber(text)?.kind, kindOf(node)]
  const { list } = node.attrs as ParagraphAttrs
  const next = document.view.state.doc.nodeAt(at + node.nodeSize)
  const below = (next?.attrs as Partial<ParagraphAttrs> | undefined)?.list
  const isBelowHeading = typedNumber(previous)?.kind === 'clause'
  if (kind === 'clause' || (!kind && isBelowHeading)) {
    const counted = countedLike(document, at, 'clause')
    const like = kind ? counted : counted?.below
    if (like) return like
  } else if (kind && list) return countedLike(document, at, kind) ?? { node, at }
  // Between a heading and its text nothing can be another heading.
  if (list && below && below.ilvl > list.ilvl && kind !== 'clause') return { node: next!, at: at + node.nodeSize }
  const point = list && /^\s*[-–•*]\s/.test(text) ? pointBelow(document, { node, at }) : undefined
  if (point) return point
  const begun = kind ? undefined : begunBy(document.view.state.doc, { node, at }, text)
  if (begun) return begun
  if (node.attrs.list || kind === before || (!kind && before !== 'clause')) return { node, at }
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
  return best ?? { node, at }
}

/**
 * Text without numbers below a heading, or below "1.1 In this Agreement:": a sentence or a definition that is added there is one of these, and
 * no heading or clause.
 */
function begunBy(doc: Node, { node, at }: Place, text: string): Place | undefined {
  let place = at + node.nodeSize
  while (isEmptyLine(doc.nodeAt(place))) place += doc.nodeAt(place)!.nodeSize
  const next = doc.nodeAt(place)
  if (!next?.isTextblock || next.attrs.change?.kind === 'del') return undefined
  const [above, below] = [liveWords(node).trim(), liveWords(next).trim()]
  if (below === '' || typedNumber(below)) return undefined
  const { list } = node.attrs as ParagraphAttrs
  // "Schedule 1" and its clauses are often numbered apart.
  if (next.attrs.list && list?.numId === next.attrs.list.numId) return undefined
  const before = doc.resolve(at).nodeBefore
  const other = before?.attrs.list as ParagraphAttrs['list'] | undefined
  // The last point of a list has others above it.
  const isPoint = list && other?.numId === list.numId && other.ilvl === list.ilvl && !SENTENCE.test(liveWords(before!))
  const isHeading = !/[.,;!?]$/.test(above) && !isPoint
  const isBegun = above.endsWith(':') || (TERM.test(text) && TERM.test(below)) || (isHeading && SENTENCE.test(below) && SENTENCE.test(text))
  return isBegun ? { node: next, at: place } : undefined
}

const SENTENCE = /\s.*[.!?]["”»)]?\s*$/s

/** "- by post" below clause 6.1 is a point of it, and no clause 6.2: one with a bullet or, where there are none, "(a)". */
function pointBelow(document: ToldDocument, { node, at }: Place): Place | undefined {
  const { list } = node.attrs as ParagraphAttrs
  if (!toldNumber(document, at + 1)) return undefined
  const nearest: (Place | undefined)[] = [undefined, undefined]
  document.view.state.doc.descendants((other, place) => {
    if (!other.isTextblock) return true
    const own = (other.attrs as ParagraphAttrs).list
    const kind = !own ? -1 : !toldNumber(document, place + 1) ? 0 : own.numId === list!.numId && own.ilvl === list!.ilvl + 1 ? 1 : -1
    const last = nearest[kind]
    if (kind >= 0 && (!last || Math.abs(place - at) < Math.abs(last.at - at))) nearest[kind] = { node: other, at: place }
    return false
  })
  return nearest.find(Boolean)
}

/** The nearest paragraph whose numbering gives it such a number, as "Cláusula 4.ª" or "a)", and what stands below it. */
function countedLike(document: ToldDocument, near: number, kind: NumberKind): (Place & { below: Place | undefined }) | undefined {
  const { doc } = document.view.state
  let found: (Place & { below: Place | undefined }) | undefined
  let isBelow = false
  doc.descendants((node, at) => {
    if (!node.isTextblock) return true
    if (isBelow) found!.below = { node, at }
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

/** "a) the rent" where only "7.º" counts by itself: it is a point of that clause, and not the next one. */
function isPointWithin(text: string, number: string): boolean {
  const letters = /^\s*\(?(\p{L}{1,4})\)\s/u.exec(text)?.[1]
  const own = /(?:^|[\d.(])([a-z]{1,5})\)?$/i.exec(number)?.[1]
  const isLower = (word: string): boolean => word === word.toLowerCase()
  return number !== '' && letters !== undefined && (own === undefined || isLower(own) !== isLower(letters))
}

/** Models write the number that they expect. "4 weeks", "1.5 million" and the articles of a law are none. */
function withoutOwnNumber(text: string, document: ToldDocument, doc: Node, place: number, isInPlace: boolean): string {
  const number = toldNumber(document, place, doc)
  // "Schedule 3 Fees", which becomes Schedule 2.
  const [word] = /^\p{L}{3,}\s+(?=(?:\d+|[IVXLC]+)$)/u.exec(number) ?? []
  const label =
    word && text.toLowerCase().startsWith(word.toLowerCase())
      ? /^(?:\d+|[IVXLC]+)(?![\p{L}\p{N}])[\s.:–—-]*/u.exec(text.slice(word.length))
      : null
  if (word && label) return text.slice(word.length + label[0].length)
  const typed = typedNumber(text)
  const rest = typed ? text.trimStart().slice(typed.label.length) : ''
  const isOwn = typed?.kind === 'clause' ? /^\p{L}{2}/u.test(number) : typed?.kind !== 'parts' || !/^\s*\p{Ll}/u.test(rest)
  if (typed && isOwn) return rest.replace(/^[\s.:–—-]+/, '')
  if (typed || /^\d+\s+\p{Ll}/u.test(text)) return text
  const expected = expectedNumber(text, number) ?? ''
  // "3 Deposit" may be a title, where no other clause makes way for it.
  const others = isInPlace || /\d[.(][\d\p{L}]/u.test(expected) ? [expected] : []
  return withoutNumber(text, [number, document.clauses.ownAt(doc, place), ...others])
}
