// The numbers of a chart, in a small table. They are changed at once, and what is no number is refused.

import { ChevronDown, Plus } from 'lucide-react'
import { useEffect, useRef, type ClipboardEvent, type KeyboardEvent } from 'react'
import {
  amountIn,
  copiedRange,
  formatTyped,
  placeWithin,
  isShare,
  percentIn,
  withRange,
  type ChartData,
  type ColouredData,
  type DataPlace,
  type SampleData,
} from '../../../main/charts/edit'
import { useStrings } from '../../../page/strings'
import { AppliedText, Button, MenuButton, MenuItem, NumberField, PanelRow } from '../../../page/ui'
import { focusWhenActive, keepPressesUntilActive, refuseKeys } from '../focus-when-active'
import { EDITOR_STRINGS } from '../strings'
import { withColumn, withoutColumn, withoutRow, withRow, withChangedSeries, withValue, type ChartDataChange } from './changed-data'
import './chart-table.css'

/** Further ones come from reckoning in binary digits. */
const MOST_DECIMALS = 10

type Series = ChartData['series'][number]

interface ChartTableProps {
  chart: ChartData
  /** Where the cursor was last. */
  place: DataPlace
  onPlace: (place: DataPlace) => void
  /** Whoever types fast is ahead of what the table shows: the change is made to what holds by then. */
  onEdit: (change: (now: ChartData & ColouredData) => ChartDataChange) => void | Promise<{ applied: boolean }>
  /** What new charts show: it gives way to a whole table that is pasted. */
  sample: SampleData
}

