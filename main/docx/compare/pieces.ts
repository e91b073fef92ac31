// What stands in a line, cut into the pieces that are compared: words, and whatever else has its place among them.

import { decodeXmlEntities, escapeXmlText } from '../../office-graphics/xml'
import { rawAttr, readAttr, splitElement, splitXmlChildren, startTagOf, type XmlChild } from '../../office-graphics/markup'
import { contentOf, meaningOf } from './properties'

/** A text with one format: its `w:rPr`, or nothing. */
export interface Stretch {
  text: string
  format: string
}

/** Pieces with the same key are the same. */
export type Piece = { key: string } & (
  | { kind: 'word'; stretches: Stretch[] }
  /** A tab, a picture, the number of a note: one thing in a run. */
  | { kind: 'thing'; xml: string; format: string }
  /** A formula, or a whole field with its runs. */
  | { kind: 'whole'; xml: string }
  /** A link or a control. What is in it is compared by itself. */
  | { kind: 'holder'; open: string; close: string; content: XmlChild[] }
  /** The beginning or the end of a field that reaches over several paragraphs: both versions have it, or the paragraphs are no pair. */
  | { kind: 'joint'; xml: string }
  /** A bookmark or a comment begins or ends here. No change of that is ever tracked. */
  | { kind: 'tag'; xml: string }
)

/** What an element is, whatever the ids are that one version has for it. */
export type Identity = (xml: string) => string

