// The four places of a pivot table. Fields are dragged between them, or moved and changed by their menus.

import { ChevronDown, GripVertical } from 'lucide-react'
import { useState, type DragEvent } from 'react'
import { useStrings, type Texts } from '../../../../page/strings'
import { MenuButton, PanelGroup } from '../../../../page/ui'
import { isDateFormat } from '../../book/styles'
import { SHEETS_STRINGS, type SheetsKey } from '../../strings'
import type { Desk } from '../../desk/desk'
import { changedAxisField, designFault, type AxisField, type PivotDesign, type PivotPlace } from '../../model/features/pivots/design'
import { FieldMenu, MeasureMenu, PLACES, nameOfMeasure } from './field-menus'
import { FilterDialog, NumberFormatDialog, StepsDialog } from './PivotDialogs'
import type { PivotPartProps } from './PivotFieldList'
import { isNumericField, withMovedField, withSourceField } from './source'

/** What the menu of a field asks for. */
type Asked = { kind: 'filter' | 'steps'; field: number } | { kind: 'format'; at: number }

/**
 * Where a drag began. The position is needed besides the field, because the values can hold one
 * field several times.
 */
interface Dragged {
  field: number
  from: PivotPlace
  at: number
}

/**
 * Draws the design as chips and turns drops and menu choices into new designs. Only the running
 * drag and the open dialog are kept here; everything else comes from the design.
 */
export function PivotLayout({ desk, design, table, onChange }: PivotPartProps & { desk: Desk }) {
  const t = useStrings(SHEETS_STRINGS)
  const [dragged, setDragged] = useState<Dragged>()
  const [asked, setAsked] = useState<Asked>()
  const { values } = design
  // Without at, withSourceField is left to choose the position. The base differs from the design
  // where a measure has been taken out beforehand.
  const place = (field: number, to: PivotPlace, at?: number, base = design): void => onChange(withSourceField(base, table, field, to, at))
  // Used for measures, with rest as the design without the one that moves. No target means that it
  // is simply removed.
  const move = (field: number, to: PivotPlace | undefined, rest: PivotDesign): void =>
    to ? place(field, to, undefined, rest) : onChange(rest)
  // Fields from an axis are handed to place as they are. A measure is first taken out by its
  // position, since its field number alone would not tell which of several is meant.
  const drop = (event: DragEvent, to: PivotPlace, at: number): void => {
    event.preventDefault()
    // Chips lie inside a section that takes drops too. Without this the section would handle the
    // same drop again, and put the field at its end.
    event.stopPropagation()
    setDragged(undefined)
    // Something else was dropped here, such as a text from another window.
    if (!dragged) return
    const { field, from, at: before } = dragged
    if (from !== 'values') return place(field, to, at)
    const rest = values.toSpliced(before, 1)
    // Taking the measure out moves those behind it forward by one, hence at - 1. With A, B, C,
    // dropping A on C means before 0 and at 2: the rest is B, C, and A goes in at 1, which gives
    // B, A, C. A calculated measure, whose field is -1, can only be moved among the values;
    // dropped elsewhere it changes nothing.
    if (to === 'values') onChange({ ...design, values: rest.toSpliced(at > before ? at - 1 : at, 0, values[before]!) })
    else if (field >= 0) place(field, to, at, { ...design, values: rest })
  }
  // The chips keep the order of the design's lists, so the position of a chip is also the index of
  // its field or measure there.
  const chips = chipsOf(design, t)
  /** The table on the sheet waits for what it lacks. */
  const fault = designFault(design)
  // Dropping on a section puts the field at its end, dropping on a chip puts it at that chip's
  // position. The key of a chip includes the position, as the values may repeat a field. For the
  // menu, the date format is asked before the numbers, so a field of dates is offered as dates
  // even if its values are numeric.
  return (
    <PanelGroup title={t('layout')}>
      {fault && (
        <p className="panel-note" role="status">
          {t(fault)}
        </p>
      )}
      <div className="pivot-places">
        {PLACES.map(([to, title]) => (
          <section
            key={to}
            aria-label={t(title)}
            onDragOver={event => event.preventDefault()}
            onDrop={event => drop(event, to, chips[to].length)}
          >
            <h4>{t(title)}</h4>
            {chips[to].map(({ field, name, note }, at) => (
              <MenuButton
                key={`${field} ${at}`}
                align="end"
                label={name}
                button={
                  <button
                    type="button"
                    className="pivot-chip"
                    draggable
                    onDragStart={() => setDragged({ field, from: to, at })}
                    onDragEnd={() => setDragged(undefined)}
                    onDrop={event => drop(event, to, at)}
                  >
                    <GripVertical aria-hidden />
                    <span>{name}</span>
                    {note && <small>{note}</small>}
                    <ChevronDown aria-hidden />
                  </button>
                }
              >
                {to === 'values' ? (
                  <MeasureMenu
                    measure={values[at]!}
                    place={to}
                    onChange={measure => onChange({ ...design, values: values.with(at, measure) })}
                    onFormat={() => setAsked({ kind: 'format', at })}
                    onMove={other => move(field, other, { ...design, values: values.toSpliced(at, 1) })}
                  />
                ) : (
                  <FieldMenu
                    design={design}
                    field={field}
                    kind={isDateFormat(table.numberFormats[field]) ? 'dates' : isNumericField(table, field) ? 'numbers' : 'texts'}
                    place={to}
                    onChange={onChange}
                    onFilter={() => setAsked({ kind: 'filter', field })}
                    onSteps={() => setAsked({ kind: 'steps', field })}
                    onMove={other => onChange(withMovedField(design, table, field, other))}
                  />
                )}
              </MenuButton>
            ))}
            {chips[to].length === 0 && <p className="panel-note">{t('dropField')}</p>}
          </section>
        ))}
      </div>
      {asked && (
        <AskedDialog
          desk={desk}
          asked={asked}
          design={design}
          table={table}
          onClose={() => setAsked(undefined)}
          onChange={next => {
            // Closed along with the change, as the position in asked is only valid for the design
            // it was asked for.
            setAsked(undefined)
            onChange(next)
          }}
        />
      )}
    </PanelGroup>
  )
}