export function ChartTable({ chart, place: lastPlace, onPlace, onEdit: startEdit, sample }: ChartTableProps) {
  const { categories, arePlaces, series } = chart
  const place = placeWithin(chart, lastPlace)
  const t = useStrings(EDITOR_STRINGS)
  const onEdit: (...edit: Parameters<typeof startEdit>) => void = change => void startEdit(change)
  const table = useRef<HTMLDivElement>(null)
  /** Whoever adds a row or a series writes there next, as soon as it has come. */
  const added = useRef<'row' | 'series'>(undefined)
  useEffect(() => {
    const fields = [...(table.current?.querySelectorAll('input') ?? [])]
    const field = added.current === 'row' ? fields.at(-series.length - 1) : added.current && fields[series.length - 1]
    added.current = undefined
    if (field) focusWhenActive(() => (field.focus(), field.select()))
  }, [categories.length, series.length])
  const add = async (what: 'row' | 'series', change: (now: ChartData) => ChartDataChange): Promise<void> => {
    added.current = what
    const edit = startEdit(change)
    if (!edit) return
    // The new fields come a moment later. What is typed until then is for them.
    keepPressesUntilActive()
    let applied = false
    try {
      ;({ applied } = await edit)
    } finally {
      if (!applied) giveUpAdded()
    }
  }
  const giveUpAdded = (): void => {
    if (added.current) refuseKeys()
    added.current = undefined
  }
  useEffect(() => giveUpAdded, [])
  const newCategory = (now: ChartData): string =>
    now.arePlaces ? String(Number(now.categories.at(-1)) + 1) : t('categoryName', { number: now.categories.length + 1 })
  const addRow = (): void => void add('row', now => withRow(now, newCategory(now)))
  const setCategory = (row: number, name: string): void =>
    onEdit(now => ({ categories: now.categories.with(row, name), series: now.series }))
  const categoryField = (row: number) => ({
    'aria-label': t('categoryName', { number: row + 1 }),
    onFocus: () => onPlace({ ...place, row }),
  })
  const addColumn = (): void => void add('series', now => withColumn(now, t('seriesName', { number: now.series.length + 1 })))
  const onPaste = (event: ClipboardEvent<HTMLDivElement>): void => {
    const range = copiedRange(event.clipboardData.getData('text/plain'))
    const field = [...event.currentTarget.querySelectorAll('input')].indexOf(event.target as HTMLInputElement)
    if (!range || field < 0) return
    event.preventDefault()
    // What the field held before would be applied once more when it is left.
    ;(event.target as HTMLInputElement).blur()
    // The names of the series stand first, and each row begins with its category.
    const [inRows, width] = [field - series.length, series.length + 1]
    const start = inRows < 0 ? { row: -1, col: field } : { row: Math.floor(inRows / width), col: (inRows % width) - 1 }
    const names = {
      series: (number: number) => t('seriesName', { number }),
      category: (number: number) => t('categoryName', { number }),
    }
    onEdit(now => withRange(now, range, start, names, sample))
  }
  /** As in a workbook: what was typed is applied, and the next number goes into the cell below. */
  const onKeyDown = (event: KeyboardEvent<HTMLDivElement>): void => {
    const isDown = event.key === 'ArrowDown' || (event.key === 'Enter' && !event.shiftKey)
    if (!isDown && event.key !== 'ArrowUp' && event.key !== 'Enter') return
    const fields = [...event.currentTarget.querySelectorAll('input')]
    const next = fields[fields.indexOf(event.target as HTMLInputElement) + (isDown ? 1 : -1) * (series.length + 1)]
    // At the end of a column Enter applies, as in other fields. The arrows would count.
    if (!next && event.key === 'Enter') return
    event.preventDefault()
    event.stopPropagation()
    next?.focus()
  }
  return (
    <>
      <div
        ref={table}
        className="chart-table"
        onKeyDownCapture={onKeyDown}
        onPaste={onPaste}
        style={{ gridTemplateColumns: `minmax(64px, 1.2fr) repeat(${series.length}, minmax(72px, 1fr))` }}
      >
        <span />
        {series.map((one, at) => (
          <AppliedText
            key={at}
            aria-label={t('seriesName', { number: at + 1 })}
            value={one.name}
            onFocus={() => onPlace({ ...place, series: at })}
            onApply={name => onEdit(now => withChangedSeries(now, at, { name }))}
          />
        ))}
        {categories.map((category, row) => [
          arePlaces ? (
            <NumberField
              key={`${row}`}
              {...categoryField(row)}
              value={category === '' ? undefined : Number(category)}
              read={amountIn}
              decimals={MOST_DECIMALS}
              onApply={value => setCategory(row, String(value))}
            />
          ) : (
            <AppliedText key={`${row}`} {...categoryField(row)} value={category} onApply={name => setCategory(row, name)} />
          ),
          ...series.map((one, at) => (
            <NumberField
              key={`${row} ${at}`}
              aria-label={t('valueOf', { series: one.name, category })}
              value={shownValue(one, row)}
              {...(one.areShares ? { read: percentIn, unit: '%' } : { read: amountIn })}
              decimals={MOST_DECIMALS}
              onFocus={() => onPlace({ series: at, row })}
              onApply={(value, typed) => {
                const typedFormat = formatTyped(typed)
                // The first value tells: a percentage further down does not turn thousands into shares.
                const areShares = row > 0 ? one.areShares : isShare(typed) || (one.areShares && typedFormat === undefined)
                const amount = one.areShares && areShares ? value / 100 : value
                onEdit(now => withChangedSeries(withValue(now, at, row, amount), at, { areShares, typedFormat }))
              }}
              onClear={() => onEdit(now => withValue(now, at, row, null))}
            />
          )),
        ])}
      </div>
      <PanelRow>
        <MenuButton
          button={
            <Button size="small">
              <Plus aria-hidden />
              {t('add')}
            </Button>
          }
        >
          <MenuItem onPick={addRow}>{t('addRow')}</MenuItem>
          <MenuItem onPick={addColumn}>{t('addColumn')}</MenuItem>
        </MenuButton>
        <MenuButton
          button={
            <Button size="small">
              {t('delete')}
              <ChevronDown aria-hidden />
            </Button>
          }
        >
          <MenuItem isDisabled={categories.length < 2} onPick={() => onEdit(now => withoutRow(now, place.row))}>
            {t('deleteNamed', { name: categories[place.row] ?? '' })}
          </MenuItem>
          <MenuItem isDisabled={series.length < 2} onPick={() => onEdit(now => withoutColumn(now, place.series))}>
            {t('deleteNamed', { name: series[place.series]?.name ?? '' })}
          </MenuItem>
        </MenuButton>
      </PanelRow>
    </>
  )
}

function shownValue({ values, areShares }: Series, row: number): number | undefined {
  const value = values[row] ?? undefined
  return value !== undefined && areShares ? 100 * value : value
}
