// The pivot table in which the selected cell lies: its source, its fields, and where they are.

import { GripVertical, Plus, RefreshCw } from 'lucide-react'
import { useEffect, useState, type DragEvent } from 'react'
import { errorText } from '../../../../common'
import { useStrings, type Texts } from '../../../../page/strings'
import { Button, Checkbox, IconButton, MenuButton, Option, PanelGroup, Spinner, showMessage } from '../../../../page/ui'
import { useStore } from '../../../shared'
import { isDateFormat } from '../../book/styles'
import { readRanges } from '../../formula/cell-ranges'
import { SHEETS_STRINGS, type SheetsKey } from '../../strings'
import type { Desk } from '../../view/desk'
import { cellsOfName } from '../names/defined-names'
import { RangeField } from '../RangeField'
import { changedAxisField, designFault, withField, withoutAxisField, type AxisField, type PivotDesign, type PivotPlace } from './design'
import { FieldMenu, MeasureMenu, PLACES, nameOfMeasure } from './field-menus'
import { CalculatedFieldDialog, FilterDialog, NumberFormatDialog, StepsDialog } from './PivotDialogs'
import { openPivot, showPivot, type OpenPivot } from './open-pivot'
import { pivotAt } from './place-pivot'
import { measureOf, readSource, sourceNow, sourceOf, type SourceTable } from './source'
import { sourceArea, type SheetPivot } from './state'
import './pivot-panel.css'

/** What the menu of a field asks for; fields that are calculated have no number. */
type Asked = { kind: 'calculated' } | { kind: 'filter' | 'steps'; field: number } | { kind: 'format'; at: number }

interface Dragged {
  field: number
  from: PivotPlace
  at: number
}

