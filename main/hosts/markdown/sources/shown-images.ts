// Which pictures a Markdown text shows, and where it names them. The parser of the preview tells the first; it keeps no places inside of
// a line, so these are noted while it reads, and looked up in the text.

import type { Env, Token } from 'markdown-it'
import { createMarkdown } from '../language'
import { encodeHtmlAttributeReplacement, imagesInHtml, type HtmlQuote } from './html-images'

export interface ShownImage {
  /** As the page element gets it. */
  source: string
  /** Where the text has it, without what surrounds it. */
  from: number
  to: number
  /** Around the value of an HTML attribute; null when there are none. Missing for a source in Markdown. */
  quote?: HtmlQuote
  /** In Markdown: between angle brackets, where spaces and parentheses may stand. */
  isBracketed?: boolean
}

export interface SourceChange {
  from: number
  to: number
  insert: string
}

const markdown = createMarkdown()
/** Where the tokens of pictures and tags begin in the text of their paragraph. */
const beginnings = new WeakMap<Token, number>()
for (const name of ['image', 'html_inline']) {
  const { fn: rule } = markdown.inline.ruler.__rules__.find(entry => entry.name === name)!
  markdown.inline.ruler.at(name, (state, silent) => {
    const { pos } = state
    const isFound = rule(state, silent)
    if (isFound && !silent) beginnings.set(state.tokens.at(-1)!, pos)
    return isFound
  })
}
// The lines on which addresses are defined, by their labels. Of several the first counts; later rules drop them all.
markdown.core.ruler.after('block', 'definitions', ({ tokens, env }) => {
  const definitions = tokens.filter(({ type }) => type === 'reference_definition').toReversed()
  env.definitions = new Map(definitions.map(({ meta, map }) => [labelOf(meta), map![0]]))
})

/** In the order of the text. One whose place cannot be told is left out. */
export function findImages(text: string): ShownImage[] {
  const env: Env = {}
  const places = new Places(text)
  const images: ShownImage[][] = []
  const labels = new Set<string>()
  for (const token of markdown.parse(text, env)) {
    const { type, content, map, children } = token
    if (type === 'tr_open') places.beginRow(map![0])
    else if (type === 'footnote_block_open') places.beginNotes()
    else if (type === 'html_block') images.push(places.inBlock(content, map![0], imagesInHtml(content)))
    else if (type === 'inline') {
      const found = children!.flatMap(child => imagesOf(child, content))
      images.push(map ? places.inBlock(content, map[0], found) : places.inPart(content, found))
      for (const child of children!) if (child.type === 'image' && child.meta) labels.add(labelOf(child.meta))
    }
  }
  for (const label of labels) {
    const line = (env.definitions as Map<string, number>).get(label)!
    const image = definedImage(text, places.startOf(line), String(env.references![label]!.href))
    if (image) images.push([image])
  }
  return images.flat().toSorted((one, other) => one.from - other.from)
}

/** What puts other sources in the place of those that are given. */
export function sourceChanges(images: readonly ShownImage[], replacements: ReadonlyMap<string, string>): SourceChange[] {
  return images.flatMap(({ from, to, source, quote, isBracketed }) => {
    const replacement = replacements.get(source)
    if (replacement === undefined) return []
    if (quote !== undefined) return [{ from, to, insert: encodeHtmlAttributeReplacement(replacement, quote) }]
    return [{ from, to, insert: !isBracketed && /[\s()]/.test(replacement) ? `<${replacement}>` : replacement }]
  })
}

/** The page element gets a source in another spelling than the text has: what is there already is no change. */
export function imageSourceChanges(text: string, replacements: ReadonlyMap<string, string>): SourceChange[] {
  return sourceChanges(findImages(text), replacements).filter(({ from, to, insert }) => text.slice(from, to) !== insert)
}

/** The changes are in order. */
export function applyChanges(text: string, changes: readonly SourceChange[]): string {
  let changed = ''
  let at = 0
  for (const { from, to, insert } of changes) {
    changed += text.slice(at, from) + insert
    at = to
  }
  return changed + text.slice(at)
}

