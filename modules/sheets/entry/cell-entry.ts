// An entry in the making: what is typed into a cell or into the formula bar, the cells that a formula points at, and its end.

import { redo, undo } from '@codemirror/commands'
import { runScopeHandlers, type EditorView, type ViewUpdate } from '@codemirror/view'
import type { CellArea, RichRun } from '../../../main/xlsx/contract'
import { formatSheetQualifier } from '../../../main/xlsx/package'
import { formatOfText } from '../book/styles'
import type { SheetsEditor } from '../editor/sheets-editor'
import { editCells, type CellEdit } from '../model/edits/cells'
import type { Place } from '../model/steps'
import { Store, isOtherTextField, type Observed } from '../../editor'
import { marksOf, namedCells, referenceText, withNextMarks } from '../formula/references'
import { argumentSign, englishWriting, placeAsWritten } from '../formula/local-writing'
import { takesReference, type FormulaFault } from '../formula/tokens'
import { readFormula } from '../formula/written-formula'
import { areaOf, type Selection } from '../model/selection'
import type { Sheet } from '../model/workbook'
import { enteredCells } from './entered-cells'
import { MIRRORED, setText } from './entry-view'
import { formatSelected, runsOf, selectedFormat, showRuns, type PartFormat } from './partial-formats'
import { withEqualsSign } from './signed-formula'
import { sourceText } from './source-text'
import { TEXT_FORMAT, type TypingRules } from './typed-value'

export interface EntryState {
  isOpen: boolean
  /** Begun by typing: the arrows end the entry, or point at cells. */
  isTyped: boolean
  /** The field that has the keys. */
  place: 'cell' | 'bar'
  text: string
  caret: number
  fault: { fault: FormulaFault; at: number } | undefined
  /** Why the cell does not take the entry. */
  refusal: EntryRefusal | undefined
  /** The part of the text that a click or an arrow writes anew. */
  pointing: Pointing | undefined
}

interface Pointing {
  from: number
  to: number
  sheetId: string
  /** The corner that stays while the other is moved. */
  anchor: Place
  area: CellArea
}

export interface EntryRefusal {
  text: string
  /** What makes it possible: the entry goes on afterwards. */
  remedy?: { words: string; run: () => void }
}

/** What may be said against an entry before it counts. */
export type EntryCheck = (edits: readonly CellEdit[]) => EntryRefusal | undefined

const CLOSED: EntryState = {
  isOpen: false,
  isTyped: false,
  place: 'cell',
  text: '',
  caret: 0,
  fault: undefined,
  refusal: undefined,
  pointing: undefined,
}

interface Home {
  sheetId: string
  selection: Selection
}

export class CellEntry implements Observed<EntryState> {
  readonly store = new Store<EntryState>(CLOSED)
  readonly #editor: SheetsEditor
  readonly #rules: () => TypingRules
  readonly #views: { cell?: EditorView; bar?: EditorView } = {}
  /** Where it has begun: pointing may lead to other sheets. */
  #start: Home & Pick<Sheet, 'rows' | 'columns'>
  #check: EntryCheck = () => undefined
  #entered: (edits: readonly CellEdit[]) => void = () => undefined
  /** The name of another sheet that is shown, before any of its cells is named. */
  #turned: { from: number; to: number } | undefined
  /** Keys that have waited are carried out, and their user writes in another field by now. */
  #isLeft = false

  constructor(editor: SheetsEditor, rules: () => TypingRules) {
    this.#editor = editor
    this.#rules = rules
    this.#start = this.#here()
  }

  get snapshot(): EntryState {
    return this.store.snapshot
  }

  subscribe(listener: () => void): () => void {
    return this.store.subscribe(listener)
  }

  get decimalSign(): string {
    return this.#rules().separators.decimal
  }

  /** Where the entry goes: to the same cell, also when rows have come or gone above it meanwhile. */
  get home(): Home {
    const { sheetId, selection, rows, columns } = this.#start
    const sheet = this.#editor.book.workbook.sheets.find(({ id }) => id === sheetId)
    if (!sheet || (sheet.rows === rows && sheet.columns === columns)) return { sheetId, selection }
    const rowNow = (row: number): number => sheet.rows.placeOf(rows.idAt(row)) ?? row
    const columnNow = (column: number): number => sheet.columns.placeOf(columns.idAt(column)) ?? column
    const { active, ranges } = selection
    return {
      sheetId,
      selection: {
        active: { row: rowNow(active.row), column: columnNow(active.column) },
        ranges: ranges.map(area => ({
          startRow: rowNow(area.startRow),
          startColumn: columnNow(area.startColumn),
          endRow: rowNow(area.endRow),
          endColumn: columnNow(area.endColumn),
        })),
      },
    }
  }

