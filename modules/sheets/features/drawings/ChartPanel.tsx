// Everything that can be changed of the selected chart. What a chart of its kind cannot have is absent.

import { ChartArea, ChartColumn, ChartBar, ChartLine, ChartPie, Donut, Ellipsis, Plus } from 'lucide-react'
import { useId, useState, type ReactNode } from 'react'
import type { ChartInfo, ChartSeries } from '../../../../main/xlsx/contract'
import { DATA_LABELS, DATA_LABEL_POSITIONS, LEGEND_PLACES } from '../../../../main/xlsx/contract'
import { useStrings } from '../../../../page/strings'
import {
  AppliedText,
  Button,
  Checkbox,
  ColourField,
  Dropdown,
  Field,
  FieldGroup,
  IconButton,
  NumberField,
  Option,
  PanelGroup,
  PanelRow,
  Segments,
} from '../../../../page/ui'
import { SHEETS_STRINGS } from '../../strings'
import type { Desk } from '../../view/desk'
import { usePalette } from '../../view/theme-palette'
import { mayChange } from '../change'
import { RangeField } from '../RangeField'
import { changeChart, referencesOf, setChartCells } from './chart-cells'
import { CHANGEABLE, isBars, isRound, kindOf, withKind, type ChangeableKind } from './charts/chart-kind'
import { accentColors } from '../../book/theme'
import './chart-panel.css'

const KIND_ICONS: Record<ChangeableKind, ReactNode> = {
  column: <ChartColumn />,
  bar: <ChartBar />,
  line: <ChartLine />,
  area: <ChartArea />,
  pie: <ChartPie />,
  doughnut: <Donut />,
}
const STACKINGS = ['clustered', 'stacked', 'percentStacked'] as const
const MOST_SERIES = 24

interface PartProps {
  desk: Desk
  chart: ChartInfo
  change: (change: (chart: ChartInfo) => ChartInfo) => void
}

export function ChartPanel({ desk, id, chart }: Omit<PartProps, 'change'> & { id: string }) {
  const t = useStrings(SHEETS_STRINGS)
  const kind = kindOf(chart)
  const isChangeable = CHANGEABLE.some(one => one === kind)
  const change: PartProps['change'] = how => {
    if (mayChange(desk)) changeChart(desk.editor, id, how)
  }
  const part = { desk, chart, change }
  return (
    <>
      <PanelGroup title={t(kind ? `chart-${kind}` : 'chart')}>
        {isChangeable && (
          <Segments
            label={t('chartType')}
            value={kind as ChangeableKind}
            options={CHANGEABLE.map(value => ({ value, label: t(`chart-${value}`), icon: KIND_ICONS[value] }))}
            onPick={next => change(now => withKind(now, next))}
          />
        )}
        <Field label={t('title')}>
          <AppliedText value={chart.title} maxLength={255} placeholder={t('none')} onApply={title => change(now => ({ ...now, title }))} />
        </Field>
      </PanelGroup>
      {kind && <DataGroup {...part} id={id} />}
      {kind && <LookGroup {...part} />}
      {kind && !isRound(kind) && <AxesGroup {...part} />}
      {isRound(kind) && <SlicesGroup {...part} />}
    </>
  )
}