export function PivotPanel({ desk, pivot }: { desk: Desk; pivot: SheetPivot }) {
  const t = useStrings(SHEETS_STRINGS)
  const { editor } = desk
  const [open, setOpen] = useState<OpenPivot | 'fixed'>()
  const [isCalculating, setCalculating] = useState(false)
  const [dragged, setDragged] = useState<Dragged>()
  const [asked, setAsked] = useState<Asked>()

  useEffect(() => {
    let isGone = false
    openPivot(desk, pivot).then(
      found => isGone || setOpen(found ?? 'fixed'),
      error => {
        if (isGone) return
        setOpen('fixed')
        showMessage(errorText(error))
      },
    )
    return () => {
      isGone = true
    }
    // Its own changes are known already.
    // oxlint-disable-next-line exhaustive-deps
  }, [desk, pivot.made])

  if (open === undefined) return <Spinner />
  if (open === 'fixed') {
    return (
      <PanelGroup title={t('pivotTable')}>
        <p className="panel-note">{t('pivotFixed')}</p>
      </PanelGroup>
    )
  }
  const { design, source, table } = open
  const apply = async (next: PivotDesign, more: Partial<OpenPivot> = {}): Promise<void> => {
    const fault = designFault(next)
    if (fault) return showMessage(t(fault))
    const changed = { ...open, ...more, design: next }
    const isOnlyFilled = open.isOurs && next === design && changed.source === source
    await showPivot(desk, pivot, { was: design, ...changed, isOnlyFilled })
  }
  const refresh = async (): Promise<void> => {
    setCalculating(true)
    try {
      const now = sourceNow(editor.book, source)
      const fresh = await readSource(editor, now.sheetId, sourceArea(now), t('column'))
      const isSame = fresh.fieldNames.every((name, at) => name === design.fieldNames[at])
      await apply(isSame ? design : { ...design, fieldNames: fresh.fieldNames }, {
        table: fresh,
        ...(now.reference !== source.reference && { source: now }),
      })
    } catch (error) {
      showMessage(errorText(error))
    } finally {
      setCalculating(false)
    }
  }
  const setSource = (text: string): boolean => {
    const { book, snapshot } = editor
    const cells = cellsOfName(book, text, snapshot.sheetId)
    if (!cells || cells.area.endRow <= cells.area.startRow) return false
    const next = sourceOf(book, cells, readRanges(book, snapshot.sheetId, text) ? undefined : text.trim())
    readSource(editor, cells.sheetId, cells.area, t('column')).then(
      fresh => {
        if (design.fieldNames.some((_, field) => field >= fresh.fieldNames.length && isUsed(field))) showMessage(t('pivotFieldGone'))
        else void apply({ ...design, fieldNames: fresh.fieldNames }, { source: next, table: fresh })
      },
      (error: unknown) => showMessage(errorText(error)),
    )
    return true
  }
  const isNumeric = (field: number): boolean =>
    table.rows.every(row => typeof (row[field] ?? 0) === 'number') && !isDateFormat(table.numberFormats[field])
  const isUsed = (field: number): boolean =>
    [...design.rows, ...design.columns].some(one => one.field === field) ||
    design.pages.includes(field) ||
    design.values.some(({ fieldIndex }) => fieldIndex === field)
  const place = (field: number, to: PivotPlace, at?: number, base = design): void =>
    void apply(withGroups(withField(base, field, to, measureOf(field, isNumeric(field)), at), field, table))
  const move = (field: number, to: PivotPlace | undefined, rest: PivotDesign): void =>
    to ? place(field, to, undefined, rest) : void apply(rest)
  const toggle = (field: number): void => {
    if (!isUsed(field)) return place(field, isNumeric(field) ? 'values' : 'rows')
    const free = withoutAxisField(design, field)
    void apply({ ...free, values: free.values.filter(({ fieldIndex }) => fieldIndex !== field) })
  }
  const drop = (event: DragEvent, to: PivotPlace, at: number): void => {
    event.preventDefault()
    event.stopPropagation()
    setDragged(undefined)
    if (!dragged) return
    const { field, from, at: before } = dragged
    if (from !== 'values') return place(field, to, at)
    if (to === 'values') {
      const measure = design.values[before]!
      const rest = design.values.toSpliced(before, 1)
      return void apply({ ...design, values: rest.toSpliced(at > before ? at - 1 : at, 0, measure) })
    }
    if (field >= 0) place(field, to, at, { ...design, values: design.values.toSpliced(before, 1) })
  }
  const chips: Record<PivotPlace, { field: number; name: string; note?: string }[]> = {
    rows: design.rows.map(({ field, grouping }) => ({ field, name: design.fieldNames[field]!, ...groupNote(grouping, t) })),
    columns: design.columns.map(({ field, grouping }) => ({ field, name: design.fieldNames[field]!, ...groupNote(grouping, t) })),
    pages: design.pages.map(field => ({ field, name: design.fieldNames[field]! })),
    values: design.values.map(measure => ({ field: measure.fieldIndex, name: nameOfMeasure(measure, design, t) })),
  }
  return (
    <>
      <PanelGroup title={t('pivotSource')}>
        <RangeField desk={desk} label={t('cellRange')} namesSheet value={source.name ?? source.reference} onApply={setSource} />
        <div className="pivot-refresh">
          <span className="panel-note">{t('rowCount', { rows: table.rows.length.toLocaleString(document.documentElement.lang) })}</span>
          <Button size="small" disabled={isCalculating} onClick={() => void refresh()}>
            <RefreshCw aria-hidden />
            {t('refresh')}
          </Button>
        </div>
      </PanelGroup>
      <PanelGroup
        title={t('fields')}
        aside={<IconButton size="small" icon={<Plus />} label={t('calculatedField')} onClick={() => setAsked({ kind: 'calculated' })} />}
      >
        <div className="pivot-fields">
          {design.fieldNames.map((name, field) => (
            <Option key={field}>
              <Checkbox checked={isUsed(field)} onChange={() => toggle(field)} />
              <span title={name}>{name}</span>
            </Option>
          ))}
        </div>
      </PanelGroup>
      <PanelGroup title={t('layout')}>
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
                    </button>
                  }
                >
                  {to === 'values' ? (
                    <MeasureMenu
                      measure={design.values[at]!}
                      place={to}
                      onChange={measure => void apply({ ...design, values: design.values.with(at, measure) })}
                      onFormat={() => setAsked({ kind: 'format', at })}
                      onMove={other => move(field, other, { ...design, values: design.values.toSpliced(at, 1) })}
                    />
                  ) : (
                    <FieldMenu
                      design={design}
                      field={field}
                      kind={isDateFormat(table.numberFormats[field]) ? 'dates' : isNumeric(field) ? 'numbers' : 'texts'}
                      place={to}
                      onChange={next => void apply(next)}
                      onFilter={() => setAsked({ kind: 'filter', field })}
                      onSteps={() => setAsked({ kind: 'steps', field })}
                      onMove={other => move(field, other, withoutAxisField(design, field))}
                    />
                  )}
                </MenuButton>
              ))}
              {chips[to].length === 0 && <p className="panel-note">{t('dropField')}</p>}
            </section>
          ))}
        </div>
      </PanelGroup>
      {asked && (
        <AskedDialog
          asked={asked}
          design={design}
          table={table}
          onClose={() => setAsked(undefined)}
          onDone={next => {
            setAsked(undefined)
            void apply(next)
          }}
        />
      )}
    </>
  )
}

