// The list of a folder in the file dialogs. Only the rows in sight exist, so a folder with a hundred thousand files opens as
// quickly as a small one.

import { drawing, element } from './elements'
import { extensionOf } from './file-extensions'
import { rowDrawer, type FileRow } from './file-row'
import { ownTexts } from './language'
import { createTypedName } from './typed-name'

export interface FileRowsOptions {
  isMultiple: boolean
  /** Double click or Enter. */
  open: (rows: readonly FileRow[]) => void
  selectionChanged: () => void
  /** By the user, in the list. */
  picked: (rows: readonly FileRow[]) => void
  /** Takes a letter that is typed in the list. Without it letters lead to a row. */
  takeLetter?: () => void
}

export interface FileRows {
  readonly element: HTMLElement
  /** A line in place of rows when there are none. The selection stays with the rows that are still there. */
  show(rows: readonly FileRow[], line: string): void
  /** Rows whose size and date have not been asked for, at most this many; those in sight come first. */
  withoutDetails(most: number): readonly FileRow[]
  /** Some rows have got their sizes and dates. */
  refresh(): void
  select(name: string): void
  /** The row that is meant by this name, or by its beginning. */
  find(typed: string, isBeginning: boolean): FileRow | undefined
  /** Handles a key that leads through the list. False for any other. */
  lead(event: KeyboardEvent): boolean
  readonly selected: readonly FileRow[]
  focus(): void
}

type Column = 'name' | 'size' | 'modified'

const ROW_HEIGHT = 28
/** Rows that are made beyond both edges, so that quick scrolling shows no gaps. */
const SPARE_ROWS = 12

const DOWN = 'M5 6.5L8 9.5l3-3'
const UP = 'M5 9.5L8 6.5l3 3'

