// Everything that can be changed of the selected chart. What a chart of its kind cannot have is absent.

import { useEffect, useState } from 'react'
import type { ChartInfo, ChartSeries } from '../../../../main/xlsx/contract'
import { amountIn, percentIn } from '../../../../main/charts/edit'
import { CHARTS, EDITABLE_TYPES, isBars, isRound, type EditableType } from '../../../../main/charts/kinds'
import { DATA_LABELS, DATA_LABEL_POSITIONS, LEGEND_PLACES } from '../../../../main/xlsx/contract'
import { useStrings } from '../../../../page/strings'
import {
  AppliedText,
  Checkbox,
  Dropdown,
  Field,
  FieldGroup,
  NumberField,
  Option,
  PanelGroup,
  PanelRow,
  Segments,
} from '../../../../page/ui'
import { CHART_ICONS, useStore } from '../../../editor'
import { readNamesNow } from '../../editing/charted-cells'
import { SHEETS_STRINGS } from '../../strings'
import { typedFormat } from '../cell-format/number-formats'
import { mayChange } from '../change'
import { changeChart } from './chart-cells'
import { ChartDataGroup, SeriesColour, type ChartPartProps } from './ChartDataGroup'
import { withKind } from '../../model/features/charts/chart-kind'
import { accentColors } from '../../book/theme'
import './chart-panel.css'

/**
 * The values are stored as `grouping` and also end the keys of their labels, so a new one needs a
 * string too.
 */
const STACKINGS = ['clustered', 'stacked', 'percentStacked'] as const

/**
 * `change` is left out because the panel makes it from `desk` and `id` and hands it to its groups.
 */
interface ChartPanelProps extends Omit<ChartPartProps, 'change'> {
  id: string
  /** Its part can only be shown. */
  isFixed: boolean
}

/**
 * Puts together the groups that suit the kind of chart. They show `chart`, with names as the cells
 * have them now, and send their edits through `change`. A chart without a known kind keeps the
 * first group alone, and round charts get slices in place of axes.
 */
export function ChartPanel({ desk, id, chart: stored, isFixed }: ChartPanelProps) {
  const t = useStrings(SHEETS_STRINGS)
  // From here on the chart with present names is the one shown; `stored` serves as its source and
  // nothing else.
  const chart = useNamesNow(desk, stored)
  const { type: kind } = chart
  // For a kind that cannot be edited the choice of types is absent, and this is what makes the
  // cast to EditableType below hold.
  const isChangeable = EDITABLE_TYPES.some(one => one === kind)
  // The one way by which this panel and its groups alter the chart, apart from cell references,
  // which ChartDataGroup sets itself. Asking mayChange here spares the groups from asking.
  const change: ChartPartProps['change'] = how => {
    if (mayChange(desk)) changeChart(desk.editor, id, how)
  }
  const part = { desk, chart, change }
  return (
    <>
      <PanelGroup title={t(kind ? `chart-${kind}` : 'chart')}>
        {isChangeable && (
          <Segments
            label={t('chartType')}
            value={kind as EditableType}
            options={EDITABLE_TYPES.map(value => ({
              value,
              label: t(`chart-${value}`),
              icon: CHART_ICONS[value],
              isDisabled: value === 'combo' && chart.series.length < 2,
            }))}
            onPick={next => change(now => withKind(now, next))}
          />
        )}
        {!isFixed && (
          <Field label={t('title')}>
            <AppliedText value={chart.title} maxLength={255} placeholder={t('none')} onApply={title => change(now => titled(now, title))} />
          </Field>
        )}
      </PanelGroup>
      {kind && <ChartDataGroup {...part} id={id} />}
      {kind && <LookGroup {...part} />}
      {kind && !isRound(kind) && <AxesGroup {...part} />}
      {isRound(kind) && <SlicesGroup {...part} />}
    </>
  )
}

