// The fields of a form as real ones, over their pictures: they are filled by mouse and keyboard, without a tool.

import { useEffect, useState, type ChangeEvent } from 'react'
import { ownEntry } from '../../../common'
import type { PdfFormValue } from '../../../main/pdf/edit/channels'
import { useStrings } from '../../../page/strings'
import { useStore } from '../../editor'
import type { FormField } from '../engine/messages'
import { chosenIn, isSigned, isTicked, shownIn, valueIn } from '../marking/filled-field'
import { PDF_STRINGS } from '../strings'
import type { PdfDesk } from '../desk/desk'
import { beforeChange } from '../desk/before-change'
import { fillIn } from '../desk/fill-in'
import { PAGE_FONT } from '../drawings/text-size'
import { signField } from '../signing/sign'

/** Beside a field that takes other words than those that it offers. */
const ARROW_PX = 20
/** In points, as forms are usually filled in. */
const TEXT_PT = 11

interface PageFieldsProps {
  desk: PdfDesk
  index: number
  /** In CSS pixels for each point. */
  scale: number
}

export function PageFields({ desk, index, scale }: PageFieldsProps) {
  const { api, reader, pdf } = desk
  const [fields, setFields] = useState<readonly FormField[]>([])
  const [limits, setLimits] = useState<Readonly<Record<string, number>>>({})
  useEffect(() => {
    const ending = new AbortController()
    reader.ask<'readFields'>({ do: 'readFields', page: index }, 1, ending.signal).then(
      found => ending.signal.aborted || setFields(found),
      error => console.error(`The fields of page ${index + 1} could not be read.`, error),
    )
    return () => ending.abort()
  }, [reader, index])
  // The limits are asked for only when a field of this page is shared, as the others do not look
  // at them. Until they arrive, or where none is listed for the name, the field keeps its own
  // maxLength.
  const hasShared = fields.some(({ isShared }) => isShared)
  useEffect(() => {
    if (hasShared) api.listFieldLimits().then(setLimits, error => console.error('The limits of the fields could not be read.', error))
  }, [api, hasShared])
  // Stands after the hooks, since React needs them to run in the same order on each render.
  if (pdf.isProtected) return null
  return fields.map((found, at) => {
    const limit = found.isShared ? ownEntry(limits, found.name) : undefined
    const field = limit === undefined ? found : { ...found, maxLength: limit }
    if (field.kind === 'signature') return <EmptySignature key={at} desk={desk} page={index} field={field} scale={scale} />
    // A read-only field is left to the page's picture. A total is the exception, since its value
    // may change while others are filled in.
    return (!field.isReadOnly || field.total) && <Field key={at} desk={desk} field={field} scale={scale} />
  })
}

/** Waits for a signature: the one in hand, or one that is chosen now. */
function EmptySignature({ desk, page, field, scale }: { desk: PdfDesk; page: number; field: FormField; scale: number }) {
  const t = useStrings(PDF_STRINGS)
  const { marking, view } = desk
  const isPlacing = useStore(view, ({ tool }) => tool === 'place')
  const hasSignature = useStore(marking.store, ({ changes }) => isSigned(changes, field))
  if (hasSignature) return null
  // From points to CSS pixels. At scale 2 a box of [10, 20, 60, 40] gives a button at 20, 40 that
  // is 100 wide and 40 high, with letters of 14 px, as half its height would be more.
  const [left, top, right, bottom] = field.box.map(length => length * scale) as [number, number, number, number]
  return (
    <button
      type="button"
      className="pdf-signature-field"
      data-lit={isPlacing ? '' : undefined}
      aria-label={t('signHere')}
      style={{ left, top, width: right - left, height: bottom - top, fontSize: Math.min(14, (bottom - top) * 0.5) }}
      onClick={() => (isPlacing ? signField(desk, { page, field }) : view.change({ dialog: 'sign', signatureField: { page, field } }))}
    >
      {t('signHere')}
    </button>
  )
}