/** Words of scripts without blanks are not known, so each of their letters stands for itself. */
const WORD =
  /[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}\p{sc=Thai}\p{sc=Lao}\p{sc=Khmer}\p{sc=Myanmar}]|(?:(?![\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}\p{sc=Thai}\p{sc=Lao}\p{sc=Khmer}\p{sc=Myanmar}])[\p{L}\p{M}\p{N}])+(?:[.,'’/-][\p{L}\p{M}\p{N}]+)*|\s+|[^]/gu
const TAGS = /^w:(?:bookmark|comment|perm|customXml\w+|move\w+)(?:Range)?(?:Start|End)$/
/** Elements that hold runs and say nothing of them. */
const THIN = ['w:smartTag', 'w:customXml']
const EMU_PER_POINT = 12_700
const CROPPED = ['l', 't', 'r', 'b']
const TURNED = ['rot', 'flipH', 'flipV']
/** Every program finds their results anew, page by page. */
const FOUND_ANEW = /^\s*(?:PAGE|NUMPAGES|SECTIONPAGES|SECTION|DATE|TIME)\b/i

/** One child of a run in a run of its own, or an element beside runs. */
interface Unit {
  name: string
  /** The format of a child of a run. */
  format?: string
  xml: string
}

export function piecesOf(content: readonly XmlChild[], identity: Identity): Piece[] {
  const units = unitsOf(content)
  const pieces: Piece[] = []
  let text: Stretch[] = []
  let tags: Tag[] = []
  let length = 0
  const endText = (): void => {
    // There may be more than a call takes at once.
    for (const piece of withTags(wordsOf(text), tags)) pieces.push(piece)
    ;[text, tags, length] = [[], [], 0]
  }
  for (let index = 0; index < units.length; index++) {
    const unit = units[index]!
    if (unit.name === 'w:t') {
      text.push({ text: shownText(unit.xml), format: unit.format ?? '' })
      length += text.at(-1)!.text.length
      continue
    }
    const tag = tagPiece(unit)
    if (tag) {
      tags.push({ at: length, piece: tag })
      continue
    }
    endText()
    if (unit.name === 'w:fldChar') {
      const end = endOfField(units, index)
      const field = units.slice(index, end + 1)
      pieces.push(fieldPiece(field, isWholeField(field), identity))
      index = end
    } else pieces.push(pieceOf(unit, identity))
  }
  endText()
  return pieces
}

interface Tag {
  /** After so many letters. */
  at: number
  piece: Piece
}

/** Programs leave a bookmark wherever somebody has written last, which parts no word. */
function* withTags(words: readonly Piece[], tags: readonly Tag[]): Generator<Piece> {
  let [at, next] = [0, 0]
  for (const word of words) {
    for (; next < tags.length && tags[next]!.at <= at; next++) yield tags[next]!.piece
    yield word
    at += word.key.length
  }
  for (; next < tags.length; next++) yield tags[next]!.piece
}

export function runXml(content: string, format = ''): string {
  return `<w:r>${format}${content}</w:r>`
}

export function textXml(text: string): string {
  return `<w:t xml:space="preserve">${escapeXmlText(text)}</w:t>`
}

/** Blanks around a text count only where it says so. */
function shownText(xml: string): string {
  const text = decodeXmlEntities(contentOf(xml))
  return rawAttr(startTagOf(xml), 'xml:space') === 'preserve' ? text : text.replace(/^[ \t\r\n]+|[ \t\r\n]+$/g, '')
}

/** Simple fields have no place in a tracked change; those with a beginning and an end do. */
export function withPlainFields(xml: string): string {
  return xml.includes('<w:fldSimple') ? xml.replace(/<w:fldSimple(\s[^<>]*?)?(\/?)>|<\/w:fldSimple>/g, fieldTag) : xml
}

function fieldTag(tag: string, _attributes: string | undefined, isEmpty: string | undefined): string {
  const mark = (type: string): string => runXml(`<w:fldChar w:fldCharType="${type}"/>`)
  if (tag.startsWith('</')) return mark('end')
  const instruction = runXml(`<w:instrText xml:space="preserve">${rawAttr(tag, 'w:instr') ?? ''}</w:instrText>`)
  return mark('begin') + instruction + mark('separate') + (isEmpty ? mark('end') : '')
}

function unitsOf(content: readonly XmlChild[]): Unit[] {
  return content.flatMap(({ name, xml }): Unit[] => {
    if (THIN.includes(name)) return unitsOf(splitXmlChildren(contentOf(xml)).filter(child => !child.name.endsWith('Pr')))
    if (name === 'w:fldSimple') return [{ name, xml }]
    if (name !== 'w:r') return name === 'w:pPr' ? [] : [{ name, xml }]
    const children = splitElement(xml, 'w:r')?.children ?? []
    const format = children[0]?.name === 'w:rPr' ? children.shift()!.xml : ''
    return children.map(child => ({ ...child, format }))
  })
}

function wordsOf(stretches: readonly Stretch[]): Piece[] {
  const words =
    stretches
      .map(({ text }) => text)
      .join('')
      .match(WORD) ?? []
  let at = 0
  let from = 0
  return words.map(word => {
    const parts: Stretch[] = []
    for (let left = word.length; left > 0;) {
      const { text, format } = stretches[at]!
      const part = text.slice(from, from + left)
      if (part) parts.push({ text: part, format })
      left -= part.length
      from += part.length
      if (from === text.length) [at, from] = [at + 1, 0]
    }
    return { kind: 'word', key: word, stretches: parts }
  })
}

function tagPiece({ name, format, xml }: Unit): Piece | undefined {
  if (name === 'w:commentReference') return { kind: 'tag', key: name, xml: runXml(xml, format) }
  return TAGS.test(name) ? { kind: 'tag', key: name, xml } : undefined
}

function pieceOf({ name, format, xml }: Unit, identity: Identity): Piece {
  if (format !== undefined) return { kind: 'thing', key: name === 'w:drawing' ? drawingKey(identity(xml)) : identity(xml), xml, format }
  const holder = holderOf(name, xml, identity)
  return holder ?? { kind: 'whole', key: name === 'w:fldSimple' ? fieldKey(withPlainFields(xml), identity) : identity(xml), xml }
}

function holderOf(name: string, xml: string, identity: Identity): Piece | undefined {
  if (name === 'w:hyperlink') {
    const open = startTagOf(xml)
    const place = ['r:id', 'w:anchor', 'w:docLocation'].map(attribute => identity(` ${attribute}="${rawAttr(open, attribute) ?? ''}"`))
    return open.endsWith('/>')
      ? undefined
      : { kind: 'holder', key: `link ${place.join(' ')}`, open, close: '</w:hyperlink>', content: splitXmlChildren(contentOf(xml)) }
  }
  const content = name === 'w:sdt' ? splitElement(xml, name)?.children.find(child => child.name === 'w:sdtContent')?.xml : undefined
  if (!content || contentOf(content) === '') return undefined
  const at = xml.indexOf(content)
  const open = xml.slice(0, at) + startTagOf(content)
  return {
    kind: 'holder',
    key: `control ${controlName(xml)}`,
    open,
    close: '</w:sdtContent></w:sdt>',
    content: splitXmlChildren(contentOf(content)),
  }
}

/** Some programs keep only the first of its two names. */
export function controlName(sdt: string): string {
  const nameIn = (name: string): string | undefined => readAttr(new RegExp(`<${name}\\s[^<>]*>`).exec(sdt)?.[0], 'w:val')
  return nameIn('w:alias') ?? nameIn('w:tag') ?? ''
}

/** A picture in the line is what it shows: each program that saves it describes it in other words. */
function drawingKey(xml: string): string {
  if (!xml.includes('<wp:inline') || xml.split('<pic:pic').length !== 2) return xml
  const said = (name: string, attributes: readonly string[]): string[] => {
    const tag = new RegExp(`<${name}(?:\\s[^<>]*)?>`).exec(xml)?.[0]
    return attributes.map(attribute => (tag && rawAttr(tag, attribute)) ?? '0')
  }
  const size = said('wp:extent', ['cx', 'cy']).map(length => Math.round(Number(length) / EMU_PER_POINT))
  return ['picture', ...said('a:blip', ['r:embed', 'r:link']), ...size, ...said('a:srcRect', CROPPED), ...said('a:xfrm', TURNED)].join(' ')
}

function fieldType({ name, xml }: Unit): string | undefined {
  return name === 'w:fldChar' ? rawAttr(xml, 'w:fldCharType') : undefined
}

/** The beginning of a field that goes on in the next paragraph: all before its result. */
function endOfField(units: readonly Unit[], from: number): number {
  if (fieldType(units[from]!) !== 'begin') return from
  let depth = 0
  let resultAt: number | undefined
  for (let index = from; index < units.length; index++) {
    const type = fieldType(units[index]!)
    if (type === 'begin') depth++
    else if (type === 'separate' && depth === 1) resultAt ??= index
    else if (type === 'end' && --depth === 0) return index
  }
  return resultAt ?? units.length - 1
}

function isWholeField(units: readonly Unit[]): boolean {
  return fieldType(units[0]!) === 'begin' && fieldType(units.at(-1)!) === 'end'
}

function fieldPiece(units: readonly Unit[], isWhole: boolean, identity: Identity): Piece {
  const xml = units.map(unit => (unit.format === undefined ? unit.xml : runXml(unit.xml, unit.format))).join('')
  return isWhole ? { kind: 'whole', key: fieldKey(xml, identity), xml } : { kind: 'joint', key: jointKey(xml), xml }
}

/** What it asks for and what it shows. Programs write the runs around its marks, and blanks in its instruction, as they like. */
function fieldKey(xml: string, identity: Identity): string {
  const instruction = instructionOf(xml).trim().replace(/\s+/g, ' ')
  if (FOUND_ANEW.test(instruction)) return `field ${instruction}`
  let shown = ''
  let last = ''
  for (const unit of unitsOf(splitXmlChildren(xml))) {
    if (unit.name === 'w:instrText' || TAGS.test(unit.name)) continue
    const format = unit.format && unit.name !== 'w:fldChar' ? meaningOf(unit.format) : ''
    if (format !== last) shown += `{${format}}`
    last = format
    shown += unit.name === 'w:t' ? shownText(unit.xml) : `<${fieldType(unit) ?? identity(unit.xml)}>`
  }
  return `field ${instruction} ${shown}`
}

/** The beginnings and ends of fields in a text that go on beyond it. */
export function jointKey(xml: string): string {
  const types = Array.from(xml.matchAll(/<w:fldChar\s[^<>]*>/g), ([tag]) => rawAttr(tag, 'w:fldCharType'))
  return `${types.join(' ')} ${instructionOf(xml).trim()}`
}

export function instructionOf(xml: string): string {
  return Array.from(xml.matchAll(/<w:instrText(?:\s[^<>]*)?>([^<]*)</g), ([, text]) => decodeXmlEntities(text!)).join('')
}