  /** The field over the cell has the keys also while nothing is typed: so input methods and copying work. */
  attach(place: 'cell' | 'bar', view: EditorView | undefined): void {
    this.#views[place] = view
    if (view && place === 'bar') this.#showSource()
  }

  set check(check: EntryCheck) {
    this.#check = check
  }

  /** Hears of every entry that has ended. */
  set entered(entered: (edits: readonly CellEdit[]) => void) {
    this.#entered = entered
  }

  focus(): void {
    this.#focus(this.#views.cell)
  }

  /** What keys do that were pressed here a while ago. It leaves the keyboard to the field in which their user writes since. */
  catchUp(press: () => void): void {
    this.#isLeft = !this.hasKeys && isOtherTextField(document.activeElement)
    try {
      press()
    } finally {
      this.#isLeft = false
    }
  }

  /** Also while another tab is in front. */
  get hasKeys(): boolean {
    return this.#all.some(view => view.dom.contains(document.activeElement))
  }

  /** Opens the cell with what it holds, or with another text. */
  open(text?: string, place: 'cell' | 'bar' = 'cell'): void {
    if (this.snapshot.isOpen) return
    this.#begin(false)
    const { text: source, runs } = this.#source()
    for (const view of this.#all) {
      setText(view, text ?? source)
      if (runs && text === undefined) showRuns(view, runs)
    }
    this.#follow(this.#views[place])
    this.#focus(this.#views[place])
  }

  /** Heard from both fields. */
  updated(view: EditorView, update: ViewUpdate): void {
    const isOwn = !update.transactions.some(transaction => transaction.annotation(MIRRORED))
    if (!isOwn) return
    if (update.docChanged || update.selectionSet) this.#turned = undefined
    if (update.docChanged) {
      const other = view === this.#views.cell ? this.#views.bar : this.#views.cell
      if (!this.snapshot.isOpen) {
        this.#begin(view === this.#views.cell)
        if (other) setText(other, view.state.doc.toString())
      } else other?.dispatch({ changes: update.changes, annotations: MIRRORED.of(true) })
      this.store.change({ fault: undefined, refusal: undefined, pointing: undefined })
    }
    if (!this.snapshot.isOpen) return
    if (update.selectionSet && !update.docChanged) this.store.change({ pointing: undefined })
    this.#follow(view)
  }

