// The numbers by which other clauses speak of a clause: "6.2(a)", where its own line only begins with "(a)".

import type { Node } from 'prosemirror-model'
import type { ListReference } from '../../../../main/docx'
import type { ShownDocument } from '../../records/messages'
import { listsIn, type BlockMarkers, type ListNumbers } from './list-numbers'

export class ClauseNumbers {
  readonly #numbers: ListNumbers
  readonly #numbering: ShownDocument['numbering']
  readonly #known = new WeakMap<BlockMarkers, BlockMarkers>()

  constructor(numbers: ListNumbers, numbering: ShownDocument['numbering']) {
    this.#numbers = numbers
    this.#numbering = numbering
  }

  /** The numbers of each block's list paragraphs; empty for bullets. The same object as long as no list has changed. */
  of(doc: Node): BlockMarkers {
    const markers = this.#numbers.of(doc)
    const known = this.#known.get(markers)
    if (known) return known
    const open = new Map<string, string[]>()
    const numbers = doc.children.map((block, index) =>
      markers[index]!.length === 0 ? [] : listsIn(block).map((list, item) => this.#numberOf(list, markers[index]![item] ?? '', open)),
    )
    this.#known.set(markers, numbers)
    return numbers
  }

  /** The number of the paragraph that holds a place; empty for one without. */
  at(doc: Node, place: number): string {
    return numberAt(this.of(doc), doc, place)
  }

  /** The same as its own line has it. */
  ownAt(doc: Node, place: number): string {
    return this.at(doc, place) && numberAt(this.#numbers.of(doc), doc, place).trim().replace(/\.$/, '')
  }

  /** `open` holds for each list the numbers of the levels above. */
  #numberOf({ numId, ilvl }: ListReference, marker: string, open: Map<string, string[]>): string {
    const definition = this.#numbering.get(numId)
    const level = definition?.levels.get(ilvl)
    if (!level || level.numFmt === 'bullet') return ''
    const list = definition!.abstractNumId
    const above = open.get(list) ?? []
    const own = marker.trim().replace(/\.$/, '')
    const saysAll = ilvl === 0 || Array.from(level.lvlText.matchAll(/%(\d)/g)).some(([, number]) => Number(number) <= ilvl)
    const before = above.slice(0, ilvl).findLast(Boolean) ?? ''
    // Paragraph 2 of Schedule 1 is none of Schedule 12.
    const number = saysAll ? own : `${before}${/\d$/.test(before) && /^\d/.test(own) ? ' ' : ''}${own}`
    open.set(list, [...Array.from({ length: ilvl }, (_, at) => above[at] ?? ''), number])
    return number
  }
}

function numberAt(numbers: BlockMarkers, doc: Node, place: number): string {
  const $place = doc.resolve(place)
  const index = $place.index(0)
  const here = numbers[index] ?? []
  const paragraph = $place.parent.isTextblock ? $place.parent : $place.nodeAfter
  if (here.length === 0 || !paragraph?.attrs.list) return ''
  if (doc.child(index) === paragraph) return here[0]!
  let before = 0
  doc.nodesBetween($place.posAtIndex(index, 0), place, (node, at) => {
    if (node.attrs.list && at + node.nodeSize <= place) before++
    return !node.isTextblock
  })
  return here[before] ?? ''
}
