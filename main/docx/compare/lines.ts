// Paragraphs of two versions made one, with what was changed in them recorded.

import { applySplices } from '../../office-graphics/xml'
import { element, findElements, firstTag, hasTag, joinXml, openTag, splitElement, type XmlChild } from '../../office-graphics/markup'
import type { RevisionInfo } from '../model'
import { withParagraphMarkRevision } from '../parts/paragraph-mark'
import { recordInline } from '../write'
import { counterparts, type Pair } from './counterparts'
import { piecesOf, runXml, textXml, withPlainFields, type Piece, type Stretch } from './pieces'
import { contentOf, withOldFormat } from './properties'
import type { Story } from './story'

type Status = 'same' | 'ins' | 'del'

/** The end of a paragraph, with its properties, is one more piece: paragraphs are split and joined as words are written. */
type Line = { kind: 'end'; key: string; properties: string }
type Part = Piece | Line

interface Written {
  status: Status
  xml: string
  /** Of a run. */
  format?: string
  oldFormat?: string
  text?: string
}

interface WrittenLine {
  status: Status
  content: string
  now?: string
  old?: string
  change: RevisionInfo
}

/** Usually one paragraph of each version; several where one was split or joined. The last ends are the same. */
export function mergedLines(olds: readonly string[], nows: readonly string[], story: Story): string {
  const old = olds.flatMap(xml => partsOf(xml, story, true))
  const now = nows.flatMap(xml => partsOf(xml, story, false))
  const propertiesAt = (part: Part | undefined): string => (part?.kind === 'end' ? part.properties : '')
  const writer = new LineWriter(story, { now: propertiesAt(now.at(-1)), old: propertiesAt(old.at(-1)) })
  writeMerged(old, now, writer, story)
  const { lines, isChanged } = writer.finish()
  return isChanged || nows.length !== 1 || olds.length !== 1 ? linesXml(lines, story) : nows[0]!
}

function partsOf(paragraph: string, story: Story, isOld: boolean): Part[] {
  const children = splitElement(paragraph, 'w:p')?.children ?? []
  const properties = children[0]?.name === 'w:pPr' ? children[0].xml : ''
  return [...piecesOf(children, xml => story.identity(xml, isOld)), { kind: 'end', key: '¶', properties }]
}

/** Joints, and the last end, are in both; between two of them lies what is compared. */
function writeMerged(old: readonly Part[], now: readonly Part[], writer: LineWriter, story: Story): void {
  const jointsIn = (parts: readonly Part[]): string => parts.flatMap(part => (part.kind === 'joint' ? part.key : [])).join()
  // Damaged fields may differ in theirs. Then they are pieces like others.
  const isAlike = jointsIn(old) === jointsIn(now)
  const [oldStretches, newStretches] = [cutAtJoints(old, isAlike), cutAtJoints(now, isAlike)]
  for (const [index, [newPieces, newJoint]] of newStretches.entries()) {
    const [oldPieces, oldJoint] = oldStretches[index] ?? [[], undefined]
    writeStretch(oldPieces, newPieces, writer, story)
    if (newJoint) writer.same(oldJoint ?? newJoint, newJoint)
  }
}

function cutAtJoints(parts: readonly Part[], isAlike: boolean): [Part[], Part | undefined][] {
  const stretches: [Part[], Part | undefined][] = [[[], undefined]]
  for (const [index, part] of parts.entries()) {
    if ((isAlike && part.kind === 'joint') || (part.kind === 'end' && index === parts.length - 1)) {
      stretches.at(-1)![1] = part
      stretches.push([[], undefined])
    } else stretches.at(-1)![0].push(part)
  }
  return stretches
}