/** Cells may call the chart and its series otherwise than when it was made. */
function useNamesNow({ editor }: ChartPartProps['desk'], chart: ChartInfo): ChartInfo {
  // Not used in the result, but it makes the effect run again when the cells that hold the names
  // may have changed.
  const workbook = useStore(editor, snapshot => snapshot.workbook)
  // The names are kept along with the chart they were read for, so that a later render can tell
  // whether they still belong to it.
  const [named, setNamed] = useState({ chart, now: chart })
  useEffect(() => {
    // Readings can end in another order than they began. The cleanup marks the older one, so its
    // late answer does not overwrite a newer one or reach a panel that is gone.
    let isOutdated = false
    void readNamesNow(editor, chart).then(now => !isOutdated && setNamed({ chart, now }))
    return () => {
      isOutdated = true
    }
  }, [editor, chart, workbook])
  // Right after an edit or a change of selection `named` still belongs to the former chart. The
  // stored one is shown then, until its own names arrive.
  return named.chart === chart ? named.now : chart
}

/** A title of its own takes the place of the cell that held it. */
function titled(chart: ChartInfo, title: string): ChartInfo {
  // `title` alone would not be enough: with the reference left in place the cell would still count
  // as the source of the title.
  const { titleRef: _, ...rest } = chart
  return { ...rest, title }
}

/**
 * Stacking, legend, data labels, and the gap or hole. Which of them appear depends on the kind of
 * chart.
 */
function LookGroup({ chart, change }: ChartPartProps) {
  const t = useStrings(SHEETS_STRINGS)
  const { type: kind } = chart
  const isSliced = isRound(kind)
  // The defaults are what the fields show when the chart says nothing. They are not written to the
  // chart until the user picks a value.
  const { grouping, legend = 'none', dataLabels = 'none', dataLabelPosition, dataLabelFormat, gapWidthPct = 150, holeSizePct = 50 } = chart
  // Charts that are not round can have no labels or the value; the other sorts are offered for
  // slices alone.
  const labels = DATA_LABELS.filter(one => isSliced || one === 'none' || one === 'value')
  // Pies and bars can have their labels placed, other kinds get an empty list and so no field. For
  // stacked ones "outside-end" is left out, since the end of one part is where the next begins.
  const places = kind === 'pie' || isBars(kind) ? DATA_LABEL_POSITIONS.filter(one => one !== 'outside-end' || !isStacked(chart)) : []
  return (
    <PanelGroup title={t('look')}>
      {kind && kind !== 'combo' && CHARTS[kind].standsOn === 'categories' && (
        <Segments
          label={t('stacking')}
          value={STACKINGS.find(one => one === grouping) ?? 'clustered'}
          options={STACKINGS.map(value => ({ value, label: t(`stacking-${value}`) }))}
          onPick={next => change(now => ({ ...now, grouping: next }))}
        />
      )}
      <PanelRow>
        <Field label={t('legend')}>
          <Dropdown
            ariaLabel={t('legend')}
            value={legend}
            options={LEGEND_PLACES.map(value => ({ value, label: t(`place-${value}`) }))}
            onPick={picked => change(now => ({ ...now, legend: picked as typeof legend }))}
          />
        </Field>
        {kind && (
          <Field label={t('dataLabels')}>
            <Dropdown
              ariaLabel={t('dataLabels')}
              value={dataLabels}
              options={labels.map(value => ({ value, label: t(`label-${value}`) }))}
              onPick={picked => change(now => ({ ...now, dataLabels: picked as typeof dataLabels }))}
            />
          </Field>
        )}
      </PanelRow>
      {dataLabels !== 'none' && (
        <PanelRow>
          {places.length > 0 && (
            <Field label={t('labelPlace')}>
              <Dropdown
                ariaLabel={t('labelPlace')}
                value={dataLabelPosition ?? ''}
                options={[
                  ...(dataLabelPosition ? [] : [{ value: '', label: t('automatic'), disabled: true }]),
                  ...places.map(value => ({ value, label: t(`at-${value}`) })),
                ]}
                onPick={picked => change(now => ({ ...now, dataLabelPosition: picked as (typeof places)[number] }))}
              />
            </Field>
          )}
          <Field label={t('ownFormat')}>
            <AppliedText
              dir="ltr"
              maxLength={64}
              value={dataLabelFormat ?? ''}
              placeholder={t('automatic')}
              onApply={text => change(now => ({ ...now, dataLabelFormat: typedFormat(text) || 'General' }))}
            />
          </Field>
        </PanelRow>
      )}
      {isBars(kind) && (
        <Slider label={t('gap')} value={gapWidthPct} least={0} most={500} onApply={pct => change(now => ({ ...now, gapWidthPct: pct }))} />
      )}
      {kind === 'doughnut' && (
        <Slider label={t('hole')} value={holeSizePct} least={10} most={90} onApply={pct => change(now => ({ ...now, holeSizePct: pct }))} />
      )}
    </PanelGroup>
  )
}

