// What a cell tells when the pointer rests on it: its note, where it leads, and what its error means.

import { useEffect, useState } from 'react'
import type { Texts } from '../../../page/strings'
import { useStrings } from '../../../page/strings'
import { linkAt, linkFormulaAt } from '../formula/links'
import { errorSource } from '../formula/error-source'
import { errorWords } from '../formula/error-words'
import { referenceText } from '../formula/references'
import type { Place } from '../model/steps'
import { areaOf } from '../model/selection'
import { SHEETS_STRINGS, type SheetsKey } from '../strings'
import type { Desk } from '../desk/desk'
import './cell-tip.css'

/**
 * Milliseconds from mounting until the tip may show.
 */
const REST_MS = 350

/**
 * Draws nothing until the pointer has rested, and nothing when the cell has nothing to tell. The
 * hooks stand before the early return, because React needs them in the same order at each render.
 */
export function CellTip({ desk, place }: { desk: Desk; place: Place }) {
  const t = useStrings(SHEETS_STRINGS)
  const [isResting, setResting] = useState(false)
  useEffect(() => {
    const timer = setTimeout(() => setResting(true), REST_MS)
    // A tip removed before its time is up must not set its state any more.
    return () => clearTimeout(timer)
  }, [])
  const grid = desk.place?.grid
  // The address is asked for only after the rest, so a pointer that merely passes over cells
  // starts no calculation.
  const address = useAddress(desk, place, isResting)
  const lines = isResting ? tipLines(desk, place, address, t) : []
  if (!grid || lines.length === 0) return null
  const { x, y, width } = grid.layout.boxOf(areaOf(place, place))
  // In the right half the tip goes to the left of the cell. In a grid 1000 wide, a cell at x 600
  // gets a tip that ends 6 pixels before it, and a cell at x 100 with width 80 gets one that
  // starts at 186.
  const isNearEnd = x > grid.layout.options.width / 2
  return (
    <div
      className="cell-tip"
      role="tooltip"
      style={isNearEnd ? { insetBlockStart: y, right: grid.root.clientWidth - x + 6 } : { insetBlockStart: y, left: x + width + 6 }}
    >
      {lines.map(({ title, text }) => (
        <p key={text}>
          {title && <b>{title}</b>}
          {text}
        </p>
      ))}
    </div>
  )
}

/** Where a formula leads. It may make the address of other cells' words, which go there with a click. Empty until it is calculated. */
function useAddress({ editor }: Desk, place: Place, isAsked: boolean): string {
  const [address, setAddress] = useState('')
  const { book, sheet, calculation } = editor
  // Undefined when no formula makes the link, and then the effect below asks for nothing.
  const formula = linkFormulaAt(book, sheet, place)
  useEffect(() => {
    if (formula === undefined || !isAsked) return
    // Each run of the effect has its own flag. An answer that arrives after the formula or the row
    // has changed, or after the tip is gone, is dropped instead of replacing the newer address.
    let isWanted = true
    void calculation.ask({ sheetId: sheet.id, row: place.row, formula }).then(result => isWanted && setAddress(String(result ?? '')))
    return () => void (isWanted = false)
  }, [calculation, sheet.id, place.row, formula, isAsked])
  return address
}

function tipLines({ editor }: Desk, place: Place, address: string, t: Texts<SheetsKey>): { title?: string; text: string }[] {
  const { book, sheet } = editor
  const notes = book.feature(sheet, 'notes').filter(({ row, column }) => row === place.row && column === place.column)
  // Three cases come out of this: undefined is no link, an empty text is a link whose address is
  // not calculated yet, and any other text is the address. The second still shows the hint to
  // follow the link, only without a title.
  const link = linkAt(book, sheet, place) ?? (linkFormulaAt(book, sheet, place) && address)
  const { value, formula: entered } = book.cell(sheet, place)
  const error = errorWords(value)
  // The order here is the order on the screen. Each part adds an empty list when it has nothing to
  // say, so a plain cell gives no lines and no tip.
  return [
    // Many programs begin a note with the name of its author.
    ...notes.map(({ author, text, conversation }) =>
      conversation !== undefined || text.startsWith(author) ? { text: conversation ?? text } : { title: author, text },
    ),
    ...(link === undefined ? [] : [{ ...(link && { title: link.replace(/^#/, '') }), text: t('followLink') }]),
    ...(entered ? otherWorkbooks(book, book.formula(sheet, entered)).map(text => ({ text })) : []),
    ...(editor.calculation.keptIn(sheet)?.(place) ? [{ text: t('keptResult') }] : []),
    ...(editor.calculation.isUnsure(sheet, place) ? [{ text: t('unsureResult') }] : []),
    ...(error === undefined ? [] : [{ text: `${t(error)} ${sourceWords(editor, place, t)}`.trim() }]),
  ]
}

/** The files that a formula calls by numbers alone. */
function otherWorkbooks({ file }: Desk['editor']['book'], formula: string): string[] {
  // The set names a file once however often the formula calls it: `[2]A!A1+[2]A!B1+[1]A!A1` gives
  // 2 and 1, in the order of their first use.
  const numbers = new Set(Array.from(formula.matchAll(/\[(\d+)\]/g), ([, number]) => Number(number)))
  return Array.from(numbers).flatMap(number => {
    // The numbers in formulas count from 1, the list from 0. A number with no entry in the list
    // adds no line.
    const place = file.record.otherWorkbooks?.[number - 1]
    return place ? `[${number}] ${place}` : []
  })
}

/** Which other cell the error comes from. */
function sourceWords({ book, sheet }: Desk['editor'], place: Place, t: Texts<SheetsKey>): string {
  const source = errorSource(book, sheet, place)
  // An error that arises in the cell itself needs no source. The caller trims the blank that is
  // then left over.
  if (source.sheet === sheet && source.place.row === place.row && source.place.column === place.column) return ''
  // The sheet's name is given only when the source lies on another sheet.
  return t('errorFrom', { cell: referenceText(areaOf(source.place, source.place), source.sheet === sheet ? undefined : source.sheet.name) })
}
