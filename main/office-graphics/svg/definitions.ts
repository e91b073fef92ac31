// Gradients, patterns, filters and clips stand apart in SVG, and are used by their names.

import { element, type Attributes } from './markup'

export class Definitions {
  readonly #markup: string[] = []
  #ids = 0

  /** The names of everything in a page must differ, so each drawing has a prefix of its own. */
  constructor(
    private readonly prefix: string,
    readonly isForPrint = false,
  ) {}

  /** Answers how attributes refer to it. */
  add(name: string, attributes: Attributes, ...children: readonly string[]): string {
    const id = this.newId()
    this.#markup.push(element(name, { id, ...attributes }, ...children))
    return `url(#${id})`
  }

  /** For what is drawn in its place, and shown elsewhere too. */
  newId(): string {
    // Apart, or the tenth name of "s_1" would be the first of "s_11".
    return `${this.prefix}_${this.#ids++}`
  }

  markup(): string {
    return this.#markup.length === 0 ? '' : element('defs', {}, ...this.#markup)
  }
}
