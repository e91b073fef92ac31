// The series of the selected chart and the cells that they show.

import { Ellipsis, Plus } from 'lucide-react'
import { useId, useState, type ReactNode } from 'react'
import { paletteColor } from '../../../../main/charts/draw'
import { isRound } from '../../../../main/charts/kinds'
import type { ChartInfo, ChartSeries } from '../../../../main/xlsx/contract'
import { useStrings } from '../../../../page/strings'
import { AppliedText, Button, Checkbox, ColourField, Field, IconButton, Option, PanelGroup, PanelRow } from '../../../../page/ui'
import { accentColors } from '../../book/theme'
import { SHEETS_STRINGS } from '../../strings'
import type { Desk } from '../../desk/desk'
import { usePalette } from '../theme/theme-palette'
import { mayChange } from '../change'
import { RangeField } from '../RangeField'
import { referencesOf, setChartCells, typedValues, valuesIn } from './chart-cells'

/**
 * Above this no further series can be added here. A chart that already has more still shows them.
 */
const MOST_SERIES = 24

/**
 * What the groups of the chart panel share. `change` takes a function from chart to chart, and
 * edits should build on the chart given to that function, not on `chart`, which is the one being
 * shown.
 */
export interface ChartPartProps {
  desk: Desk
  chart: ChartInfo
  change: (change: (chart: ChartInfo) => ChartInfo) => void
}

export function ChartDataGroup({ desk, chart, change, id }: ChartPartProps & { id: string }) {
  const t = useStrings(SHEETS_STRINGS)
  const { editor } = desk
  // The place of the open row: 0 for the categories, 1 for the first series and so on, undefined
  // for none. These are the places that setChartCells takes as well. Removing a series closes the
  // row, because the places after it move down by one.
  const [open, setOpen] = useState<number>()
  const [categories] = referencesOf(chart)
  const { type: kind } = chart
  const canAdd = kind !== 'combo' && chart.series.length < MOST_SERIES
  // Takes the place first and gives back the handler for its range field. The chart is left alone
  // when the desk may not be changed.
  const setCells = (place: number) => (text: string) => {
    if (!mayChange(desk)) return true
    desk.turns.take(() => setChartCells(editor, id, place, text))
    return true
  }
  // The new series takes the categories of the last one, with their reference if there is one, and
  // has no values yet. As `values` is empty, its row offers a range field and not a field for
  // typed numbers.
  const add = (): void => {
    const last = chart.series.at(-1)
    const series: ChartSeries = { name: `${t('series')} ${chart.series.length + 1}`, values: [], categories: last?.categories ?? [] }
    // `categoriesRef` is spread in conditionally, so the key is absent where there is nothing to
    // refer to.
    change(now => ({ ...now, series: [...now.series, { ...series, ...(last?.categoriesRef && { categoriesRef: last.categoriesRef }) }] }))
    // The length is still that from before the addition, so with two series this opens place 3,
    // the new one.
    setOpen(chart.series.length + 1)
  }
  // A colour of the series itself comes first. Otherwise the palette of the theme gives one by
  // `paletteIdx`, or by position where that is missing, so the row shows a colour even if the
  // chart stores none.
  const colorOf = ({ color, paletteIdx }: ChartSeries, at: number): string =>
    color ?? paletteColor({ themePalette: [...accentColors(editor.book)] }, paletteIdx ?? at, chart.series.length)
  // Replaces one series and keeps the other objects as they are. `at` is an index from 0, whereas
  // setCells counts series from 1.
  const setSeries = (at: number, next: (series: ChartSeries) => ChartSeries): void =>
    change(now => ({ ...now, series: now.series.map((series, place) => (place === at ? next(series) : series)) }))
  /** Charts that were copied from elsewhere bring their numbers; cells may take their place. */
  const setValues = (at: number, text: string): void => {
    // Text that reads as numbers replaces the stored values directly. Anything else is handed on
    // as a reference to cells, with `at + 1` because place 0 is that of the categories.
    const values = valuesIn(text)
    if (values) setSeries(at, series => ({ ...series, values }))
    else setCells(at + 1)(text)
  }
  return (
    <PanelGroup title={t('data')} aside={canAdd && <IconButton size="small" icon={<Plus />} label={t('addSeries')} onClick={add} />}>
      {chart.series.map((series, at) => (
        <DataRow
          key={at}
          name={series.name || `${t('series')} ${at + 1}`}
          color={colorOf(series, at)}
          reference={series.valuesRef}
          mark={at + 1}
          isOpen={open === at + 1}
          onToggle={() => setOpen(open === at + 1 ? undefined : at + 1)}
        >
          <Field label={t('name')}>
            <AppliedText value={series.name} maxLength={255} onApply={name => setSeries(at, one => renamed(one, name))} />
          </Field>
          {series.valuesRef === undefined && series.values.length > 0 ? (
            <Field label={t('values')}>
              <AppliedText value={typedValues(series)} onApply={text => setValues(at, text)} />
            </Field>
          ) : (
            <RangeField desk={desk} label={t('values')} namesSheet value={series.valuesRef ?? ''} onApply={setCells(at + 1)} />
          )}
          {!isRound(kind) && (
            <PanelRow>
              <SeriesColour desk={desk} color={colorOf(series, at)} onPick={color => setSeries(at, one => ({ ...one, color }))} />
              {chart.series.length > 1 && kind !== 'combo' && (
                <Button size="small" onClick={() => (setOpen(undefined), change(now => ({ ...now, series: now.series.toSpliced(at, 1) })))}>
                  {t('remove')}
                </Button>
              )}
            </PanelRow>
          )}
        </DataRow>
      ))}
      <DataRow
        name={t(chart.series[0]?.hasPlaces ? 'xValues' : 'categories')}
        reference={categories}
        mark={0}
        isOpen={open === 0}
        onToggle={() => setOpen(open === 0 ? undefined : 0)}
      >
        <RangeField desk={desk} label={t('cells')} namesSheet value={categories ?? ''} onApply={setCells(0)} />
      </DataRow>
      <Option>
        <Checkbox
          checked={chart.showsHidden ?? false}
          onChange={({ target }) => change(now => ({ ...now, showsHidden: target.checked }))}
        />
        {t('showsHiddenCells')}
      </Option>
    </PanelGroup>
  )
}

