// Gradients, patterns, filters and clips stand apart in SVG, and are used by their names.

import { element } from './markup'

export class Definitions {
  readonly #markup: string[] = []

  /** The names of everything in a page must differ, so each drawing has a prefix of its own. */
  constructor(
    private readonly prefix: string,
    readonly isForPrint = false,
  ) {}

  /** Answers how attributes refer to it. */
  add(name: string, attributes: Record<string, string | number | undefined>, ...children: readonly string[]): string {
    const id = `${this.prefix}${this.#markup.length}`
    this.#markup.push(element(name, { id, ...attributes }, ...children))
    return `url(#${id})`
  }

  markup(): string {
    return this.#markup.length === 0 ? '' : element('defs', {}, ...this.#markup)
  }
}
