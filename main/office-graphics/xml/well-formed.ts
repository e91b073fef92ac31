// Whether other programs can read a text as XML. The parser here is kinder than they are: a doubled attribute, a prefix that nobody
// declares or a control character makes them call the whole file damaged.

const LESS = 60
const GREATER = 62
const SLASH = 47
const QUOTE = 34
const APOSTROPHE = 39
const EQUALS = 61
const COLON = 58

/** Whatever may not stand in a text: control characters, and an "&" that begins no reference. */
const FORBIDDEN = /[\0-\x08\x0b\x0c\x0e-\x1f\ufffe\uffff]|&(?!(?:[a-z][\w.-]*|#\d+|#x[\da-f]+);)/gi

/** Cells, as nearly all programs write nearly all of them. A large sheet has millions, and is passed over three times as fast. */
const USUAL_CELLS =
  /(?:<c r="[A-Z]{1,3}\d+"(?: s="\d+")?(?: t="\w+")?(?:\/>|>(?:(?:<f>[^<]*<\/f>)?<v>[^<]*<\/v>|<is><t(?: xml:space="preserve")?>[^<]*<\/t><\/is>)<\/c>)){1,32}/y

/** Nobody reads a text of another version. */
const OTHER_VERSION = /^\uFEFF?<\?xml\s(?!\s*version\s*=\s*["']1\.\d["'])/

const ASIDES = [
  ['<?', '?>'],
  ['<!--', '-->'],
  ['<![CDATA[', ']]>'],
  ['<!', '>'],
] as const

/** The first fault, with its place in the text; nothing when there is none. */
export function xmlFault(xml: string): string | undefined {
  const open: { name: string; declared: readonly string[] }[] = []
  const prefixes = new Map<string, number>([['xml', 1]])
  let hasRoot = false
  if (OTHER_VERSION.test(xml)) return 'a declaration without its version'
  let at = xml.charCodeAt(0) === 0xfeff ? 1 : 0
  FORBIDDEN.lastIndex = at
  let forbidden = nextForbidden(xml)

  while (at < xml.length) {
    const tag = xml.indexOf('<', at)
    const textEnd = tag < 0 ? xml.length : tag
    if (open.length === 0 && xml.slice(at, textEnd).trim() !== '') return `text outside of the root at ${at}`
    if (tag < 0) break
    if (open.length > 0 && xml.startsWith('<c r="', tag)) {
      USUAL_CELLS.lastIndex = tag
      if (USUAL_CELLS.test(xml)) {
        at = USUAL_CELLS.lastIndex
        continue
      }
    }
    const sign = xml[tag + 1]
    if (sign === '!' || sign === '?') {
      const end = endOfAside(xml, tag)
      if (end === undefined) return `what begins at ${tag} has no end`
      if (forbidden >= 0 && forbidden < tag) return `a forbidden character at ${forbidden}`
      if (forbidden >= 0 && forbidden < end) {
        FORBIDDEN.lastIndex = end
        forbidden = nextForbidden(xml)
      }
      at = end
      continue
    }
    if (sign === '/') {
      const end = xml.indexOf('>', tag)
      const element = open.pop()
      if (!element || xml.slice(tag + 2, end).trimEnd() !== element.name) return `crossed tags at ${tag}`
      for (const prefix of element.declared) prefixes.set(prefix, prefixes.get(prefix)! - 1)
      at = end + 1
      continue
    }
    if (open.length === 0 && hasRoot) return `a second root at ${tag}`
    hasRoot = true
    const start = readStartTag(xml, tag + 1)
    if (typeof start === 'string') return start
    for (const prefix of start.declared) prefixes.set(prefix, (prefixes.get(prefix) ?? 0) + 1)
    const unknown = start.used.find(prefix => !prefixes.get(prefix))
    if (unknown !== undefined) return `the prefix "${unknown}" at ${tag} is not declared`
    if (!start.isEmpty) open.push(start)
    else for (const prefix of start.declared) prefixes.set(prefix, prefixes.get(prefix)! - 1)
    at = start.end
  }
  if (forbidden >= 0) return `a forbidden character at ${forbidden}`
  if (open.length > 0) return `${open.at(-1)!.name} is not closed`
  return hasRoot ? undefined : 'no root'
}

export function hasForbidden(text: string): boolean {
  FORBIDDEN.lastIndex = 0
  return FORBIDDEN.test(text)
}

function nextForbidden(xml: string): number {
  return FORBIDDEN.exec(xml)?.index ?? -1
}

/** Comments, raw texts, instructions, and what tells the kind of the document, which may hold tags of its own. */
function endOfAside(xml: string, tag: number): number | undefined {
  const [start, close] = ASIDES.find(([start]) => xml.startsWith(start, tag))!
  let end = xml.indexOf(close, tag + start.length)
  if (start === '<!' && xml.slice(tag, end).includes('[')) end = xml.indexOf(']>', tag) + 1
  return end <= 0 ? undefined : end + close.length
}

export interface StartTag {
  name: string
  declared: string[]
  used: string[]
  isEmpty: boolean
  end: number
}

const NONE: string[] = []

/** Character by character, since a large sheet has millions of them. */
export function readStartTag(xml: string, from: number): StartTag | string {
  let at = from
  let colon = -1
  for (let code = xml.charCodeAt(at); !(code <= 32 || code === SLASH || code === GREATER); code = xml.charCodeAt(++at)) {
    if (code === COLON) colon = at
    if (code === LESS || code !== code) return `a tag without an end at ${from}`
  }
  if (at === from) return `a tag without a name at ${from}`
  const name = xml.slice(from, at)
  const tag: StartTag = { name, declared: NONE, used: colon < 0 ? NONE : [xml.slice(from, colon)], isEmpty: false, end: 0 }
  const names: string[] = []
  for (;;) {
    const hadSpace = xml.charCodeAt(at) <= 32
    while (xml.charCodeAt(at) <= 32) at++
    const code = xml.charCodeAt(at)
    if (code === GREATER || (code === SLASH && xml.charCodeAt(at + 1) === GREATER)) {
      tag.isEmpty = code === SLASH
      tag.end = at + (tag.isEmpty ? 2 : 1)
      return tag
    }
    if (!hadSpace) return `attributes that touch each other at ${at}`
    const nameStart = at
    colon = -1
    for (let letter = code; !(letter <= 32 || letter === EQUALS); letter = xml.charCodeAt(++at)) {
      if (letter === COLON) colon = at
      if (letter === LESS || letter === GREATER || letter === QUOTE || letter !== letter)
        return `an attribute without a value at ${nameStart}`
    }
    const attribute = xml.slice(nameStart, at)
    if (names.includes(attribute)) return `the attribute ${attribute} twice at ${nameStart}`
    names.push(attribute)
    while (xml.charCodeAt(at) <= 32) at++
    if (xml.charCodeAt(at++) !== EQUALS) return `an attribute without a value at ${nameStart}`
    while (xml.charCodeAt(at) <= 32) at++
    const quote = xml.charCodeAt(at)
    if (quote !== QUOTE && quote !== APOSTROPHE) return `a value without quotes at ${at}`
    const end = xml.indexOf(quote === QUOTE ? '"' : "'", at + 1)
    if (end < 0) return `a value without an end at ${at}`
    for (let inside = at + 1; inside < end; inside++) if (xml.charCodeAt(inside) === LESS) return `"<" in a value at ${inside}`
    at = end + 1
    if (colon < 0) continue
    const prefix = xml.slice(nameStart, colon)
    if (prefix === 'xmlns') tag.declared = [...tag.declared, xml.slice(colon + 1, nameStart + attribute.length)]
    else tag.used = [...tag.used, prefix]
  }
}