/**
 * A missing grouping counts as not stacked.
 */
function isStacked({ grouping }: ChartInfo): boolean {
  return grouping === 'stacked' || grouping === 'percentStacked'
}

/**
 * Titles, range and gridlines of the axes, for kinds that are not round. Where the first series
 * has places, the titles are labelled as x and y, not as category and value.
 */
function AxesGroup({ chart, change }: ChartPartProps) {
  const t = useStrings(SHEETS_STRINGS)
  const { axisTitles = {}, valueAxis = {}, gridlines = false, series } = chart
  const hasPlaces = series[0]?.hasPlaces
  // Files tell shares, where the axis shows percentages.
  const whole = chart.grouping === 'percentStacked' ? 100 : 1
  // An emptied title is stored as null, not as an empty string. The title of the other axis is
  // kept.
  const setTitle = (name: 'category' | 'value') => (title: string) =>
    change(now => ({ ...now, axisTitles: { ...now.axisTitles, [name]: title || null } }))
  // Undefined makes the bound automatic again.
  const setBound = (name: 'min' | 'max', bound: number | undefined): void =>
    change(now => {
      // The bound is first taken out by its computed name. Clearing `min` thus leaves an object
      // without that key, and `max` stays as it was.
      const { [name]: _, ...rest } = now.valueAxis ?? {}
      return { ...now, valueAxis: bound === undefined ? rest : { ...rest, [name]: bound } }
    })
  return (
    <PanelGroup title={t('axes')}>
      <PanelRow>
        <Field label={t(hasPlaces ? 'xTitle' : 'categoryTitle')}>
          <AppliedText value={axisTitles.category ?? ''} placeholder={t('none')} maxLength={255} onApply={setTitle('category')} />
        </Field>
        <Field label={t(hasPlaces ? 'yTitle' : 'valueTitle')}>
          <AppliedText value={axisTitles.value ?? ''} placeholder={t('none')} maxLength={255} onApply={setTitle('value')} />
        </Field>
      </PanelRow>
      <PanelRow>
        {(['min', 'max'] as const).map(name => (
          <Field key={name} label={t(name === 'min' ? 'from' : 'to')}>
            <NumberField
              value={valueAxis[name] === undefined ? undefined : valueAxis[name] * whole}
              read={whole === 1 ? amountIn : percentIn}
              decimals={6}
              placeholder={t('automatic')}
              onApply={bound => setBound(name, bound / whole)}
              onClear={() => setBound(name, undefined)}
            />
          </Field>
        ))}
      </PanelRow>
      <Option>
        <Checkbox checked={gridlines} onChange={event => change(now => ({ ...now, gridlines: event.target.checked }))} />
        {t('gridlines')}
      </Option>
    </PanelGroup>
  )
}

