// What the word before the caret may become: functions, names and tables.

import type { SheetsEditor } from '../editor/sheets-editor'
import { namesOfCells } from '../formula/defined-names'
import { functionsBeginningWith } from '../formula/functions'
import { localFunction, localFunctionsBeginningWith } from '../formula/local-writing'
import { wordBefore } from '../formula/tokens'
import { Store, type Observed } from '../../editor'
import type { CellEntry } from './cell-entry'

export interface Suggestion {
  kind: 'function' | 'name'
  name: string
}

export interface CompletionState {
  /** Empty while the list is closed. */
  suggestions: readonly Suggestion[]
  marked: number
}

const CLOSED: CompletionState = { suggestions: [], marked: 0 }

/**
 * A change of isOpen, text or caret in the entry runs #suggest, which sets #start and the list
 * together. press and take then work from that pair, so the two must come from the same reading of
 * the text.
 */
export class Completion implements Observed<CompletionState> {
  readonly #store = new Store<CompletionState>(CLOSED)
  readonly #editor: SheetsEditor
  readonly #entry: CellEntry
  #start = 0

  constructor(editor: SheetsEditor, entry: CellEntry) {
    this.#editor = editor
    this.#entry = entry
    entry.store.watch(
      ({ isOpen, text, caret }) => ({ isOpen, text, caret }),
      () => this.#suggest(),
    )
  }

  get snapshot(): CompletionState {
    return this.#store.snapshot
  }

  subscribe(listener: () => void): () => void {
    return this.#store.subscribe(listener)
  }

  /** True for a key that belongs to the list. */
  press({ key, shiftKey }: KeyboardEvent): boolean {
    const { suggestions, marked } = this.snapshot
    // With a closed list even Tab and the arrows are refused here, so that the caller can give
    // them their usual meaning.
    if (suggestions.length === 0) return false
    const step = key === 'ArrowDown' ? 1 : key === 'ArrowUp' ? -1 : 0
    // The length is added before the remainder is taken, since -1 % 3 is -1 in JavaScript. With
    // three suggestions, ArrowUp from 0 gives (0 - 1 + 3) % 3 = 2, the last one.
    if (step !== 0) this.#store.change({ marked: (marked + step + suggestions.length) % suggestions.length })
    else if (key === 'Tab' && !shiftKey) this.take(marked)
    else if (key === 'Escape') this.#store.change(CLOSED)
    else return false
    return true
  }

  take(index: number): void {
    const suggestion = this.snapshot.suggestions[index]
    if (!suggestion) return
    const { text, caret } = this.#entry.snapshot
    // A bracket that already follows the caret is not written twice but stepped over. In "=SU(A1)"
    // with the caret at 3, taking SUM replaces 1 to 3 and passes 1 + 3 + 1 = 5, the place behind
    // the bracket.
    const hasBracket = text[caret] === '('
    const bracket = suggestion.kind === 'function' && !hasBracket ? '(' : ''
    const written = suggestion.name + bracket
    this.#entry.replace(this.#start, caret, written, this.#start + written.length + (hasBracket ? 1 : 0))
    this.#store.change(CLOSED)
  }

  #suggest(): void {
    const { isOpen, text, caret } = this.#entry.snapshot
    const found = isOpen ? wordBefore(text, caret) : undefined
    if (!found) {
      if (this.snapshot.suggestions.length > 0) this.#store.change(CLOSED)
      return
    }
    this.#start = found.from
    const local = localFunctionsBeginningWith(found.word)
    // An English name is left out when its local form is in the list already, or the same function
    // would be offered twice.
    const english = functionsBeginningWith(found.word).filter(name => !local.includes(localFunction(name)))
    const functions = [...local, ...english].map((name): Suggestion => ({ kind: 'function', name }))
    const isWritten = (name: string): boolean => name.toLowerCase() === found.word.toLowerCase()
    const names = this.#names(found.word)
    // A cell that is called like a function, such as "Rate", would become that with Tab.
    const isName = names.some(({ name }) => isWritten(name))
    // The mark goes back to the first line, because the old index could lie beyond the end of a
    // shorter list.
    this.#store.change({ suggestions: isName ? [] : [...names, ...functions], marked: 0 })
  }

  #names(start: string): Suggestion[] {
    return namesOfCells(this.#editor.book)
      .filter(name => name.toLowerCase().startsWith(start.toLowerCase()))
      .map(name => ({ kind: 'name', name }))
  }
}
