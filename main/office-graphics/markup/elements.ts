// Elements of one name, measured in the text of a part. Nothing is parsed into a tree: worksheets of 100 MB pass through here.

import { cutOut } from '../xml'
import { hiddenEnd, isEmptyTag, isNameEnd, tagEnd } from './tags'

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

/** A searched text, and the last answer: asking for a rare element row by row must not read the part again each time. */
interface Needle {
  text: string
  from: number
  found: number
}

/**
 * Finds elements by name. What comments, CDATA sections and processing instructions hold is never found. An element without an
 * end tag is none, and ends every list: all after it is a guess.
 */
export class ElementFinder {
  readonly #xml: string
  readonly #hidden: readonly HiddenSection[]
  readonly #tags = new Map<string, { start: Needle; end: Needle }>()
  readonly #anyTag = needle('<')

  constructor(xml: string) {
    this.#xml = xml
    this.#hidden = hiddenSections(xml)
  }

  /** The first element called `name` that lies in the range. */
  next(name: string, from = 0, before = this.#xml.length): MarkupElement | undefined {
    let tags = this.#tags.get(name)
    if (!tags) this.#tags.set(name, (tags = { start: needle(`<${name}`), end: needle(`</${name}`) }))
    const start = this.#tag(tags.start, from, before)
    if (start < 0) return undefined
    const contentFrom = tagEnd(this.#xml, start)
    if (isEmptyTag(this.#xml, contentFrom)) return { name, from: start, contentFrom, contentTo: contentFrom, to: contentFrom }
    const contentTo = this.#endTag(tags, contentFrom, before)
    const to = contentTo < 0 ? Infinity : tagEnd(this.#xml, contentTo)
    return to === Infinity ? undefined : { name, from: start, contentFrom, contentTo, to }
  }

  /** All elements called `name` in the range, one after the other, not those inside of another. */
  *all(name: string, from = 0, before = this.#xml.length): Generator<MarkupElement> {
    for (let found = this.next(name, from, before); found; found = this.next(name, found.to, before)) yield found
  }

  /** Where their start tags stand. Elements must not lie inside others of the same name: their ends are not looked for. */
  *startsOf(name: string, from = 0, before = this.#xml.length): Generator<Pick<MarkupElement, 'from' | 'contentFrom'>> {
    const start = needle(`<${name}`)
    for (let at = this.#tag(start, from, before); at >= 0; at = this.#tag(start, at + 1, before)) {
      yield { from: at, contentFrom: tagEnd(this.#xml, at) }
    }
  }

  /**
   * The element that holds all others, with its children. Its end is where they are through: to search for it, the whole text would
   * have to be read again. Nothing where the elements do not close one another.
   */
  root(): (MarkupElement & { children: MarkupElement[] }) | undefined {
    const from = this.#nextTag(0)
    const name = nameAt(this.#xml, from + 1)
    const contentFrom = name === '' ? Infinity : tagEnd(this.#xml, from)
    if (contentFrom === Infinity || isEmptyTag(this.#xml, contentFrom)) return undefined
    const children = [...this.children(contentFrom, this.#xml.length)]
    const contentTo = this.#nextTag(children.at(-1)?.to ?? contentFrom)
    const isEnd = this.#xml.startsWith(`</${name}`, contentTo) && isNameEnd(this.#xml.charCodeAt(contentTo + name.length + 2))
    const to = isEnd ? tagEnd(this.#xml, contentTo) : Infinity
    return to === Infinity || this.#nextTag(to) < this.#xml.length ? undefined : { name, from, contentFrom, contentTo, to, children }
  }

  /** The elements directly inside of a range that holds whole elements. */
  *children(from: number, before: number): Generator<MarkupElement> {
    for (let at = this.#indexOf(this.#anyTag, from); at < before; at = this.#indexOf(this.#anyTag, at)) {
      const hiddenTo = this.#hiddenTo(at)
      if (hiddenTo === undefined && this.#xml[at + 1] === '/') return
      const name = hiddenTo === undefined ? nameAt(this.#xml, at + 1) : ''
      const child = name === '' ? undefined : this.next(name, at, before)
      if (child) yield child
      else if (name !== '') return
      at = child?.to ?? hiddenTo ?? at + 1
    }
  }

  /** Where the next tag begins that is not hidden. Infinite without one. */
  #nextTag(from: number): number {
    let at = this.#indexOf(this.#anyTag, from)
    for (let hiddenTo = this.#hiddenTo(at); hiddenTo !== undefined; hiddenTo = this.#hiddenTo(at))
      at = this.#indexOf(this.#anyTag, hiddenTo)
    return at
  }

  /** Elements may lie inside others of the same name. One that never ends must not cost the way to the end of the part. */
  #endTag({ start, end }: { start: Needle; end: Needle }, from: number, before: number): number {
    for (let depth = 1, at = from; ;) {
      const found = this.#tag(end, at, before)
      if (found < 0) return -1
      // Most hold none of their kind. To search the rest of the part for one would take a pass for every name that it knows.
      const mayNest = this.#xml.slice(at, found).includes(start.text)
      for (let inner = mayNest ? this.#tag(start, at, found) : -1; inner >= 0; inner = this.#tag(start, at, found)) {
        at = tagEnd(this.#xml, inner)
        if (!isEmptyTag(this.#xml, at)) depth++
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

/** The outermost elements of that name, in document order. */
export function findElements(xml: string, name: string): MarkupElement[] {
  return xml.includes(`<${name}`) ? [...new ElementFinder(xml).all(name)] : []
}

export function elementsOf(xml: string, name: string): string[] {
  return findElements(xml, name).map(({ from, to }) => xml.slice(from, to))
}

export function firstElement(xml: string, name: string): string | undefined {
  const found = findFirst(xml, name)
  return found && xml.slice(found.from, found.to)
}

/** The first element of that name passed through `edit`; without one the text stays. */
export function editFirst(xml: string, name: string, edit: (element: string) => string): string {
  const found = findFirst(xml, name)
  return found ? xml.slice(0, found.from) + edit(xml.slice(found.from, found.to)) + xml.slice(found.to) : xml
}

/** Takes out the elements of these names, or those of them that `isGone` picks, with all that lies inside. */
export function withoutElements(xml: string, names: string | readonly string[], isGone = (_element: string): boolean => true): string {
  const found = (typeof names === 'string' ? [names] : names).flatMap(name => findElements(xml, name))
  const gone = found.filter(({ from, to }) => isGone(xml.slice(from, to))).toSorted((one, other) => one.from - other.from)
  let end = 0
  const outermost = gone.filter(({ from, to }) => {
    const isInside = from < end
    if (!isInside) end = to
    return !isInside
  })
  return cutOut(xml, outermost)
}

function findFirst(xml: string, name: string): MarkupElement | undefined {
  return xml.includes(`<${name}`) ? new ElementFinder(xml).next(name) : undefined
}

function needle(text: string): Needle {
  return { text, from: 0, found: -1 }
}

interface HiddenSection {
  from: number
  to: number
}

function hiddenSections(xml: string): HiddenSection[] {
  const sections: HiddenSection[] = []
  const next = (opening: string, from: number): number => {
    // Every tag begins with "<": the second character is found much faster.
    for (let at = xml.indexOf(opening[1]!, from + 1); at >= 0; at = xml.indexOf(opening[1]!, at + 1)) {
      if (xml[at - 1] === '<') return at - 1
    }
    return Infinity
  }
  // Texts may be full of question marks, but few parts hold an instruction after the first line.
  const nextInstruction = (from: number): number => (xml.includes('?>', from) ? next('<?', from) : Infinity)
  let comment = next('<!', 0)
  let instruction = nextInstruction(0)
  while (comment !== instruction) {
    const from = Math.min(comment, instruction)
    const to = hiddenEnd(xml, from)
    sections.push({ from, to })
    if (comment < to) comment = next('<!', to)
    if (instruction < to) instruction = nextInstruction(to)
  }
  return sections
}

const NAME = /[A-Za-z_][\w:.-]*/y

function nameAt(xml: string, at: number): string {
  NAME.lastIndex = at
  return NAME.exec(xml)?.[0] ?? ''
}
