// Pictures written as HTML. Where a tag cannot be read with certainty, the answer says so.

/** Around the value of an attribute; null for one without. */
export type HtmlQuote = '"' | "'" | null

export interface HtmlImage {
  source: string
  /** Where its value stands. */
  from: number
  to: number
  quote: HtmlQuote
}

const COMMENT = '<!--'
const IMAGE_TAG = /<img(?=[\s/>]|$)/i
const TAG_OR_COMMENT = /<!--|<img(?=[\s/>]|$)/gi
const NAMES: Readonly<Record<string, string>> = { amp: '&', apos: "'", gt: '>', lt: '<', nbsp: '\u00A0', quot: '"' }
const REFERENCE = /&([^&;\s]+);/g
const NUMBER = /^#(?:x([\da-f]+)|(\d+))$/i

/** Those that can be read with certainty. */
export function imagesInHtml(html: string): HtmlImage[] {
  return readImages(html).images
}

/** A text that holds tags which cannot be, or which nobody has closed, may show any picture. */
export function hasUnclearImages(text: string): boolean {
  return readImages(text).isUnclear
}

function readImages(html: string): { images: HtmlImage[]; isUnclear: boolean } {
  const images: HtmlImage[] = []
  let isUnclear = false
  TAG_OR_COMMENT.lastIndex = 0
  for (let found = TAG_OR_COMMENT.exec(html); found; found = TAG_OR_COMMENT.exec(html)) {
    if (found[0] === COMMENT) {
      const inside = found.index + COMMENT.length
      const end = html.indexOf('-->', inside)
      if (end < 0) return { images, isUnclear: isUnclear || IMAGE_TAG.test(html.slice(inside)) }
      TAG_OR_COMMENT.lastIndex = end + 3
    } else {
      const tag = readImageTag(html, TAG_OR_COMMENT.lastIndex)
      isUnclear ||= tag.isUnclear
      if (!tag.isUnclear && tag.image) images.push(tag.image)
      TAG_OR_COMMENT.lastIndex = tag.end
    }
  }
  return { images, isUnclear }
}

/** For a value that replaces another between the same quotes. */
export function encodeHtmlAttributeReplacement(text: string, quote: HtmlQuote): string {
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
  image?: HtmlImage
  isUnclear: boolean
  end: number
}

interface Attribute {
  isSource: boolean
  value?: Pick<HtmlImage, 'from' | 'to' | 'quote'>
}

/** Reads from after "<img" to the end of the tag. */
function readImageTag(text: string, start: number): ImageTag {
  const tag: ImageTag = { isUnclear: false, end: text.length }
  let at = start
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
      tag.isUnclear = true
      at++
      continue
    }
    const attribute: Attribute = { isSource: name.toLowerCase() === 'src' }
    pass(/\s*/y)
    if (pass(/=\s*/y)) {
      const [quote] = pass(/["']/y)
      if (quote === '"' || quote === "'") {
        const to = text.indexOf(quote, at)
        if (to < 0) break
        attribute.value = { from: at, to, quote }
        at = to + 1
      } else {
        const from = at
        const value = pass(/(?:(?!\/>)[^\s>])+/y)
        if (/["'`<=]/.test(value)) tag.isUnclear = true
        if (value) attribute.value = { from, to: at, quote: null }
      }
    }
    if (attribute.isSource) takeSource(text, tag, attribute.value)
  }
  return { isUnclear: true, end: text.length }
}

function takeSource(text: string, tag: ImageTag, value: Attribute['value']): void {
  if (!value || tag.image) {
    tag.isUnclear = true
    return
  }
  const decoded = decodeCharacterReferences(text.slice(value.from, value.to))
  if (!decoded.isCertain) tag.isUnclear = true
  tag.image = { ...value, source: decoded.text }
}
