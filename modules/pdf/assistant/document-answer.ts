// What one answer does to the document. The user takes it back as one step, unless he has changed something himself in between.

import type { RunningAnswer } from '../../assistant'
import { hasChanges, type Changes } from '../marking/changes'
import { beforeChange } from '../desk/before-change'
import type { PdfDesk } from '../desk/desk'
import { arrangedPages } from '../desk/page-operations'

export class DocumentAnswer {
  /** The document's pages in the order in which the model knows them. */
  #known: readonly number[]
  /** As it hears of them with the next answer of a tool. */
  #told: readonly number[]
  /** The calls that the model gives at once. */
  #turn: RunningAnswer | undefined
  #before: Changes | undefined
  #after: Changes | undefined
  readonly #changed = new Set<number>()

  constructor(private readonly desk: PdfDesk) {
    this.#known = this.#told = this.#order()
  }

  /** The model hears the numbers of the pages. */
  tellPages(): void {
    this.#told = this.#order()
    this.#known = this.#told
  }

  /** The page that the model means by a number. */
  page(number: number): number {
    const page = this.#known[number - 1]
    if (page === undefined) throw new Error(`There is no page ${number}: the last one is ${this.#known.length}`)
    if (this.#order()[number - 1] === page) return page
    throw new Error(`Page ${number} has become another one since you were told of it, and nothing was done. Read the document again`)
  }

  numberOf(page: number): number {
    return this.#order().indexOf(page) + 1
  }

  begin(running: RunningAnswer): void {
    if (this.#turn === running) return
    this.#turn = running
    this.#known = this.#told
  }

  /** `pages` are those on which it is seen. */
  async change(pages: readonly number[], run: () => void | Promise<void>): Promise<void> {
    const { marking, pdf } = this.desk
    if (pdf.isProtected) throw new Error('The document is protected by a password: it can be read, but not changed')
    await this.#untilAgreed()
    if (marking.changes !== this.#after) this.#before = marking.beginStep()
    await run()
    marking.joinSince(this.#before!)
    this.#after = marking.changes
    for (const page of pages) this.#changed.add(page)
  }

  /** After pages were moved, the model counts them anew. */
  tellMoved(): void {
    this.#told = this.#order()
  }

  /** The numbers of the pages that it has changed. */
  end(): number[] {
    const numbers = this.#order().flatMap((page, at) => (this.#changed.has(page) ? at + 1 : []))
    this.#changed.clear()
    this.#before = undefined
    this.#after = undefined
    return numbers
  }

  #order(): number[] {
    return arrangedPages(this.desk).map(({ page }) => page)
  }

  /** Any change breaks the signatures of a document, so the user is asked before the first one. */
  async #untilAgreed(): Promise<void> {
    const { marking, pdf, view } = this.desk
    if (!pdf.isSigned || hasChanges(marking.changes)) return
    await new Promise<void>((resolve, reject) => {
      beforeChange(this.desk, resolve)
      const end = view.watch(
        ({ signedChange }) => signedChange,
        () => {
          end()
          // His consent comes right behind.
          setTimeout(() => reject(new Error('The document is signed, and the user does not want to break its signatures')))
        },
      )
    })
  }
}
