// Elements measured in the text of a part. Nothing is parsed into a tree: worksheets of 100 MB pass through here.

/** Places in the text of a part. An empty element has no content: `contentFrom`, `contentTo` and `to` are one place. */
export interface MarkupElement {
  /** As written, with its prefix. */
  name: string
  from: number
  /** After the start tag. */
  contentFrom: number
  /** Before the end tag. */
  contentTo: number
  to: number
}

const SLASH = 47
const GREATER_THAN = 62
const DOUBLE_QUOTE = 34
const SINGLE_QUOTE = 39

/** A searched text, and the last answer: asking for a rare element row by row must not read the part again each time. */
interface Needle {
  text: string
  from: number
  found: number
}

/** Finds elements by name. What comments and CDATA sections hold is never found. */
export class ElementFinder {
  readonly #xml: string
  readonly #hidden: readonly HiddenSection[]
  readonly #tags = new Map<string, { start: Needle; end: Needle }>()
  readonly #anyTag = needle('<')

  constructor(xml: string) {
    this.#xml = xml
    this.#hidden = hiddenSections(xml)
  }

  /** The first element called `name` that starts in the range. */
  next(name: string, from = 0, before = this.#xml.length): MarkupElement | undefined {
    let tags = this.#tags.get(name)
    if (!tags) this.#tags.set(name, (tags = { start: needle(`<${name}`), end: needle(`</${name}`) }))
    const start = this.#tag(tags.start, from, before)
    if (start < 0) return undefined
    const contentFrom = tagEnd(this.#xml, start)
    if (this.#xml.charCodeAt(contentFrom - 2) === SLASH) return { name, from: start, contentFrom, contentTo: contentFrom, to: contentFrom }
    const contentTo = this.#endTag(tags, contentFrom)
    return contentTo < 0 ? undefined : { name, from: start, contentFrom, contentTo, to: tagEnd(this.#xml, contentTo) }
  }

  /** All elements called `name` in the range, one after the other, not those inside of another. */
  *all(name: string, from = 0, before = this.#xml.length): Generator<MarkupElement> {
    for (let found = this.next(name, from, before); found; found = this.next(name, found.to, before)) yield found
  }

  /** The elements directly inside of a range that holds whole elements. One without an end tag ends the list: all after it is a guess. */
  *children(from: number, before: number): Generator<MarkupElement> {
    for (let at = this.#indexOf(this.#anyTag, from); at < before; at = this.#indexOf(this.#anyTag, at)) {
      const hiddenTo = this.#hiddenTo(at)
      const name = hiddenTo === undefined ? nameAt(this.#xml, at + 1) : ''
      const child = name === '' ? undefined : this.next(name, at, before)
      if (child) yield child
      else if (name !== '') return
      at = child?.to ?? hiddenTo ?? at + 1
    }
  }

  /** Elements may lie inside others of the same name. */
  #endTag({ start, end }: { start: Needle; end: Needle }, from: number): number {
    for (let depth = 1, at = from; ;) {
      const found = this.#tag(end, at, this.#xml.length)
      if (found < 0) return -1
      for (let inner = this.#tag(start, at, found); inner >= 0; inner = this.#tag(start, at, found)) {
        at = tagEnd(this.#xml, inner)
        if (this.#xml.charCodeAt(at - 2) !== SLASH) depth++
      }
      if (--depth === 0) return found
      at = found + 1
    }
  }

  #tag(tag: Needle, from: number, before: number): number {
    for (let at = from; ;) {
      const found = this.#indexOf(tag, at)
      if (found >= before) return -1
      const hiddenTo = this.#hiddenTo(found)
      if (hiddenTo === undefined && isNameEnd(this.#xml.charCodeAt(found + tag.text.length))) return found
      at = hiddenTo ?? found + tag.text.length
    }
  }

  #indexOf(searched: Needle, from: number): number {
    if (from < searched.from || from > searched.found) {
      const found = this.#xml.indexOf(searched.text, from)
      searched.found = found < 0 ? Infinity : found
    }
    searched.from = from
    return searched.found
  }

  /** Where the hidden section ends that `at` lies in, if it lies in one. */
  #hiddenTo(at: number): number | undefined {
    if (this.#hidden.length === 0) return undefined
    let low = 0
    let high = this.#hidden.length
    while (low < high) {
      const middle = (low + high) >> 1
      if (this.#hidden[middle]!.from <= at) low = middle + 1
      else high = middle
    }
    const last = this.#hidden[low - 1]
    return last && at < last.to ? last.to : undefined
  }
}

function needle(text: string): Needle {
  return { text, from: 0, found: -1 }
}

/** A tag ends at the first ">" outside quotes. */
export function tagEnd(xml: string, from: number): number {
  let quote = 0
  for (let at = from; at < xml.length; at++) {
    const code = xml.charCodeAt(at)
    if (quote !== 0) {
      if (code === quote) quote = 0
    } else if (code === DOUBLE_QUOTE || code === SINGLE_QUOTE) quote = code
    else if (code === GREATER_THAN) return at + 1
  }
  return xml.length
}

interface HiddenSection {
  from: number
  to: number
}

function hiddenSections(xml: string): HiddenSection[] {
  const sections: HiddenSection[] = []
  for (let from = xml.indexOf('<!'); from >= 0; from = xml.indexOf('<!', sections.at(-1)!.to)) {
    const close = xml.startsWith('<!--', from) ? '-->' : xml.startsWith('<![CDATA[', from) ? ']]>' : '>'
    const end = xml.indexOf(close, from + 2)
    sections.push({ from, to: end < 0 ? xml.length : end + close.length })
  }
  return sections
}

const NAME = /[A-Za-z_][\w:.-]*/y

function nameAt(xml: string, at: number): string {
  NAME.lastIndex = at
  return NAME.exec(xml)?.[0] ?? ''
}

/** White space, "/" or ">". */
function isNameEnd(code: number): boolean {
  return code <= 32 || code === SLASH || code === GREATER_THAN
}