  /** True when the entry has ended. A faulty formula stays, with the caret at its fault. `move` tells where to go on. */
  commit(move?: (from: Selection) => Selection, { isForAll = false } = {}): boolean {
    if (!this.snapshot.isOpen) return true
    const { sheetId, selection } = this.home
    const text = this.#text()
    const isUnchanged = text === this.#source().text && !isForAll && !this.#runs()
    const rules = this.#rules()
    const { decimal } = rules.separators
    const { formula, fault } = this.#formulaIn(text, isUnchanged)
    if (fault) {
      this.store.change({ fault })
      this.#active?.dispatch({ selection: { anchor: placeAsWritten(text, decimal, fault.at) }, annotations: MIRRORED.of(true) })
      this.#focus(this.#active)
      return false
    }
    // What is said against it is said of the sheet that is shown.
    if (sheetId !== this.#editor.snapshot.sheetId) this.#editor.showSheet(sheetId, selection)
    const next = move?.(selection) ?? selection
    if (isUnchanged) this.#end(sheetId, next)
    else {
      const edits = enteredCells(this.#editor.book, this.home, { text: formula ?? text, runs: this.#runs(), rules, isForAll })
      const refusal = this.#check(edits)
      if (refusal) {
        this.store.change({ refusal })
        this.#focus(this.#active)
        return false
      }
      this.#close()
      this.#editor.edit(workbook => editCells(workbook, sheetId, edits), { sheetId, selection: next })
      this.#editor.reveal(next.active)
      this.#entered(edits)
    }
    return true
  }

  /** Whether the cell would hold another text if the entry ended now. */
  get isChange(): boolean {
    const { sheetId } = this.home
    // Somebody else may have deleted its sheet.
    const isThere = this.#editor.book.workbook.sheets.some(({ id }) => id === sheetId)
    return this.snapshot.isOpen && isThere && this.#text() !== this.#source().text
  }

  /** What the entry would write if it ended now. A formula that nobody has finished is the text that it is by now. */
  get unfinished(): { sheetId: string; edits: CellEdit[] } | undefined {
    if (!this.isChange) return undefined
    const text = this.#text()
    const { formula, fault } = this.#formulaIn(text)
    const entered = { text: fault ? `'${text}` : (formula ?? text), runs: this.#runs(), rules: this.#rules(), isForAll: false }
    return { sheetId: this.home.sheetId, edits: enteredCells(this.#editor.book, this.home, entered) }
  }

  cancel(): void {
    if (this.snapshot.isOpen) this.#end(this.home.sheetId, this.home.selection)
  }

  /** Takes back what was last done to the text. */
  undo(): void {
    if (this.#active) undo(this.#active)
  }

  redo(): void {
    if (this.#active) redo(this.#active)
  }

  /** As if it were typed. */
  insert(text: string): void {
    const view = this.#active
    if (!view) return
    view.dispatch(view.state.replaceSelection(text))
    this.#focus(view)
  }

  /** What the key does in a text, such as deleting the letter before the caret. */
  edit(event: KeyboardEvent): void {
    if (this.#active) runScopeHandlers(this.#active, event, 'editor')
  }

  /** Writes `text` over a part of the entry, and puts the caret behind it or where it says. */
  replace(from: number, to: number, text: string, caret = from + text.length): void {
    const view = this.#active
    view?.dispatch({ changes: { from, to, insert: text }, selection: { anchor: caret } })
    this.#focus(view)
  }

  /** Whether a click on a cell writes a reference. */
  get canPoint(): boolean {
    const { isOpen, text, caret, pointing } = this.snapshot
    return isOpen && (pointing !== undefined || this.#turned !== undefined || text === '+' || takesReference(text, caret))
  }

  /** Another sheet is shown: who types its cells instead of pointing at them means those too. */
  turnToShown(): void {
    const { caret, pointing, text } = this.snapshot
    if (!this.canPoint || pointing || text === '+') return
    const { book, snapshot } = this.#editor
    const name = snapshot.sheetId === this.home.sheetId ? '' : `${formatSheetQualifier(book.sheet(snapshot.sheetId).name)}!`
    const { from, to } = this.#turned ?? { from: caret, to: caret }
    this.replace(from, to, name)
    if (name) this.#turned = { from, to: from + name.length }
  }

  /** A click, or the first cell of a drag. */
  point(place: Place, area = areaOf(place, place)): void {
    if (this.snapshot.text === '+') this.replace(0, 1, '=+')
    const { caret, pointing } = this.snapshot
    const { from, to } = pointing ?? this.#turned ?? { from: caret, to: caret }
    this.#writePointed({
      from,
      to,
      sheetId: this.#editor.snapshot.sheetId,
      anchor: place,
      area,
    })
  }

  /** One more, after a separator. */
  pointAlso(place: Place): void {
    const { pointing } = this.snapshot
    if (pointing) this.replace(pointing.to, pointing.to, argumentSign(this.#rules().separators.decimal))
    this.point(place)
  }

  extendPointed(place: Place): void {
    const { pointing } = this.snapshot
    if (pointing) this.#writePointed({ ...pointing, area: areaOf(pointing.anchor, place) })
  }

  /** Another area for a reference that stands in the text: its frame was dragged. */
  changeReference(index: number, area: CellArea): void {
    const named = namedCells(this.snapshot.text)[index]
    if (!named) return
    const marks = marksOf(this.snapshot.text.slice(named.from, named.to))
    this.replace(named.from, named.to, referenceText(area, named.sheetName, marks))
  }

  cycleMarks(): void {
    const { text, caret } = this.snapshot
    const named = namedCells(text).find(({ from, to }) => caret >= from && caret <= to)
    if (named) this.replace(named.from, named.to, withNextMarks(text, named))
  }

  /** False when no part of the text is selected. */
  formatPart(format: (now: PartFormat) => PartFormat): boolean {
    const view = this.#active
    if (!this.snapshot.isOpen || !view || this.snapshot.text.startsWith('=')) return false
    const base = formatOfText(this.#cell().style)
    const isFormatted = formatSelected(view, format(selectedFormat(view.state) ?? base), base)
    if (isFormatted) this.store.change({ fault: undefined })
    return isFormatted
  }

  /** The formula bar shows what the active cell holds. */
  showSelected(): void {
    if (!this.snapshot.isOpen) this.#showSource()
  }

  get #all(): EditorView[] {
    return [this.#views.cell, this.#views.bar].filter(view => view !== undefined)
  }

  /** The field that has the focus, or had it last. */
  get #active(): EditorView | undefined {
    return this.#views.bar?.hasFocus ? this.#views.bar : this.#views.cell
  }

  #focus(view: EditorView | undefined): void {
    if (!this.#isLeft) view?.focus()
  }

  #begin(isTyped: boolean): void {
    this.#editor.calculation.prepare()
    this.#start = this.#here()
    this.#turned = undefined
    this.store.change({ ...CLOSED, isOpen: true, isTyped })
    this.#editor.selectDrawing(undefined)
  }

  #here(): Home & Pick<Sheet, 'rows' | 'columns'> {
    const { sheet, snapshot } = this.#editor
    const { sheetId, selection } = snapshot
    return { sheetId, selection, rows: sheet.rows, columns: sheet.columns }
  }

  #follow(view: EditorView | undefined): void {
    const place = view === this.#views.bar ? 'bar' : 'cell'
    if (view) this.store.change({ place, text: view.state.doc.toString(), caret: view.state.selection.main.head })
  }

  #text(): string {
    return (this.#views.cell ?? this.#views.bar)?.state.doc.toString() ?? ''
  }

  /** `isAsStored`: the text is the cell's own, and a sign before it makes no formula of it. */
  #formulaIn(text: string, isAsStored = false): Partial<ReturnType<typeof readFormula>> {
    const rules = this.#rules()
    const { book } = this.#editor
    const { sheetId, selection } = this.home
    const isForTexts = this.#cell().style.numberFormat === TEXT_FORMAT
    const written = isAsStored || isForTexts ? text : withEqualsSign(text, rules)
    if (!written.startsWith('=') || written.length === 1) return {}
    return readFormula(englishWriting(written, rules.separators.decimal), book, book.sheet(sheetId), selection.active)
  }

  #runs(): RichRun[] | undefined {
    const view = this.#active
    return view && runsOf(view.state)
  }

  #writePointed(pointing: Pointing): void {
    const { book } = this.#editor
    const sheetName = pointing.sheetId === this.home.sheetId ? undefined : book.sheet(pointing.sheetId).name
    const text = referenceText(pointing.area, sheetName)
    this.replace(pointing.from, pointing.to, text)
    this.store.change({ pointing: { ...pointing, to: pointing.from + text.length } })
  }

  #cell() {
    const { sheetId, selection } = this.home
    return this.#editor.book.cell(this.#editor.book.sheet(sheetId), selection.active)
  }

  #source(): { text: string; runs?: readonly RichRun[] } {
    const { book } = this.#editor
    const { sheetId, selection } = this.home
    const cell = this.#cell()
    return {
      text: sourceText(cell, selection.active, book, book.sheet(sheetId), this.#rules()),
      ...(cell.rich && !cell.formula && { runs: cell.rich }),
    }
  }

  #end(sheetId: string, selection: Selection): void {
    this.#close()
    if (sheetId !== this.#editor.snapshot.sheetId) this.#editor.showSheet(sheetId, selection)
    else this.#editor.select(selection)
    this.#showSource()
  }

  #close(): void {
    this.store.change(CLOSED)
    if (this.#views.cell) setText(this.#views.cell, '')
    this.focus()
  }

  #showSource(): void {
    this.#start = this.#here()
    const { bar } = this.#views
    const { text, runs } = this.#source()
    if (!bar || (bar.state.doc.toString() === text && !runs)) return
    setText(bar, text, 0)
    if (runs) showRuns(bar, runs)
  }
}