/** A name of its own takes the place of the cell that held it. */
function renamed(series: ChartSeries, name: string): ChartSeries {
  // If the reference stayed, the name could be read from the cell again and the typed one would be
  // lost from view.
  const { nameRef: _, ...rest } = series
  return { ...rest, name }
}

/**
 * One row of the list, for a series or for the categories. Whether it is open is decided by the
 * parent, so that one row at most is open at a time.
 */
interface DataRowProps {
  name: string
  color?: string
  /**
   * May name a sheet and have dollar signs; the row shortens it for display.
   */
  reference: string | undefined
  /** Which of the colours of references its cells have on the sheet. */
  mark: number
  isOpen: boolean
  onToggle: () => void
  children: ReactNode
}

function DataRow({ name, color, reference = '', mark, isOpen, onToggle, children }: DataRowProps) {
  const t = useStrings(SHEETS_STRINGS)
  // The button has the same label in each row. This id ties it to the name beside it, so that a
  // screen reader can tell the rows apart.
  const id = useId()
  // "Sheet1!$B$2:$B$9" is shown as "B2:B9". Without a "!" lastIndexOf gives -1, so the slice
  // starts at 0 and keeps the whole text. The last "!" is the one that counts, as a quoted sheet
  // name may contain others.
  const cells = reference.slice(reference.lastIndexOf('!') + 1).replaceAll('$', '')
  return (
    <div className="chart-data">
      <div className="chart-data-head">
        <span className="chart-data-colour" style={{ background: color }} aria-hidden />
        <span className="chart-data-name" id={id}>
          {name}
        </span>
        <span dir="ltr" style={{ color: `var(--color-reference-${(mark % 5) + 1})` }}>
          {cells}
        </span>
        <IconButton
          size="small"
          icon={<Ellipsis />}
          label={t('change')}
          aria-describedby={id}
          aria-expanded={isOpen}
          onMouseDown={event => event.preventDefault()}
          onClick={onToggle}
        />
      </div>
      {isOpen && children}
    </div>
  )
}

/**
 * Used for whole series here and for single slices in the chart panel. Colours are compared and
 * passed on in lower case, and a colour from outside the palette comes without "#", which is put
 * in front.
 */
export function SeriesColour({ desk, color, onPick }: { desk: Desk; color: string; onPick: (color: string) => void }) {
  const t = useStrings(SHEETS_STRINGS)
  const palette = usePalette(desk.editor)
  return (
    <ColourField
      label={t('colour')}
      groups={palette}
      current={color.toLowerCase()}
      onPick={onPick}
      onPickOther={hex => onPick(`#${hex.toLowerCase()}`)}
    />
  )
}