function DataGroup({ desk, chart, change, id }: PartProps & { id: string }) {
  const t = useStrings(SHEETS_STRINGS)
  const { editor } = desk
  const [open, setOpen] = useState<number>()
  const [categories] = referencesOf(chart)
  const kind = kindOf(chart)
  const canAdd = kind !== 'combo' && chart.series.length < MOST_SERIES
  const setCells = (place: number) => (text: string) => {
    if (!mayChange(desk)) return true
    void setChartCells(editor, id, place, text)
    return true
  }
  const add = (): void => {
    const last = chart.series.at(-1)
    const series: ChartSeries = { name: `${t('series')} ${chart.series.length + 1}`, values: [], categories: last?.categories ?? [] }
    change(now => ({ ...now, series: [...now.series, { ...series, ...(last?.categoriesRef && { categoriesRef: last.categoriesRef }) }] }))
    setOpen(chart.series.length + 1)
  }
  const setSeries = (at: number, next: (series: ChartSeries) => ChartSeries): void =>
    change(now => ({ ...now, series: now.series.map((series, place) => (place === at ? next(series) : series)) }))
  return (
    <PanelGroup title={t('data')} aside={canAdd && <IconButton size="small" icon={<Plus />} label={t('addSeries')} onClick={add} />}>
      {chart.series.map((series, at) => (
        <DataRow
          key={at}
          name={series.name}
          color={series.color ?? accentColors(editor.book)[at % 6]!}
          reference={series.valuesRef}
          mark={at + 1}
          isOpen={open === at + 1}
          onToggle={() => setOpen(open === at + 1 ? undefined : at + 1)}
        >
          <Field label={t('name')}>
            <AppliedText value={series.name} maxLength={255} onApply={name => setSeries(at, one => renamed(one, name))} />
          </Field>
          <RangeField desk={desk} label={t('values')} namesSheet value={series.valuesRef ?? ''} onApply={setCells(at + 1)} />
          {!isRound(kind) && (
            <PanelRow>
              <SeriesColour
                desk={desk}
                color={series.color ?? accentColors(editor.book)[at % 6]!}
                onPick={color => setSeries(at, one => ({ ...one, color, ...(one.lineColor && { lineColor: color }) }))}
              />
              {chart.series.length > 1 && canRemove(chart) && (
                <Button size="small" onClick={() => (setOpen(undefined), change(now => ({ ...now, series: now.series.toSpliced(at, 1) })))}>
                  {t('remove')}
                </Button>
              )}
            </PanelRow>
          )}
        </DataRow>
      ))}
      <DataRow
        name={t(kind === 'scatter' ? 'xValues' : 'categories')}
        reference={categories}
        mark={0}
        isOpen={open === 0}
        onToggle={() => setOpen(open === 0 ? undefined : 0)}
      >
        <RangeField desk={desk} label={t('cellRange')} namesSheet value={categories ?? ''} onApply={setCells(0)} />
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
  const { nameRef: _, ...rest } = series
  return { ...rest, name }
}

function canRemove(chart: ChartInfo): boolean {
  return kindOf(chart) !== 'combo'
}

interface DataRowProps {
  name: string
  color?: string
  reference: string | undefined
  /** Which of the colours of references its cells have on the sheet. */
  mark: number
  isOpen: boolean
  onToggle: () => void
  children: ReactNode
}

function DataRow({ name, color, reference = '', mark, isOpen, onToggle, children }: DataRowProps) {
  const t = useStrings(SHEETS_STRINGS)
  const id = useId()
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

function SeriesColour({ desk, color, onPick }: { desk: Desk; color: string; onPick: (color: string) => void }) {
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

function LookGroup({ chart, change }: PartProps) {
  const t = useStrings(SHEETS_STRINGS)
  const kind = kindOf(chart)
  const isSliced = isRound(kind)
  const { grouping, legend = 'none', dataLabels = 'none', dataLabelPosition, dataLabelFormat, gapWidthPct = 150, holeSizePct = 50 } = chart
  const labels = DATA_LABELS.filter(one => isSliced || one === 'none' || one === 'value')
  const places = kind === 'pie' || isBars(kind) ? DATA_LABEL_POSITIONS.filter(one => one !== 'outside-end' || !isStacked(chart)) : []
  return (
    <PanelGroup title={t('look')}>
      {kind && ['column', 'bar', 'line', 'area'].includes(kind) && (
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
        {kind !== 'scatter' && kind !== 'radar' && (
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
                options={places.map(value => ({ value, label: t(`at-${value}`) }))}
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
              onApply={text => change(now => ({ ...now, dataLabelFormat: text || 'General' }))}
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

function isStacked({ grouping }: ChartInfo): boolean {
  return grouping === 'stacked' || grouping === 'percentStacked'
}

function AxesGroup({ chart, change }: PartProps) {
  const t = useStrings(SHEETS_STRINGS)
  const { axisTitles = {}, valueAxis = {}, gridlines = false } = chart
  const isScatter = kindOf(chart) === 'scatter'
  const setTitle = (name: 'category' | 'value') => (title: string) =>
    change(now => ({ ...now, axisTitles: { ...now.axisTitles, [name]: title || null } }))
  const setBound = (name: 'min' | 'max', bound: number | undefined): void =>
    change(now => {
      const { [name]: _, ...rest } = now.valueAxis ?? {}
      return { ...now, valueAxis: bound === undefined ? rest : { ...rest, [name]: bound } }
    })
  return (
    <PanelGroup title={t('axes')}>
      <PanelRow>
        <Field label={t(isScatter ? 'xTitle' : 'categoryTitle')}>
          <AppliedText value={axisTitles.category ?? ''} placeholder={t('none')} maxLength={255} onApply={setTitle('category')} />
        </Field>
        <Field label={t(isScatter ? 'yTitle' : 'valueTitle')}>
          <AppliedText value={axisTitles.value ?? ''} placeholder={t('none')} maxLength={255} onApply={setTitle('value')} />
        </Field>
      </PanelRow>
      <PanelRow>
        {(['min', 'max'] as const).map(name => (
          <Field key={name} label={t(name === 'min' ? 'from' : 'to')}>
            <NumberField
              value={valueAxis[name]}
              decimals={6}
              placeholder={t('automatic')}
              onApply={bound => setBound(name, bound)}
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
function SlicesGroup({ desk, chart, change }: PartProps) {
  const t = useStrings(SHEETS_STRINGS)
  const [at, setAt] = useState(0)
  const [first] = chart.series
  if (!first || first.values.length === 0) return null
  const accents = accentColors(desk.editor.book)
  const place = Math.min(at, first.values.length - 1)
  const color = first.pointColors?.find(({ index }) => index === place)?.color ?? accents[place % accents.length]!
  const pct = first.pointExplosions?.find(({ index }) => index === place)?.pct ?? 0
  const setFirst = (next: (series: ChartSeries) => ChartSeries): void =>
    change(now => ({ ...now, series: now.series.map((series, index) => (index === 0 ? next(series) : series)) }))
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

interface SliderProps {
  label: string
  value: number
  least: number
  most: number
  onApply: (value: number) => void
}

/** Acts when it is let go: each step on the way there would be one to undo. */
function Slider({ label, value, least, most, onApply }: SliderProps) {
  const [moved, setMoved] = useState<number>()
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