/** Slices are chosen here, so that each can be coloured and pulled out. */
function SlicesGroup({ desk, chart, change }: ChartPartProps) {
  // The hooks must stay above the early return below, as React needs them in the same order at
  // each render.
  const t = useStrings(SHEETS_STRINGS)
  const [at, setAt] = useState(0)
  const [first] = chart.series
  // Without a value there is no slice to choose, and `place` further down would become -1.
  if (!first || first.values.length === 0) return null
  const accents = accentColors(desk.editor.book)
  // The chart may have fewer slices than when one was chosen. With `at` 5 and four values left,
  // place 3 is shown.
  const place = Math.min(at, first.values.length - 1)
  // A slice without a colour of its own shows the accent for its position, going round again after
  // the last: with six accents, slice 7 has the one at index 1.
  const color = first.pointColors?.find(({ index }) => index === place)?.color ?? accents[place % accents.length]!
  // Zero stands for a slice with no entry of its own; the pull of the whole series is shown by the
  // slider above.
  const pct = first.pointExplosions?.find(({ index }) => index === place)?.pct ?? 0
  // Slices are those of the first series, so edits go to it and further series are passed through
  // unchanged.
  const setFirst = (next: (series: ChartSeries) => ChartSeries): void =>
    change(now => ({ ...now, series: now.series.map((series, index) => (index === 0 ? next(series) : series)) }))
  // The entries for other slices. Setting a colour or a pull appends the new entry to these, so
  // the chosen slice does not end up with two. A list that is missing counts as empty.
  const others = <Point extends { index: number }>(points: readonly Point[] = []): Point[] => points.filter(({ index }) => index !== place)
  return (
    <PanelGroup title={t('slices')}>
      <Slider
        label={t('pullAll')}
        value={first.explosionPct ?? 0}
        least={0}
        most={100}
        onApply={explosionPct => setFirst(series => ({ ...series, explosionPct }))}
      />
      <PanelRow>
        <Field label={t('slice')}>
          <Dropdown
            ariaLabel={t('slice')}
            value={String(place)}
            options={first.values.map((_, index) => ({ value: String(index), label: first.categories[index] || String(index + 1) }))}
            onPick={picked => setAt(Number(picked))}
          />
        </Field>
        <FieldGroup label={t('colour')}>
          <SeriesColour
            desk={desk}
            color={color}
            onPick={next =>
              setFirst(series => ({ ...series, pointColors: [...others(series.pointColors), { index: place, color: next }] }))
            }
          />
        </FieldGroup>
      </PanelRow>
      <Slider
        label={t('pullOne')}
        value={pct}
        least={0}
        most={100}
        onApply={next =>
          setFirst(series => ({ ...series, pointExplosions: [...others(series.pointExplosions), { index: place, pct: next }] }))
        }
      />
    </PanelGroup>
  )
}

/**
 * The value is shown with a percent sign, so `least` and `most` are percentages as well.
 */
interface SliderProps {
  label: string
  value: number
  least: number
  most: number
  onApply: (value: number) => void
}

/** Acts when it is let go: each step on the way there would be one to undo. */
function Slider({ label, value, least, most, onApply }: SliderProps) {
  // Undefined while nobody moves the slider, which then follows `value`. During a move this number
  // is shown instead, and the chart does not change yet.
  const [moved, setMoved] = useState<number>()
  // Pointer, key and blur can all end a move, and more than one may come for the same move. The
  // first clears `moved`, so the next finds nothing to apply. A slider that returns to where it
  // began makes no change either.
  const apply = (): void => {
    if (moved !== undefined && moved !== value) onApply(moved)
    setMoved(undefined)
  }
  return (
    <Field label={label}>
      <span className="panel-slider">
        <input
          type="range"
          min={least}
          max={most}
          step={5}
          value={moved ?? value}
          onChange={event => setMoved(Number(event.target.value))}
          onPointerUp={apply}
          onKeyUp={apply}
          onBlur={apply}
        />
        <output>{moved ?? value}%</output>
      </span>
    </Field>
  )
}