/**
 * What a field or measure looks like in its place; the note tells how it is grouped.
 */
interface Chip {
  /** Those that are calculated have none: it is -1. */
  field: number
  name: string
  note?: string
}

function chipsOf({ fieldNames, rows, columns, pages, values }: PivotDesign, t: Texts<SheetsKey>): Record<PivotPlace, Chip[]> {
  const axisChip = ({ field, grouping }: AxisField): Chip => {
    // Either the unit of the dates or the width of the steps; a field without grouping has no
    // note.
    const note = grouping && (grouping.kind === 'date' ? t(`by-${grouping.dateUnit}`) : t('byStep', { step: grouping.rangeStep }))
    return { field, name: fieldNames[field]!, ...(note && { note }) }
  }
  // Pages are plain field numbers without a grouping, so their chips never have a note. Measures
  // get their name from nameOfMeasure, as a calculated one has no entry in fieldNames.
  return {
    rows: rows.map(axisChip),
    columns: columns.map(axisChip),
    pages: pages.map(field => ({ field, name: fieldNames[field]! })),
    values: values.map(measure => ({ field: measure.fieldIndex, name: nameOfMeasure(measure, { fieldNames }, t) })),
  }
}

interface AskedDialogProps extends PivotPartProps {
  desk: Desk
  asked: Asked
  onClose: () => void
}

/**
 * Opens the dialog that was asked for and turns its result into a whole new design. A format
 * belongs to one measure and goes by position; filter and steps belong to an axis field and go by
 * its number.
 */
function AskedDialog({ desk, asked, design, table, onClose, onChange }: AskedDialogProps) {
  const { values } = design
  if (asked.kind === 'format') {
    const measure = values[asked.at]!
    const set = (numFmt: string): void => {
      // The old format is taken out first, so an empty one leaves the measure without the key. The
      // dialog then starts from the format of the source field again.
      const { numFmt: _, ...rest } = measure
      onChange({ ...design, values: values.with(asked.at, numFmt ? { ...rest, numFmt } : rest) })
    }
    // The measure's own format comes first, then that of its source field. A calculated measure
    // finds none at -1 and starts with an empty text.
    return (
      <NumberFormatDialog
        desk={desk}
        code={measure.numFmt ?? table.numberFormats[measure.fieldIndex] ?? ''}
        onClose={onClose}
        onDone={set}
      />
    )
  }
  const { field } = asked
  // The field has to stand in the rows or columns when its filter or steps are asked for; the
  // pages are not searched.
  const axisField = [...design.rows, ...design.columns].find(one => one.field === field)!
  // The dialogs hand over a complete axis field, so the former one is not merged in.
  const set = (next: AxisField): void => onChange(changedAxisField(design, field, () => next))
  return asked.kind === 'steps' ? (
    <StepsDialog axisField={axisField} onClose={onClose} onDone={set} />
  ) : (
    <FilterDialog desk={desk} design={design} axisField={axisField} table={table} onClose={onClose} onDone={set} />
  )
}
