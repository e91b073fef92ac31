// The elements of the file from which saved blocks are made, by the names that the page has for them.

import { settleRevisions, tablePartsOf, type DocBlock, type FinalBlock, type ParsedDocx } from '../../../main/docx'
import type { SavedBlock, Settlement, Source } from '../records/messages'
import { tableXmlOf } from './shown-document'

/** The texts of elements by their sources, each table read once, and without tracked changes that are settled. */
export class SourceElements {
  readonly document: ParsedDocx
  readonly #stories: readonly (readonly DocBlock[])[]
  readonly #settled: Settlement | undefined
  readonly #texts = new Map<Source, string>()
  readonly #firstParts: ReadonlySet<SavedBlock>
  readonly #repeated: ReadonlySet<Source>

  constructor(document: ParsedDocx, settled: Settlement | undefined, blocks: readonly SavedBlock[]) {
    this.#firstParts = firstPartsOf(blocks)
    this.#repeated = repeatedSources(blocks)
    this.document = document
    this.#stories = [...document.stories.values()]
    this.#settled = settled
  }

  /** Whether several blocks come from this one element. */
  isRepeated(source: Source): boolean {
    return this.#repeated.has(source)
  }

  /** The first of what was one element and is now several. */
  isFirstPart(block: SavedBlock): boolean {
    return this.#firstParts.has(block)
  }

  settle(xml: string): string {
    return this.#settled === undefined ? xml : settleRevisions(xml, this.#settled === 'accepted')
  }

  /** An element of the body or of a story as it is saved when nobody has changed it. */
  kept(source: Source): FinalBlock {
    const { docxIndex, originalXml } = this.block(source)
    const xml = this.settle(originalXml)
    return xml === originalXml ? { kind: 'original', docxIndex } : { kind: 'xml', xml, docxIndex }
  }

  block(source: Source): DocBlock {
    const [index, story] = source.split(':').toReversed()
    const block = (story === undefined ? this.document.blocks : this.#stories[Number(story)])?.[Number(index)]
    if (!block) throw new RangeError(`the document has no element ${source}`)
    return block
  }

  text(source: Source): string {
    const known = this.#texts.get(source)
    if (known !== undefined) return known
    const slash = source.lastIndexOf('/')
    if (slash < 0) {
      const block = this.block(source)
      const text = this.settle(tableXmlOf(block) ?? block.originalXml)
      this.#texts.set(source, text)
      return text
    }
    const parent = source.slice(0, slash)
    const xml = this.text(parent)
    tablePartsOf(xml).forEach(({ from, to }, index) => this.#texts.set(`${parent}/${index}`, xml.slice(from, to)))
    const text = this.#texts.get(source)
    if (text === undefined) throw new RangeError(`the document has no element ${source}`)
    return text
  }
}

function repeatedSources(blocks: readonly SavedBlock[]): ReadonlySet<Source> {
  const [known, repeated] = [new Set<Source>(), new Set<Source>()]
  for (const block of blocks) {
    if (!('source' in block) || block.source === undefined) continue
    ;(known.has(block.source) ? repeated : known).add(block.source)
  }
  return repeated
}

function firstPartsOf(blocks: readonly SavedBlock[]): ReadonlySet<SavedBlock> {
  const parts = new Map<Source, SavedBlock>()
  for (const block of blocks) {
    if (!('source' in block) || block.source === undefined) continue
    // One that is as it was still has everything.
    if (block.kind === 'kept' || !parts.has(block.source)) parts.set(block.source, block)
  }
  return new Set(parts.values())
}
