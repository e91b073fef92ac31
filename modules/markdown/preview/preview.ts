// The rendered text as page elements. Blocks stand in sections that the browser lays out, and that are filled, only when they come
// near the screen: so a book takes no longer than a page.

import type { Block } from '../rendering/blocks'
import type { BlockChange } from '../rendering/rendered-document'
import type { CleanHtml } from './clean-html'

interface Section {
  element: HTMLElement
  blocks: Block[]
  isFilled: boolean
}

/** Characters of a section. The browser looks at each section for every frame, and a filled one takes time to clean. */
const SECTION_LENGTH = 12_000
const MAX_SECTION_LENGTH = 40_000
/** How far from the screen sections are filled. */
const NEAR = '1500px'
/** Until a section has been laid out. */
const LINE_HEIGHT_PX = 24
/**
 * Characters of a block. The screen shows the first words of one that takes longer to clean than the user may wait, such as a table of
 * 5,000 rows.
 */
const MAX_BLOCK_LENGTH = 1_000_000
const TEXT_LENGTH = 50_000
/** The time that the browser takes to find the direction of each line grows with the square of the length. */
const LONG_PARAGRAPH = 100_000

export class Preview {
  #sections: Section[] = []
  readonly #observer: IntersectionObserver
  readonly #scroller: HTMLElement
  readonly #clean: CleanHtml

  /** `scroller` has a single child, into which the text goes. */
  constructor(scroller: HTMLElement, clean: CleanHtml) {
    this.#scroller = scroller
    this.#clean = clean
    this.#observer = new IntersectionObserver(entries => this.#fillNear(entries), { root: scroller, rootMargin: NEAR })
  }

