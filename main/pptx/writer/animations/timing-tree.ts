/*
 * Reads the text of a timing once into a flat list of elements, and answers questions about it by
 * position. Entries point to their parent and children by index in that list, so an entry is of
 * use only with the tree it came from. The text is never changed here.
 */
import { childEntries, intAttr, listElements, rawAttr, type ElementEntry } from '../../../office-graphics/markup'

/** The elements of a `p:timing`, with the places of their texts. */
export class TimingTree {
  readonly entries: readonly ElementEntry[]

  constructor(readonly xml: string) {
    this.entries = listElements(xml)
  }

  text({ from, to }: ElementEntry): string {
    return this.xml.slice(from, to)
  }

  tag({ from, contentFrom }: ElementEntry): string {
    return this.xml.slice(from, contentFrom)
  }

  attr(entry: ElementEntry | undefined, name: string): string | undefined {
    return entry && rawAttr(this.tag(entry), name)
  }

  /** New nodes count on from it. */
  highestId(): number {
    const ids = this.entries.map(entry => (entry.name === 'p:cTn' ? (intAttr(this.tag(entry), 'id') ?? 0) : 0))
    return ids.reduce((highest, id) => Math.max(highest, id), 0)
  }

  parent({ parent }: ElementEntry): ElementEntry | undefined {
    return this.entries[parent]
  }

  children(parent: ElementEntry | undefined): ElementEntry[] {
    return parent ? childEntries(this.entries, parent) : []
  }

  child(parent: ElementEntry | undefined, name: string): ElementEntry | undefined {
    return this.children(parent).find(child => child.name === name)
  }

  /** Everything below an element, in document order. */
  inside({ children: [first], to }: ElementEntry): readonly ElementEntry[] {
    if (first === undefined) return []
    // Descendants follow their first child without a gap, so the scan ends at the first entry that
    // starts at or behind the parent's end.
    let end = first
    while (end < this.entries.length && this.entries[end]!.from < to) end++
    return this.entries.slice(first, end)
  }
}
