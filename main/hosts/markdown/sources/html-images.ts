// Pictures written as HTML. Where a tag cannot be read with certainty, the answer says so.

import { positionInRanges, type TextRange } from './ranges'

export interface HtmlImageSource extends TextRange {
  source: string
  /** Null for a value without quotes. */
  htmlQuote: '"' | "'" | null
}

export interface HtmlImages {
  ranges: HtmlImageSource[]
  isAmbiguous: boolean
}

const COMMENT = '<!--'
const IMAGE_TAG = /<img(?=[\s/>]|$)/i
const TAG_OR_COMMENT = /<!--|<img(?=[\s/>]|$)/gi
const NAMES: Readonly<Record<string, string>> = { amp: '&', apos: "'", gt: '>', lt: '<', nbsp: '\u00A0', quot: '"' }
const REFERENCE = /&([^&;\s]+);/g
const NUMBER = /^#(?:x([\da-f]+)|(\d+))$/i

export function htmlImageSourceRanges(text: string, code: readonly TextRange[]): HtmlImages {
  const ranges: HtmlImageSource[] = []
  let isAmbiguous = false
  TAG_OR_COMMENT.lastIndex = 0
  for (let found = TAG_OR_COMMENT.exec(text); found; found = TAG_OR_COMMENT.exec(text)) {
    const block = positionInRanges(code, found.index)
    if (block) {
      TAG_OR_COMMENT.lastIndex = block.end
    } else if (found[0] === COMMENT) {
      const inside = found.index + COMMENT.length
      const end = text.indexOf('-->', inside)
      if (end < 0) return { ranges, isAmbiguous: isAmbiguous || IMAGE_TAG.test(text.slice(inside)) }
      TAG_OR_COMMENT.lastIndex = end + 3
    } else {
      const tag = parseHtmlImageTag(text, TAG_OR_COMMENT.lastIndex)
      isAmbiguous ||= tag.isAmbiguous
      if (!tag.isAmbiguous && tag.source) ranges.push(tag.source)
      TAG_OR_COMMENT.lastIndex = tag.end
    }
  }
  return { ranges, isAmbiguous }
}

/** For a value that replaces another between the same quotes. */
export function encodeHtmlAttributeReplacement(text: string, quote: HtmlImageSource['htmlQuote']): string {
  const escaped = text.replaceAll('&', '&amp;').replaceAll('<', '&lt;')
  if (quote === '"') return escaped.replaceAll('"', '&quot;')
  if (quote === "'") return escaped.replaceAll("'", '&#39;')
  return escaped.replace(/[\s"'`=>]/g, character => `&#${character.codePointAt(0)};`)
}

/** Knows numbers and six names; others stay as they are written, and the result says that there were some. */
function decodeCharacterReferences(text: string): { text: string; isCertain: boolean } {
  let isCertain = true
  const decoded = text.replace(REFERENCE, (whole, body: string) => {
    const name = body.toLowerCase()
    const character = Object.hasOwn(NAMES, name) ? NAMES[name] : numbered(body)
    if (character === undefined) isCertain = false
    return character ?? whole
  })
  return { text: decoded, isCertain: isCertain && !decoded.includes('&#') }
}

function numbered(body: string): string | undefined {
  const [, hex, decimal] = NUMBER.exec(body) ?? []
  const code = hex ? parseInt(hex, 16) : Number(decimal)
  const isCharacter = code > 0 && code <= 0x10_ff_ff && !(code >= 0xd8_00 && code <= 0xdf_ff)
  return isCharacter ? String.fromCodePoint(code) : undefined
}

interface ImageTag {
  source?: HtmlImageSource
  isAmbiguous: boolean
  end: number
}

interface Attribute {
  isSource: boolean
  value?: TextRange & { quote: HtmlImageSource['htmlQuote'] }
}

/** Reads from after "<img" to the end of the tag. */
function parseHtmlImageTag(text: string, from: number): ImageTag {
  const tag: ImageTag = { isAmbiguous: false, end: text.length }
  let at = from
  const pass = (pattern: RegExp): string => {
    pattern.lastIndex = at
    const [passed = ''] = pattern.exec(text) ?? []
    at += passed.length
    return passed
  }
  while (at < text.length) {
    pass(/\s*/y)
    if (at >= text.length) break
    if (pass(/\/?>/y)) return { ...tag, end: at }
    const name = pass(/[^\s=/>]+/y)
    if (!name) {
      // A slash or an equals sign where a name should begin.
      tag.isAmbiguous = true
      at++
      continue
    }
    const attribute: Attribute = { isSource: name.toLowerCase() === 'src' }
    pass(/\s*/y)
    if (pass(/=\s*/y)) {
      const [quote] = pass(/["']/y)
      if (quote === '"' || quote === "'") {
        const end = text.indexOf(quote, at)
        if (end < 0) break
        attribute.value = { start: at, end, quote }
        at = end + 1
      } else {
        const start = at
        const value = pass(/(?:(?!\/>)[^\s>])+/y)
        if (/["'`<=]/.test(value)) tag.isAmbiguous = true
        if (value) attribute.value = { start, end: at, quote: null }
      }
    }
    if (attribute.isSource) takeSource(text, tag, attribute.value)
  }
  return { isAmbiguous: true, end: text.length }
}

function takeSource(text: string, tag: ImageTag, value: Attribute['value']): void {
  if (!value || tag.source) {
    tag.isAmbiguous = true
    return
  }
  const { start, end, quote } = value
  const decoded = decodeCharacterReferences(text.slice(start, end))
  if (!decoded.isCertain) tag.isAmbiguous = true
  tag.source = { start, end, source: decoded.text, htmlQuote: quote }
}