function Field({ desk, field, scale }: { desk: PdfDesk; field: FormField; scale: number }) {
  const { name, label, kind, box, options, hasLines, maxLength, isReadOnly, align, chosen } = field
  // Looked up by name, so that fields which share one show the same change.
  const entry = useStore(desk.marking.store, state => ownEntry(state.changes.fields, name))
  const [left, top, right, bottom] = box.map(length => length * scale) as [number, number, number, number]
  const height = bottom - top
  const wantedSize = (field.sizePt ?? Infinity) * scale
  // As the saved field shows it.
  const most = hasLines ? Math.max(2 * TEXT_PT * scale, height / 2) : height
  const fontSize = wantedSize <= most ? wantedSize : Math.min(TEXT_PT * scale, height * 0.75)
  const style = { left, top, width: right - left, height, fontSize, fontFamily: PAGE_FONT, textAlign: align }
  // Typing, ticking and choosing all end here. The inputs keep no value of their own: what they
  // show is worked out from the saved field and its entry in the store, so a value that does not
  // get there is not shown either.
  const fill = (value: PdfFormValue): void => beforeChange(desk, () => void fillIn(desk, value))
  const shared = { className: 'pdf-field', 'aria-label': kind === 'radio' ? `${label}: ${options.join()}` : label, style }
  if (kind === 'checkbox') {
    const [option = ''] = options
    const tick = (checked: boolean): void => fill({ kind, name, checked, value: option })
    return <input {...shared} type="checkbox" checked={isTicked(field, entry)} onChange={event => tick(event.target.checked)} />
  }
  if (kind === 'radio') {
    // Buttons of one name share an entry, and the option in it tells which of them was picked.
    const [option = ''] = options
    return (
      <input {...shared} type="radio" name={name} checked={isTicked(field, entry)} onChange={() => fill({ kind, name, value: option })} />
    )
  }
  // Without a value of its own, an item would lose the blanks at its ends.
  const offered = options.map((option, at) => (
    <option key={at} value={option}>
      {option}
    </option>
  ))
  // Stands before the other case for choices: such a field may hold several values and sends them
  // as a list, where the other sends a single one. An empty list of chosen values still leads
  // here.
  if (chosen) {
    const choose = ({ selectedOptions }: HTMLSelectElement): void =>
      fill({ kind: 'choice', name, values: Array.from(selectedOptions, option => option.value) })
    return (
      <select {...shared} multiple value={[...chosenIn(field, entry)]} onChange={event => choose(event.target)}>
        {offered}
      </select>
    )
  }
  if (kind === 'choice') {
    const value = valueIn(field, entry)
    const choose = ({ target }: ChangeEvent<HTMLInputElement | HTMLSelectElement>): void => fill({ kind, name, value: target.value })
    // A select can show only a value that is among its items, so in one that drops down a value
    // that is not offered gets an item of its own.
    const items = (
      <>
        {!hasLines && !options.includes(value) && <option value={value}>{value}</option>}
        {offered}
      </>
    )
    if (field.takesOthers) {
      // The input and the arrow share the field's box: of 200 by 16 px the select takes 16 px at
      // the right and leaves 184 to the input. Both call `choose`, so typed and picked words are
      // filled in alike.
      const width = Math.min(height, ARROW_PX)
      return (
        <>
          <input {...shared} style={{ ...style, width: right - left - width }} value={value} onChange={choose} />
          <select {...shared} data-bare tabIndex={-1} style={{ ...style, left: right - width, width }} value={value} onChange={choose}>
            {items}
          </select>
        </>
      )
    }
    // A size of 1 drops down, a larger one is a list. The extra row keeps a list with a single
    // option at 2, so that it stays a list.
    return (
      <select {...shared} size={hasLines ? options.length + 1 : 1} value={value} onChange={choose}>
        {items}
      </select>
    )
  }
  // Until a total changes, the page shows it.
  if (isReadOnly && !entry) return null
  // Both elements take the same props, so one tag serves them. A total with an entry gets here
  // too: it can be read, but not typed into or reached with the Tab key.
  const Text = hasLines ? 'textarea' : 'input'
  return (
    <Text
      {...shared}
      readOnly={isReadOnly}
      tabIndex={isReadOnly ? -1 : undefined}
      maxLength={maxLength}
      value={shownIn(field, entry)}
      onChange={event => fill({ kind: 'text', name, value: event.target.value })}
    />
  )
}