function writeStretch(old: readonly Part[], now: readonly Part[], writer: LineWriter, story: Story): void {
  const compared = old.filter(part => part.kind !== 'tag')
  const places = now.flatMap((part, index) => (part.kind === 'tag' ? [] : [index]))
  const pairs = readable(
    compared,
    places.map(index => now[index]!),
    samePieces(
      compared,
      places.map(index => now[index]!),
    ),
  )
  let [oldAt, newAt] = [0, 0]
  for (const [oldIndex, place] of [...pairs, [compared.length, places.length] as const]) {
    const newIndex = places[place] ?? now.length
    while (oldAt < oldIndex) writer.one(compared[oldAt++]!, 'del')
    while (newAt < newIndex) writer.one(now[newAt++]!, 'ins')
    if (newAt >= now.length) break
    const [before, after] = [compared[oldAt++]!, now[newAt++]!]
    if (before.kind === 'holder' && after.kind === 'holder') {
      const inner = new LineWriter(story, writer.ends)
      const pieces = (children: readonly XmlChild[], isOld: boolean): Part[] => piecesOf(children, xml => story.identity(xml, isOld))
      writeMerged(pieces(before.content, true), pieces(after.content, false), inner, story)
      const content = inner.content()
      writer.element((inner.isChanged ? withoutBinding(after.open) : after.open) + content + after.close, inner.isChanged)
    } else writer.same(before, after)
  }
}

function samePieces(old: readonly Part[], now: readonly Part[]): Pair[] {
  const sides = { old, new: now }
  const isSame = (one: number, other: number): boolean => old[one]!.kind === now[other]!.kind && old[one]!.key === now[other]!.key
  return counterparts({
    oldCount: old.length,
    newCount: now.length,
    isSame,
    gain: (one, other) => (isSame(one, other) ? weightOf(old[one]!) : 0),
    nameOf: (side, index) => {
      const part = sides[side][index]!
      return weightOf(part) >= WORD_TO_HOLD ? `${part.kind} ${part.key}` : undefined
    },
  })
}

const WORD_TO_HOLD = 5

/** Blanks and commas are everywhere, so that they say next to nothing. */
function weightOf(part: Part): number {
  if (part.kind !== 'word') return part.kind === 'end' ? 1 : 6
  return /[\p{L}\p{N}]/u.test(part.key) ? 1 + part.key.length : part.key.trim() === '' ? 0.1 : 0.5
}

/**
 * Single words that happen to be the same between others that are not make a text that nobody can read. They become part of the change, as
 * somebody would have written it who changed the sentence.
 */
function readable(old: readonly Part[], now: readonly Part[], pairs: readonly Pair[]): Pair[] {
  const islands: Pair[][] = []
  for (const pair of pairs) {
    const last = islands.at(-1)?.at(-1)
    if (last && pair[0] === last[0] + 1 && pair[1] === last[1] + 1) islands.at(-1)!.push(pair)
    else islands.push([pair])
  }
  const changeBetween = (from: Pair | undefined, to: Pair | undefined): number => {
    const size = (parts: readonly Part[], start: number, end: number): number =>
      parts.slice(start, end).reduce((letters, part) => letters + lettersOf(part), 0)
    return Math.max(size(old, (from?.[0] ?? -1) + 1, to?.[0] ?? old.length), size(now, (from?.[1] ?? -1) + 1, to?.[1] ?? now.length))
  }
  const isDrowned = (island: readonly Pair[], index: number, all: readonly Pair[][]): boolean => {
    if (!island.every(([at]) => old[at]!.kind === 'word')) return false
    const letters = island.reduce((sum, [at]) => sum + lettersOf(old[at]!), 0)
    const before = changeBetween(all[index - 1]?.at(-1), island[0])
    const after = changeBetween(island.at(-1), all[index + 1]?.[0])
    return before > 0 && after > 0 && letters * 2 <= Math.min(before, after)
  }
  // With each that goes, the changes around others grow.
  for (let left = islands; ;) {
    const above = left.filter((island, index) => !isDrowned(island, index, left))
    if (above.length === left.length) return left.flat()
    left = above
  }
}

function lettersOf(part: Part): number {
  return part.kind === 'word' ? part.key.replace(/[^\p{L}\p{N}]+/gu, '').length : part.kind === 'end' ? 0 : 1
}

class LineWriter {
  readonly #story: Story
  readonly #lines: WrittenLine[] = []
  #written: Written[] = []
  isChanged = false

  /** `ends`: the properties of the paragraphs. */
  constructor(
    story: Story,
    readonly ends: { now: string; old: string },
  ) {
    this.#story = story
  }

