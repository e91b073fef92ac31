// The texts that cells share. They are often the largest part of a workbook, so each is read only when somebody asks for it.

import { withDefaultNamespace } from '../../../office-graphics/package'
import { ElementFinder } from '../../../office-graphics/markup'
import { mendedTexts } from './mended-texts'

export class SharedItems<T> {
  /** Texts are missing, or maybe others than they were. */
  readonly isDamaged: boolean
  readonly #xml: string
  readonly #read: (item: string) => T
  /** Where each begins and ends, in turn. */
  readonly #places: number[] = []
  readonly #items: T[] = []

  /** `read` gets the text of an `si` element. */
  constructor(xml: string, read: (item: string) => T) {
    const mended = mendedTexts(xml)
    this.isDamaged = mended !== xml
    // Some programs give every element a prefix.
    this.#xml = withDefaultNamespace(mended)
    this.#read = read
    for (const { from, to } of new ElementFinder(this.#xml).all('si')) this.#places.push(from, to)
  }

  get count(): number {
    return this.#places.length / 2
  }

  get(index: number): T | undefined {
    const from = this.#places[index * 2]
    if (from === undefined) return undefined
    return (this.#items[index] ??= this.#read(this.#xml.slice(from, this.#places[index * 2 + 1])))
  }
}