  get #content(): Element {
    return this.#scroller.firstElementChild!
  }

  clear(): void {
    this.#observer.disconnect()
    this.#sections = []
    this.#content.replaceChildren()
  }

  /** Blocks that stay keep their elements. */
  update({ from, remove, blocks }: BlockChange): void {
    if (this.#sections.length === 0) return this.#addSections(0, blocks)
    const { index, at } = this.#placeOf(from)
    const pictures = this.#remove(index, at, remove)
    const section = this.#sections[index]!
    if (lengthOf(section.blocks) + lengthOf(blocks) > MAX_SECTION_LENGTH) {
      const tail = section.blocks.slice(at)
      this.#spliceSection(section, at, tail.length, [])
      this.#addSections(index + 1, [...blocks, ...tail])
      // What stands on the screen must not vanish for a moment.
      if (section.isFilled) this.#sections.slice(index + 1, index + 3).forEach(next => this.#fill(next))
    } else this.#spliceSection(section, at, 0, blocks)
    for (const empty of this.#sections.filter(({ blocks: left }) => left.length === 0)) this.#drop(empty)
    this.#keepPictures(pictures)
  }

  /** All pictures are asked for again: the document has moved, or the file of one is another now. */
  refill(): void {
    for (const section of this.#sections.filter(({ isFilled }) => isFilled)) this.#fill(section)
  }

  /** What is selected may reach over sections that were never near the screen, and all of it is copied. */
  fillSelected(): void {
    const selection = document.getSelection()
    if (!selection || selection.rangeCount === 0) return
    const range = selection.getRangeAt(0)
    for (const section of this.#sections) if (!section.isFilled && range.intersectsNode(section.element)) this.#fill(section)
  }

  /** The line of the source so far below the top of the screen, counted from 0, with its fraction. */
  lineAt(offsetPx: number): number {
    const top = this.#scroller.getBoundingClientRect().top + offsetPx
    const isBelow = (element: Element): boolean => element.getBoundingClientRect().bottom > top
    let line = 0
    for (const section of this.#sections) {
      if (isBelow(section.element)) {
        const { start, lines, element } = this.#blockAt(section, isBelow) ?? {
          start: 0,
          lines: linesOf(section.blocks),
          element: section.element,
        }
        const box = element.getBoundingClientRect()
        return line + start + lines * Math.min(1, Math.max(0, (top - box.top) / Math.max(1, box.height)))
      }
      line += linesOf(section.blocks)
    }
    return line
  }

  /** Puts the line so far below the top of the screen. */
  scrollToLine(line: number, offsetPx: number): void {
    let start = 0
    for (const section of this.#sections) {
      const lines = linesOf(section.blocks)
      if (start + lines <= line && section !== this.#sections.at(-1)) {
        start += lines
        continue
      }
      if (!section.isFilled) this.#fill(section)
      const found = this.#blockAt(section, (_, block) => {
        if (start + block.lines > line || block === section.blocks.at(-1)) return true
        start += block.lines
        return false
      })!
      const box = found.element.getBoundingClientRect()
      const part = Math.min(1, (line - start) / Math.max(1, found.lines))
      this.#scroller.scrollTop += box.top + box.height * part - this.#scroller.getBoundingClientRect().top - offsetPx
      return
    }
  }

  /** Fills sections until one holds the element: far ones are empty. */
  find(holds: (html: string) => boolean, findIn: (root: ParentNode) => Element | null): Element | null {
    for (const section of this.#sections) {
      if (!section.blocks.some(({ html }) => holds(html))) continue
      if (!section.isFilled) this.#fill(section)
      const found = findIn(section.element)
      if (found) return found
    }
    return null
  }

  /** The block that holds the element, with its lines in the text, counted from 0. */
  blockOf(inner: Element): { element: Element; lines: { first: number; count: number } } | undefined {
    let first = 0
    for (const { element: section, blocks } of this.#sections) {
      if (section.contains(inner)) {
        const index = [...section.children].findIndex(child => child.contains(inner))
        const count = blocks[index]!.lines
        return { element: section.children[index]!, lines: { first: first + linesOf(blocks.slice(0, index)), count } }
      }
      first += linesOf(blocks)
    }
    return undefined
  }

  /**
   * The whole text, for print. The page stays usable meanwhile. Its sections are groups, because the browser takes a time for a PDF with
   * headings and paragraphs that grows with the square of how many follow each other in one.
   */
  async allHtml(prepare: (element: HTMLElement) => void = () => undefined): Promise<string> {
    // The user may write on meanwhile.
    const sections = this.#sections.map(({ blocks }) => [...blocks])
    const parts: string[] = []
    let rested = performance.now()
    for (const blocks of sections) {
      parts.push('<section role="group">')
      for (const block of blocks) {
        const element = this.#elementOf(block, { isWhole: true })
        prepare(element)
        parts.push(element.outerHTML)
        if (performance.now() - rested < 30) continue
        await new Promise(resolve => setTimeout(resolve))
        rested = performance.now()
      }
      parts.push('</section>')
    }
    return parts.join('\n')
  }

  #placeOf(from: number): { index: number; at: number } {
    let at = from
    let index = 0
    while (index < this.#sections.length - 1 && at > this.#sections[index]!.blocks.length) at -= this.#sections[index++]!.blocks.length
    return { index, at }
  }

  /** Answers the pictures that were shown. */
  #remove(index: number, at: number, count: number): HTMLImageElement[] {
    const pictures: HTMLImageElement[] = []
    let left = count
    let from = at
    for (let next = index; left > 0 && next < this.#sections.length; next++) {
      const section = this.#sections[next]!
      const here = Math.min(left, section.blocks.length - from)
      if (section.isFilled) {
        for (const child of [...section.element.children].slice(from, from + here)) pictures.push(...child.querySelectorAll('img'))
      }
      this.#spliceSection(section, from, here, [])
      left -= here
      from = 0
    }
    return pictures
  }

  #spliceSection(section: Section, at: number, remove: number, blocks: readonly Block[]): void {
    section.blocks.splice(at, remove, ...blocks)
    if (!section.isFilled) return guessHeight(section)
    const { children } = section.element
    for (let count = 0; count < remove; count++) children[at]!.remove()
    const before = children[at] ?? null
    for (const block of blocks) section.element.insertBefore(this.#elementOf(block), before)
  }

  #addSections(index: number, blocks: readonly Block[]): void {
    const added: Section[] = []
    let room = 0
    for (const block of blocks) {
      if (room <= 0) {
        added.push({ element: document.createElement('section'), blocks: [], isFilled: false })
        room = SECTION_LENGTH
      }
      added.at(-1)!.blocks.push(block)
      room -= block.html.length
    }
    added.forEach(guessHeight)
    const next = this.#sections[index]?.element ?? null
    const fragment = document.createDocumentFragment()
    fragment.append(...added.map(({ element }) => element))
    this.#content.insertBefore(fragment, next)
    this.#sections = [...this.#sections.slice(0, index), ...added, ...this.#sections.slice(index)]
    for (const { element } of added) this.#observer.observe(element)
  }

  #drop(section: Section): void {
    this.#observer.unobserve(section.element)
    section.element.remove()
    this.#sections.splice(this.#sections.indexOf(section), 1)
  }

  #fillNear(entries: readonly IntersectionObserverEntry[]): void {
    const near = new Set(entries.filter(({ isIntersecting }) => isIntersecting).map(({ target }) => target))
    for (const section of this.#sections) if (near.has(section.element) && !section.isFilled) this.#fill(section)
  }

  #fill(section: Section): void {
    section.isFilled = true
    section.element.replaceChildren(...section.blocks.map(block => this.#elementOf(block)))
  }

  #elementOf({ html }: Block, { isWhole = lettersOf(html) <= MAX_BLOCK_LENGTH } = {}): HTMLElement {
    const element = document.createElement('div')
    // Lists and quotes are laid out in the direction of their own script, whatever that of the program is.
    element.dir = 'auto'
    if (lettersOf(html) > LONG_PARAGRAPH) element.dataset.long = ''
    if (isWhole) element.append(this.#clean(html))
    else {
      element.style.whiteSpace = 'pre-wrap'
      element.textContent = `${wordsOf(html.slice(0, TEXT_LENGTH))}…`
    }
    return element
  }

  /** Typing beside a picture must not load it again. */
  #keepPictures(pictures: readonly HTMLImageElement[]): void {
    if (pictures.length === 0) return
    const old = new Map(pictures.map(picture => [picture.src, picture]))
    for (const picture of this.#content.querySelectorAll('img')) {
      const shown = picture.complete && picture.naturalWidth > 0 ? undefined : old.get(picture.src)
      if (!shown || !picture.src || shown.isConnected) continue
      for (const { name, value } of picture.attributes) shown.setAttribute(name, value)
      picture.replaceWith(shown)
    }
  }

  #blockAt(
    section: Section,
    isIt: (element: HTMLElement, block: Block) => boolean,
  ): { start: number; lines: number; element: HTMLElement } | undefined {
    if (!section.isFilled) return undefined
    let start = 0
    for (const [index, block] of section.blocks.entries()) {
      const element = section.element.children[index] as HTMLElement
      if (isIt(element, block)) return { start, lines: block.lines, element }
      start += block.lines
    }
    return undefined
  }
}

/** The cells of a row stay on one line. */
function wordsOf(html: string): string {
  const text = html.replace(/<\/t[dh]>\n(?=<t[dh])/g, '\t').replace(/\n<(t[dh]|\/tr)/g, '<$1')
  return new DOMParser().parseFromString(text, 'text/html').body.textContent.trim()
}

function guessHeight({ element, blocks }: Section): void {
  element.style.setProperty('contain-intrinsic-block-size', `auto ${linesOf(blocks) * LINE_HEIGHT_PX}px`)
}

function lengthOf(blocks: readonly Block[]): number {
  return blocks.reduce((sum, { html }) => sum + html.length, 0)
}

function linesOf(blocks: readonly Block[]): number {
  return blocks.reduce((sum, { lines }) => sum + lines, 0)
}

/** Without pictures that stand in the text itself: they take no time. */
function lettersOf(html: string): number {
  return html.length <= LONG_PARAGRAPH ? html.length : html.replace(/"data:image\/[^"]*"/g, '""').length
}