  /** A piece that only one version has. */
  one(part: Part, status: 'ins' | 'del'): void {
    if (part.kind === 'tag') {
      if (status === 'ins') this.#written.push({ status: 'same', xml: part.xml })
      return
    }
    this.isChanged = true
    if (part.kind === 'end') this.#endLine(status, status === 'ins' ? { now: part.properties } : { old: part.properties })
    else if (part.kind === 'word') for (const { text, format } of part.stretches) this.#written.push({ status, xml: '', text, format })
    else if (part.kind === 'thing') this.#written.push({ status, xml: part.xml, format: part.format })
    else if (part.kind === 'holder') this.#written.push({ status, xml: part.open + joinXml(part.content) + part.close })
    else this.#written.push({ status, xml: withPlainFields(part.xml) })
  }

  same(old: Part, now: Part): void {
    if (now.kind === 'end') {
      this.#endLine('same', { now: now.properties, old: old.kind === 'end' ? old.properties : '' })
    } else if (old.kind === 'word' && now.kind === 'word') {
      for (const stretch of together(old.stretches, now.stretches)) this.#sameRun('', stretch.format, stretch.oldFormat, stretch.text)
    } else if (old.kind === 'thing' && now.kind === 'thing') {
      this.#story.met(old.xml, now.xml)
      this.#sameRun(now.xml, now.format, old.format)
    } else if ('xml' in now) {
      if ('xml' in old) this.#story.met(old.xml, now.xml)
      this.#written.push({ status: 'same', xml: now.xml })
    }
  }

  element(xml: string, isChanged: boolean): void {
    this.isChanged ||= isChanged
    this.#written.push({ status: 'same', xml })
  }

