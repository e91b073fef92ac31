// Texts with faults for which other programs refuse a whole file. Programs that fill in templates write "&" and "<" as they are, or control
// characters, and a damaged file has lost some of its tags. Such a part is mended as it is read, so that what is saved of it is sound.

import { readStartTag, xmlFault } from './well-formed'

/** What may not stand between tags or in them: most texts hold nothing of it. */
const STRAY = /[\0-\x08\x0b\x0c\x0e-\x1f\ufffe\uffff]|&(?!(?:amp|lt|gt|quot|apos|#\d+|#x[\da-f]+);)|<(?![a-z_/!?\x80-\uffff])/i
const STRAYS = new RegExp(STRAY.source, 'gi')
const CONTROLS = /[\0-\x08\x0b\x0c\x0e-\x1f\ufffe\uffff]/g

const TAG = /<\/?(?:[^<>"']|"[^"<]*"|'[^'<]*')*>?/y
const NAME = /^<([a-z_\x80-\uffff][^\s/<>"'=]*)/i
const ATTRIBUTE = /(?<![^\s"'])([^\s=/<>"']+)\s*=\s*("[^"<]*"|'[^'<]*')/g

/** These never stand inside of an element of the second name, unless the third is between: when one begins there, an end has been lost. */
const APART: Partial<Record<string, readonly [around: string, unless?: string]>> = {
  'w:p': ['w:p', 'w:txbxContent'],
  'w:tbl': ['w:p', 'w:txbxContent'],
  'a:p': ['a:p'],
  'p:sp': ['p:sp'],
  row: ['row'],
  c: ['c'],
}

/** What holds signs that mean nothing, and where it ends. */
const ASIDES = [
  ['<!--', '-->'],
  ['<![CDATA[', ']]>'],
  ['<?', '?>'],
  ['<!', '>'],
] as const

/** The same text where there is nothing to do, and where it declares entities of its own. */
export function mendedLetters(xml: string): string {
  if (!STRAY.test(xml) || xml.includes('<!ENTITY')) return xml
  const mend = (text: string): string => text.replace(STRAYS, found => (found === '&' ? '&amp;' : found === '<' ? '&lt;' : ''))
  const asides = new Asides(xml)
  const pieces: string[] = []
  let done = 0
  for (let at = xml.indexOf('<'); at >= 0; at = xml.indexOf('<', at + 1)) {
    const end = asides.endOf(at)
    if (end === undefined) continue
    pieces.push(mend(xml.slice(done, at)), xml.slice(at, end).replaceAll(CONTROLS, ''))
    done = end
    at = end - 1
  }
  return pieces.join('') + mend(xml.slice(done))
}

/**
 * The same text when every element ends where it should. Otherwise ends without a beginning are left out, and elements without an end
 * are closed with the one around them, so that what follows the fault stands in its place.
 */
export function mendedTags(xml: string): string {
  if (!mayHaveLostTags(xmlFault(xml))) return xml
  const open = new OpenElements()
  const asides = new Asides(xml)
  const pieces: string[] = []
  let done = 0
  for (let at = xml.indexOf('<'); at >= 0; at = xml.indexOf('<', done)) {
    pieces.push(xml.slice(done, at))
    const asideEnd = asides.endOf(at)
    TAG.lastIndex = at
    done = asideEnd ?? at + TAG.exec(xml)![0].length
    const found = xml.slice(at, done)
    if (asideEnd !== undefined) pieces.push(found)
    else if (found[1] === '/') pieces.push(open.close(/^<\/([^\s>]*)/.exec(found)![1]!))
    else {
      const tag = soundTag(found)
      const start = tag.startsWith('<') ? readStartTag(tag, 1) : undefined
      if (typeof start === 'object') pieces.push(open.closeBefore(start.name))
      if (typeof start === 'object' && !start.isEmpty) open.add(start.name)
      pieces.push(tag)
    }
  }
  return pieces.join('') + xml.slice(done) + open.closeAll()
}

/** What nobody declares is not lost. */
function mayHaveLostTags(fault: string | undefined): boolean {
  return fault !== undefined && !fault.startsWith('the prefix')
}

/** With each attribute once. A tag without its end may have been none. */
function soundTag(tag: string): string {
  if (tag.endsWith('>') && typeof readStartTag(tag, 1) === 'object') return tag
  const name = NAME.exec(tag)?.[1]
  if (name === undefined || !(tag.endsWith('>') || name.includes(':'))) return `&lt;${tag.slice(1)}`
  const attributes = new Map<string, string>()
  for (const [, attribute = '', value = ''] of tag.matchAll(ATTRIBUTE)) if (!attributes.has(attribute)) attributes.set(attribute, value)
  const written = Array.from(attributes, ([attribute, value]) => ` ${attribute}=${value}`)
  return `<${name}${written.join('')}${/\/>?$/.test(tag) ? '/' : ''}>`
}

class Asides {
  /** The ends that do not come any more. Else a text full of beginnings would take for ever. */
  readonly #missing = new Set<string>()

  constructor(private readonly xml: string) {}

  /** Nothing for a tag, and for what never ends. */
  endOf(at: number): number | undefined {
    const sign = this.xml[at + 1]
    if (sign !== '!' && sign !== '?') return undefined
    const [start, close] = ASIDES.find(([beginning]) => this.xml.startsWith(beginning, at))!
    const end = this.#missing.has(close) ? -1 : this.xml.indexOf(close, at + start.length)
    if (end < 0) this.#missing.add(close)
    return end < 0 ? undefined : end + close.length
  }
}

class OpenElements {
  readonly #names: string[] = []
  /** Without them a text full of ends without a beginning would take for ever. */
  readonly #counts = new Map<string, number>()

  add(name: string): void {
    this.#names.push(name)
    this.#counts.set(name, (this.#counts.get(name) ?? 0) + 1)
  }

  /** The ends of those that cannot hold an element of this name. */
  closeBefore(name: string): string {
    const [around, unless] = APART[name] ?? []
    if (around === undefined || !this.#counts.get(around)) return ''
    const at = this.#names.findLastIndex(one => one === around || one === unless)
    return this.#names[at] === around ? this.#closeFrom(at) : ''
  }

  /** The ends of all down to the last element of this name; nothing when there is none. */
  close(name: string): string {
    return this.#counts.get(name) ? this.#closeFrom(this.#names.lastIndexOf(name)) : ''
  }

  closeAll(): string {
    return this.#closeFrom(0)
  }

  #closeFrom(at: number): string {
    const closed = this.#names.splice(at).toReversed()
    for (const name of closed) this.#counts.set(name, this.#counts.get(name)! - 1)
    return closed.map(name => `</${name}>`).join('')
  }
}