function labelOf(meta: unknown): string {
  return (meta as { label: string }).label
}

/** Places count in the paragraph's own text. */
function imagesOf(token: Token, content: string): ShownImage[] {
  const beginning = beginnings.get(token)
  if (beginning === undefined) return []
  if (token.type === 'html_inline')
    return imagesInHtml(token.content).map(image => ({ ...image, from: image.from + beginning, to: image.to + beginning }))
  if (token.meta) return []
  const image = destinationAt(content, beginning + '!['.length + token.content.length + ']('.length, String(token.attrGet('src')))
  return image ? [image] : []
}

/** From the line on which the definition begins. */
function definedImage(text: string, start: number, source: string): ShownImage | undefined {
  const labelEnd = /^(?:\\[^]|[^\]\\])*\]:[\s>]*/.exec(text.slice(start))
  return labelEnd ? destinationAt(text, start + labelEnd[0].length, source) : undefined
}

function destinationAt(text: string, at: number, source: string): ShownImage | undefined {
  let from = at
  while (/\s/.test(text[from] ?? '')) from++
  const { ok, pos } = markdown.helpers.parseLinkDestination(text, from, text.length)
  if (!ok || pos === from || source === '') return undefined
  return text[from] === '<' ? { source, from: from + 1, to: pos - 1, isBracketed: true } : { source, from, to: pos }
}

/** From places in what the parser has read to places in the text. */
class Places {
  readonly #text: string
  readonly #lineStarts = [0]
  /** Cells of a table stand in one line, one after the other; missing among the notes that were written inside of a paragraph. */
  #cellsFrom: number | undefined

  constructor(text: string) {
    this.#text = text
    for (const { 0: end, index } of text.matchAll(/\r\n?|\n/g)) this.#lineStarts.push(index + end.length)
  }

  startOf(line: number): number {
    return this.#lineStarts[line] ?? this.#text.length
  }

  beginRow(line: number): void {
    this.#cellsFrom = this.startOf(line)
  }

  beginNotes(): void {
    this.#cellsFrom = undefined
  }

  /** What a block has read lacks the beginnings of its lines: quote marks, bullets, indents. `images` are in order. */
  inBlock(content: string, firstLine: number, images: readonly ShownImage[]): ShownImage[] {
    let line = firstLine - 1
    let start = 0
    let end = -1
    let move: number | undefined
    return images.flatMap(image => {
      // A line may have thousands of pictures: it is looked up once.
      while (end < image.from) {
        start = end + 1
        end = content.indexOf('\n', start)
        if (end < 0) end = content.length
        line++
        move = end < image.from ? undefined : this.#moveOfLine(content.slice(start, end), line)
      }
      return move === undefined ? [] : [moved(image, move - start)]
    })
  }

  /** How much further a line stands in the text than in what a block has read of it. */
  #moveOfLine(content: string, line: number): number | undefined {
    const read = content.trimEnd()
    const words = read.trimStart()
    const place = this.#text.slice(this.startOf(line), this.startOf(line + 1)).lastIndexOf(words)
    return place < 0 ? undefined : this.startOf(line) + place - (read.length - words.length)
  }

  /** A cell, or a note that stands inside of its paragraph. */
  inPart(content: string, images: readonly ShownImage[]): ShownImage[] {
    const isCell = this.#cellsFrom !== undefined
    const written = isCell ? content.replaceAll('|', '\\|') : `^[${content}]`
    const place = this.#text.indexOf(written, this.#cellsFrom)
    if (place < 0) return []
    if (!isCell) return images.map(image => moved(image, place + '^['.length))
    this.#cellsFrom = place + written.length
    return images.map(image => moved(image, place + content.slice(0, image.from).split('|').length - 1))
  }
}

function moved(image: ShownImage, by: number): ShownImage {
  return { ...image, from: image.from + by, to: image.to + by }
}