interface AskedDialogProps {
  asked: Asked
  design: PivotDesign
  table: SourceTable
  onClose: () => void
  onDone: (design: PivotDesign) => void
}

function AskedDialog({ asked, design, table, onClose, onDone }: AskedDialogProps) {
  const { fieldNames, values } = design
  if (asked.kind === 'calculated') {
    const add = (made: { calcName: string; formula: string }): void =>
      onDone({ ...design, values: [...values, { fieldIndex: -1, agg: 'sum', ...made }] })
    return (
      <CalculatedFieldDialog
        fieldNames={fieldNames}
        taken={values.flatMap(({ calcName }) => calcName ?? [])}
        onClose={onClose}
        onDone={add}
      />
    )
  }
  if (asked.kind === 'format') {
    const measure = values[asked.at]!
    const set = (numFmt: string): void => {
      const { numFmt: _, ...rest } = measure
      onDone({ ...design, values: values.with(asked.at, numFmt ? { ...rest, numFmt } : rest) })
    }
    return <NumberFormatDialog code={measure.numFmt ?? table.numberFormats[measure.fieldIndex] ?? ''} onClose={onClose} onDone={set} />
  }
  const { field } = asked
  const axisField = [...design.rows, ...design.columns].find(one => one.field === field)!
  const set = (next: AxisField): void => onDone(changedAxisField(design, field, () => next))
  return asked.kind === 'steps' ? (
    <StepsDialog axisField={axisField} onClose={onClose} onDone={set} />
  ) : (
    <FilterDialog design={design} axisField={axisField} rows={table.rows} onClose={onClose} onDone={set} />
  )
}

/** Days say little one by one: a field of dates begins with their months. */
function withGroups(design: PivotDesign, field: number, { numberFormats }: SourceTable): PivotDesign {
  if (!isDateFormat(numberFormats[field])) return design
  const grouped = (fields: PivotDesign['rows']): PivotDesign['rows'] =>
    fields.map(one => (one.field === field && !one.grouping ? { ...one, grouping: { kind: 'date', dateUnit: 'month' } } : one))
  return { ...design, rows: grouped(design.rows), columns: grouped(design.columns) }
}

function groupNote(grouping: PivotDesign['rows'][number]['grouping'], t: Texts<SheetsKey>): { note?: string } {
  if (!grouping) return {}
  return { note: grouping.kind === 'date' ? t(`by-${grouping.dateUnit}`) : t('byStep', { step: grouping.rangeStep }) }
}

export function usePivotHere(desk: Desk): SheetPivot | undefined {
  return useStore(desk.editor, ({ drawing, selection }) => (drawing === undefined ? pivotAt(desk.editor, selection.active) : undefined))
}