export function createFileRows({ isMultiple, open, selectionChanged, picked, takeLetter }: FileRowsOptions): FileRows {
  const texts = ownTexts()
  const byName = new Intl.Collator(texts.language, { numeric: true, sensitivity: 'base' })
  const drawRow = rowDrawer()

  let rows: readonly FileRow[] = []
  let column: Column = 'name'
  let isDescending = false
  let selected = new Set<FileRow>()
  /** Where the keyboard is, and where a range began. */
  let active: FileRow | undefined
  let anchor: FileRow | undefined
  const typedName = createTypedName()

  const titles = (['name', 'size', 'modified'] as const).map(name => {
    const title = element('button', { type: 'button', className: `file-${name}` }, texts[name])
    title.addEventListener('click', () => {
      isDescending = column === name && !isDescending
      column = name
      sort()
      draw()
    })
    return [name, title] as const
  })
  const sheet = element('div', { className: 'file-sheet' })
  const line = element('p', { className: 'file-line', 'aria-live': 'polite' })
  const list = element(
    'div',
    { className: 'file-list', role: 'listbox', tabIndex: 0, 'aria-label': texts.folder, 'aria-multiselectable': isMultiple && 'true' },
    sheet,
  )
  const whole = element(
    'div',
    { className: 'file-rows' },
    element('div', { className: 'file-titles' }, ...titles.map(([, title]) => title)),
    list,
    line,
  )

  function sort(): void {
    const order = isDescending ? -1 : 1
    const compare = (a: FileRow, b: FileRow): number =>
      Number(b.isFolder) - Number(a.isFolder) ||
      order * (column === 'name' ? 0 : (a[column] ?? 0) - (b[column] ?? 0)) ||
      (column === 'name' ? order : 1) * byName.compare(a.name, b.name)
    rows = rows.toSorted(compare)
  }

  function draw(): void {
    for (const [name, title] of titles) {
      title.replaceChildren(texts[name], ...(name === column ? [drawing(isDescending ? DOWN : UP)] : []))
      title.setAttribute('aria-pressed', String(name === column))
    }
    sheet.style.height = `${rows.length * ROW_HEIGHT}px`
    const [from, to] = rowsInSight()
    const drawn = rows.slice(from, to).map((row, at) => {
      const index = from + at
      const line = drawRow(row, { isActive: row === active, isSelected: selected.has(row), index, count: rows.length })
      line.style.top = `${index * ROW_HEIGHT}px`
      return line
    })
    sheet.replaceChildren(...drawn)
    if (active) list.setAttribute('aria-activedescendant', `file-${rows.indexOf(active)}`)
    else list.removeAttribute('aria-activedescendant')
  }

  const rowsInSight = (): [from: number, to: number] => [
    Math.max(0, Math.floor(list.scrollTop / ROW_HEIGHT) - SPARE_ROWS),
    Math.ceil((list.scrollTop + list.clientHeight) / ROW_HEIGHT) + SPARE_ROWS,
  ]

  function setSelection(next: Iterable<FileRow>, at: FileRow | undefined): void {
    selected = new Set(next)
    active = at
    if (at) reveal(rows.indexOf(at))
    draw()
    selectionChanged()
  }

  function choose(next: Iterable<FileRow>, at: FileRow | undefined): void {
    setSelection(next, at)
    picked(selectedInOrder())
  }

  const selectedInOrder = (): readonly FileRow[] => rows.filter(row => selected.has(row))

  function reveal(index: number): void {
    const top = index * ROW_HEIGHT
    if (top < list.scrollTop) list.scrollTop = top
    else if (top + ROW_HEIGHT > list.scrollTop + list.clientHeight) list.scrollTop = top + ROW_HEIGHT - list.clientHeight
  }

  function pick(row: FileRow, event: MouseEvent | KeyboardEvent): void {
    if (isMultiple && event.shiftKey && anchor) {
      const [from, to] = [rows.indexOf(anchor), rows.indexOf(row)].toSorted((a, b) => a - b)
      return choose(rows.slice(from, to! + 1), row)
    }
    anchor = row
    const isToggle = isMultiple && event instanceof MouseEvent && (event.ctrlKey || event.metaKey)
    if (isToggle) choose(selected.has(row) ? [...selected].filter(other => other !== row) : [...selected, row], row)
    else choose([row], row)
  }

  const rowAt = (event: MouseEvent): FileRow | undefined =>
    rows[Math.floor((event.clientY - sheet.getBoundingClientRect().top) / ROW_HEIGHT)]

  list.addEventListener('mousedown', event => {
    const row = rowAt(event)
    if (row) pick(row, event)
    else choose([], undefined)
  })
  // Rows are drawn anew after the first press, which takes the browser's own event for double clicks away.
  list.addEventListener('mouseup', event => {
    const row = event.detail === 2 && event.button === 0 ? rowAt(event) : undefined
    if (row) open([row])
  })
  list.addEventListener('scroll', draw, { passive: true })
  new ResizeObserver(draw).observe(list)

  function lead(event: KeyboardEvent): boolean {
    const at = active ? rows.indexOf(active) : -1
    const page = Math.max(1, Math.floor(list.clientHeight / ROW_HEIGHT) - 1)
    const targets: Record<string, number> = {
      ArrowDown: at + 1,
      ArrowUp: at < 0 ? rows.length - 1 : at - 1,
      PageDown: at + page,
      PageUp: at - page,
      Home: 0,
      End: rows.length - 1,
    }
    if (!(event.key in targets) || isCommand(event)) return false
    const row = rows[Math.max(0, Math.min(targets[event.key]!, rows.length - 1))]
    if (row) pick(row, event)
    return true
  }

  list.addEventListener('keydown', event => {
    const isLetter = /^.$/u.test(event.key) && !isCommand(event)
    // The field that has the keyboard then gets it.
    if (isLetter && takeLetter) return takeLetter()
    if (isLetter) pickByName(event.key)
    else if (event.key === 'Enter') open(selectedInOrder())
    else if (event.key === 'a' && isCommand(event) && isMultiple) choose(rows, active)
    else if (!lead(event)) return
    event.preventDefault()
    event.stopPropagation()
  })

  function pickByName(letter: string): void {
    const found = typedName.find(letter, rows, active ? rows.indexOf(active) : -1, ({ name }) => name)
    anchor = found
    // Enter must not open what was found for the first letters of another name.
    choose(found ? [found] : [], found)
  }

  return {
    element: whole,
    show: (shown, text) => {
      rows = shown
      sort()
      line.textContent = rows.length === 0 ? text : ''
      const kept = rows.filter(row => selected.has(row))
      if (active && !rows.includes(active)) {
        active = undefined
        list.scrollTop = 0
      }
      if (kept.length === selected.size) draw()
      else setSelection(kept, active)
    },
    withoutDetails: most => {
      const waiting = (some: readonly FileRow[]): readonly FileRow[] => some.filter(row => !row.isAsked).slice(0, most)
      const inSight = waiting(rows.slice(...rowsInSight()))
      return inSight.length > 0 ? inSight : waiting(rows)
    },
    refresh: () => {
      if (column !== 'name' && rows.every(row => row.isAsked)) sort()
      draw()
    },
    select: name => {
      const row = rows.find(other => other.name === name)
      anchor = row
      setSelection(row ? [row] : [], row)
    },
    find: (typed, isBeginning) => {
      const wanted = typed.toLowerCase()
      const named = (is: (name: string) => boolean): FileRow | undefined => rows.find(({ name }) => is(name.toLowerCase()))
      return (
        rows.find(({ name }) => name === typed) ??
        named(name => name === wanted) ??
        named(name => name === wanted + extensionOf(name)) ??
        (isBeginning ? named(name => name.startsWith(wanted)) : undefined)
      )
    },
    lead,
    get selected() {
      return selectedInOrder()
    },
    focus: () => list.focus(),
  }
}

function isCommand({ ctrlKey, metaKey, altKey }: KeyboardEvent): boolean {
  return ctrlKey || metaKey || altKey
}