  finish(): { lines: readonly WrittenLine[]; isChanged: boolean } {
    return { lines: this.#lines, isChanged: this.isChanged }
  }

  /** What was written since the last end of a line. */
  content(): string {
    const written = this.#written
    this.#written = []
    let xml = ''
    for (let from = 0, to = 0; from < written.length; from = to) {
      const { status } = written[from]!
      while (written[to]?.status === status) to++
      const content = this.#runs(written.slice(from, to))
      if (status === 'same') xml += content
      else
        xml += withControlsIn(
          recordInline(status === 'del' ? this.#story.adopted(content) : content, { [status]: this.#story.change }),
          status,
        )
    }
    return xml
  }

  #sameRun(xml: string, format: string, oldFormat: string, text?: string): void {
    const isSame = this.#story.isSameText(format, oldFormat, this.ends)
    this.isChanged ||= !isSame
    this.#written.push({ status: 'same', xml, format, ...(!isSame && { oldFormat }), ...(text !== undefined && { text }) })
  }

  #endLine(status: Status, properties: Pick<WrittenLine, 'now' | 'old'>): void {
    const { change } = this.#story
    this.#lines.push({ status, content: this.content(), change, ...properties })
    if (status === 'same') this.#story.endLine()
    const { now, old } = properties
    if (now !== undefined && old !== undefined) this.isChanged ||= contentOf(paragraphProperties(now, old, this.#story)) !== contentOf(now)
  }

  /** Neighbours with one format are one run, but for pictures, notes and the like, behind which some programs read no text any more. */
  #runs(written: readonly Written[]): string {
    let xml = ''
    for (let from = 0, to = 0; from < written.length; from = to) {
      const { format, oldFormat } = written[from]!
      to = from + 1
      if (format === undefined) {
        xml += written[from]!.xml
        continue
      }
      const isText = ({ xml: content }: Written): boolean =>
        content === '' || /^<w:(?:tab|br|cr|noBreakHyphen|softHyphen)[ /]/.test(content)
      while (isText(written[from]!) && written[to]?.format === format && written[to]!.oldFormat === oldFormat && isText(written[to]!)) to++
      const properties = oldFormat === undefined ? format : withOldFormat('w:rPr', format, oldFormat, this.#story.change)
      xml += runXml(runContent(written.slice(from, to)), properties)
    }
    return xml
  }
}

function runContent(written: readonly Written[]): string {
  let xml = ''
  let text = ''
  for (const piece of written) {
    if (piece.text !== undefined) text += piece.text
    else {
      xml += (text && textXml(text)) + piece.xml
      text = ''
    }
  }
  return xml + (text && textXml(text))
}

/** The same text with the formats that it has in both versions. */
function together(old: readonly Stretch[], now: readonly Stretch[]): (Stretch & { oldFormat: string })[] {
  const found: (Stretch & { oldFormat: string })[] = []
  let [oldAt, from] = [0, 0]
  for (const { text, format } of now) {
    for (let at = 0; at < text.length;) {
      const before = old[oldAt]!
      const length = Math.min(text.length - at, before.text.length - from)
      found.push({ text: text.slice(at, at + length), format, oldFormat: before.format })
      at += length
      from += length
      if (from === before.text.length) [oldAt, from] = [oldAt + 1, 0]
    }
  }
  return found
}

/**
 * A paragraph whose end was inserted or deleted is one with the next where that is undone or done. Programs differ in which of the two then
 * gives the other its properties, so both have the same.
 */
function linesXml(lines: readonly WrittenLine[], story: Story): string {
  const { now, old } = lines.at(-1)!
  let [nextNow, nextOld] = [now ?? '', old ?? '']
  const written = lines.toReversed().map(line => {
    nextNow = line.now ?? withoutPlace(nextNow)
    nextOld = line.old ?? withoutPlace(nextOld)
    const properties = paragraphProperties(nextNow, nextOld, story)
    const marked = line.status === 'same' ? properties : withParagraphMarkRevision(properties, { kind: line.status, ...line.change })
    return `<w:p>${marked}${line.content}</w:p>`
  })
  return written.toReversed().join('')
}

/** A section ends with one paragraph only. */
function withoutPlace(pPr: string): string {
  return pPr && joinedProperties(childrenOf(pPr).filter(({ name }) => name !== 'w:sectPr'))
}

function paragraphProperties(now: string, old: string, story: Story): string {
  const [nowParts, oldParts] = [childrenOf(now), childrenOf(old)]
  const partOf = (parts: readonly XmlChild[], name: string): string => parts.find(part => part.name === name)?.xml ?? ''
  const [markNow, markOld] = [partOf(nowParts, 'w:rPr'), partOf(oldParts, 'w:rPr')]
  const mark = withOldFormat('w:rPr', markNow, markOld, story.change, story.isSameText(markNow, markOld, { now, old }))
  const [sectionNow, sectionOld] = [partOf(nowParts, 'w:sectPr'), partOf(oldParts, 'w:sectPr')]
  const section = sectionNow && sectionOld ? story.section(sectionNow, sectionOld) : sectionNow
  const [own, before] = [paragraphLook(now), paragraphLook(old)]
  const changed = withOldFormat('w:pPr', own, before, story.change, story.isSameLine(own, before))
  const record = changed === own ? '' : contentOf(changed).slice(contentOf(own).length)
  return joinedProperties([{ name: '', xml: contentOf(own) + mark + section + record }])
}

/**
 * A control that goes with its text stands inside of the change: otherwise it would be left over, and some programs fill an empty one with
 * words of their own.
 */
export function withControlsIn(xml: string, kind: 'ins' | 'del'): string {
  if (!xml.includes('<w:sdt>')) return xml
  const record = new RegExp(`</?w:${kind}(?:\\s[^<>]*)?>`, 'g')
  const splices = findElements(xml, 'w:sdt').flatMap(({ from, to }) => {
    const control = xml.slice(from, to)
    const start = hasTag(control, 'w:p') ? undefined : firstTag(control, `w:${kind}`)
    return start === undefined ? [] : [{ from, to, insert: `${start}${control.replace(record, '')}</w:${kind}>` }]
  })
  return applySplices(xml, splices)
}

/** Other programs would show the data that a control is bound to instead of its changes. */
export function withoutBinding(control: string): string {
  return control.replace(/<w:dataBinding\s[^<>]*\/>/, '')
}

/** Of a `w:pPr`, what is about the paragraph and neither its end nor its section. */
export function paragraphLook(pPr: string): string {
  return joinedProperties(childrenOf(pPr).filter(({ name }) => name !== 'w:rPr' && name !== 'w:sectPr'))
}

function childrenOf(pPr: string): XmlChild[] {
  return splitElement(pPr, 'w:pPr')?.children ?? []
}

function joinedProperties(parts: readonly XmlChild[]): string {
  const content = joinXml(parts)
  return content && `${openTag(element('w:pPr'))}${content}</w:pPr>`
}
