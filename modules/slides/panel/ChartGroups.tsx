// The numbers of a chart, and how it shows them.

import { ChevronDown, Ellipsis, Plus } from 'lucide-react'
import { useEffect, useState } from 'react'
import type { ChartNode } from '../../../main/slides/render/charts/channels'
import type { ChartElementData, ChartPalette } from '../../../main/slides/host/channels'
import { useStrings } from '../../../page/strings'
import {
  AppliedText,
  Button,
  Checkbox,
  Dropdown,
  Field,
  FieldGroup,
  IconButton,
  MenuButton,
  MenuItem,
  NumberField,
  Option,
  PanelGroup,
  PanelRow,
  Segments,
} from '../../../page/ui'
import { findNode, nameOf, targetOf } from '../deck/nodes'
import { editSelected } from '../deck/selected'
import { useAnswer } from '../deck/use-answer'
import { SLIDES_STRINGS, type SlidesKey } from '../strings'
import { CHART_KINDS } from '../view/charts'
import type { SlidesDesk } from '../view/desk'
import { SlideColour } from './SlideColour'
import './chart-groups.css'

const LEGENDS: [string, SlidesKey][] = [
  ['none', 'none'],
  ['b', 'legendBelow'],
  ['r', 'legendRight'],
  ['t', 'legendAbove'],
  ['l', 'legendLeft'],
]

type Series = ChartElementData['series'][number]

/** A number in the data. */
interface DataPlace {
  series: number
  row: number
}

export function ChartGroups({ desk, node }: { desk: SlidesDesk; node: ChartNode }) {
  const t = useStrings(SLIDES_STRINGS)
  const { api, editor } = desk
  const chart = useAnswer(editor, nameOf(node), (slideId, name) => api.readChart(slideId, name))
  const [palettes, setPalettes] = useState<readonly ChartPalette[]>([])
  useEffect(() => void api.readDeckDetails().then(({ chartPalettes }) => setPalettes(chartPalettes)), [api])
  const [place, setPlace] = useState<DataPlace>({ series: 0, row: 0 })
  if (!chart) return null
  const { kind, barDir = 'col', legendPos = 'none', dataLabels, gridlines, catAxisTitle, valAxisTitle, gapWidthPct } = node.styleInfo ?? {}
  const edit = (patch: object): void => void editSelected(editor, { op: 'setChart', patch })
  /** Whoever types fast is ahead of what this panel shows. */
  const editData = (change: (now: ChartElementData) => object): void =>
    void editor.editShown(async ({ id, slide }) => {
      const found = findNode(slide, editor.nameNow(nameOf(node), id))
      const now = found && (await api.readChart(id, nameOf(found.node)))
      return now ? [{ op: 'setChart', patch: change(now), ...targetOf(id, found) }] : []
    })
  const kindNow = CHART_KINDS.findIndex(row => row.kind === kind && (row.barDir ?? barDir) === barDir)
  const pickKind = (index: number): void => {
    const { kind: picked, barDir: direction } = CHART_KINDS[index]!
    edit({ kind: picked, ...(direction && { barDir: direction }) })
  }
  const hasAxes = kind !== 'pie' && kind !== 'doughnut' && kind !== 'radar'
  const hasColumns = kind?.startsWith('bar') || kind === 'comboBarLine'
  const colourNow = chart.pointColors[place.series]?.[place.row] ?? null
  const setColour = (color: string | null): void => edit({ pointColors: { [place.series]: { [place.row]: color } } })
  const text = (label: SlidesKey, value: string | undefined, field: string) => (
    <Field label={t(label)}>
      <AppliedText value={value ?? ''} placeholder={t('none')} onApply={typed => edit({ [field]: typed })} />
    </Field>
  )
  return (
    <>
      <PanelGroup title={t('chartKind')}>
        <div className="chart-kinds">
          <Segments
            label={t('chartKind')}
            value={String(kindNow)}
            options={CHART_KINDS.flatMap(({ text: name, icon }, index) => (icon ? { value: String(index), label: t(name), icon } : []))}
            onPick={index => pickKind(Number(index))}
          />
          <MenuButton align="end" button={<IconButton size="small" icon={<Ellipsis />} label={t('otherKinds')} />}>
            {CHART_KINDS.map(
              ({ text: name, icon }, index) =>
                !icon && (
                  <MenuItem key={name} onPick={() => pickKind(index)}>
                    {t(name)}
                  </MenuItem>
                ),
            )}
          </MenuButton>
        </div>
        {text('chartTitle', chart.title, 'title')}
      </PanelGroup>
      <ChartData chart={chart} place={place} onPlace={setPlace} onEdit={editData} />
      <PanelGroup title={t('chartLook')}>
        <Field label={t('colours')}>
          <Dropdown
            ariaLabel={t('colours')}
            value=""
            options={[
              { value: '', label: t('choose'), disabled: true, render: <Swatches colours={coloursOf(node)} /> },
              ...palettes.map(({ key, colors }, index) => ({
                value: key,
                label: t('paletteNumber', { number: index + 1 }),
                render: colors.length > 0 ? <Swatches colours={colors} /> : t('ofTheme'),
              })),
            ]}
            onPick={key => edit({ colorScheme: palettes.find(palette => palette.key === key)!.colors })}
          />
        </Field>
        <FieldGroup label={t('colourOf', { name: chart.categories[place.row] ?? '' })}>
          <SlideColour
            editor={editor}
            label={t('colourOf', { name: chart.categories[place.row] ?? '' })}
            current={colourNow}
            none={{ label: t('likeOthers'), onPick: () => setColour(null) }}
            onPick={setColour}
          />
        </FieldGroup>
        <PanelRow>
          <Field label={t('legend')}>
            <Dropdown
              ariaLabel={t('legend')}
              value={legendPos}
              options={LEGENDS.map(([value, key]) => ({ value, label: t(key) }))}
              onPick={picked => edit({ legendPos: picked })}
            />
          </Field>
          {hasColumns && (
            <Field label={t('gap')}>
              <NumberField
                value={gapWidthPct ?? 150}
                unit="%"
                least={0}
                most={500}
                step={10}
                onApply={percent => edit({ gapWidthPct: percent })}
              />
            </Field>
          )}
        </PanelRow>
        <PanelRow>
          <Option>
            <Checkbox checked={dataLabels === true} onChange={() => edit({ dataLabels: dataLabels !== true })} />
            {t('labels')}
          </Option>
          {hasAxes && (
            <Option>
              <Checkbox checked={gridlines === true} onChange={() => edit({ gridlines: gridlines !== true })} />
              {t('gridLines')}
            </Option>
          )}
        </PanelRow>
      </PanelGroup>
      {hasAxes && (
        <PanelGroup title={t('axes')}>
          <PanelRow>
            {text('categoryTitle', catAxisTitle, 'catAxisTitle')}
            {text('valueTitle', valAxisTitle, 'valAxisTitle')}
          </PanelRow>
        </PanelGroup>
      )}
    </>
  )
}

interface ChartDataProps {
  chart: ChartElementData
  place: DataPlace
  onPlace: (place: DataPlace) => void
  onEdit: (change: (now: ChartElementData) => object) => void
}

function ChartData({ chart: { categories, series }, place, onPlace, onEdit }: ChartDataProps) {
  const t = useStrings(SLIDES_STRINGS)
  const setSeries = (at: number, change: (one: Series, now: ChartElementData) => Partial<Series>): void =>
    onEdit(now => ({ categories: now.categories, series: now.series.with(at, { ...now.series[at]!, ...change(now.series[at]!, now) }) }))
  const addRow = (): void =>
    onEdit(now => ({
      categories: [...now.categories, t('categoryName', { number: now.categories.length + 1 })],
      series: now.series.map(one => ({ ...one, values: [...valuesOf(one, now), 0] })),
    }))
  const addColumn = (): void =>
    onEdit(now => {
      const added = { name: t('seriesName', { number: now.series.length + 1 }), values: now.categories.map(() => 0) }
      return { categories: now.categories, series: [...now.series, added] }
    })
  const deleteRow = (): void =>
    onEdit(now => ({
      categories: now.categories.toSpliced(place.row, 1),
      series: now.series.map(one => ({ ...one, values: valuesOf(one, now).toSpliced(place.row, 1) })),
      pointColors: coloursWithout(now, { row: place.row }),
    }))
  const deleteColumn = (): void =>
    onEdit(now => ({
      categories: now.categories,
      series: now.series.toSpliced(place.series, 1),
      pointColors: coloursWithout(now, { series: place.series }),
    }))
  return (
    <PanelGroup title={t('chartData')}>
      <div className="chart-data" style={{ gridTemplateColumns: `minmax(80px, 1.4fr) repeat(${series.length}, minmax(56px, 1fr))` }}>
        <span />
        {series.map((one, at) => (
          <AppliedText
            key={at}
            aria-label={t('seriesName', { number: at + 1 })}
            value={one.name}
            onFocus={() => onPlace({ ...place, series: at })}
            onApply={name => setSeries(at, () => ({ name }))}
          />
        ))}
        {categories.map((category, row) => [
          <AppliedText
            key={`${row}`}
            aria-label={t('categoryName', { number: row + 1 })}
            value={category}
            onFocus={() => onPlace({ ...place, row })}
            onApply={name => onEdit(now => ({ categories: now.categories.with(row, name), series: now.series }))}
          />,
          ...series.map((one, at) => (
            <NumberField
              key={`${row} ${at}`}
              aria-label={t('valueOf', { series: one.name, category })}
              value={one.values[row] ?? 0}
              onFocus={() => onPlace({ series: at, row })}
              onApply={value => setSeries(at, (old, now) => ({ values: valuesOf(old, now).with(row, value) }))}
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
              {t('deleteWord')}
              <ChevronDown aria-hidden />
            </Button>
          }
        >
          <MenuItem isDisabled={categories.length < 2} onPick={deleteRow}>
            {t('deleteNamed', { name: categories[place.row] ?? '' })}
          </MenuItem>
          <MenuItem isDisabled={series.length < 2} onPick={deleteColumn}>
            {t('deleteNamed', { name: series[place.series]?.name ?? '' })}
          </MenuItem>
        </MenuButton>
      </PanelRow>
      <Button size="small" onClick={() => onEdit(() => ({ switchRowCol: true }))}>
        {t('swapRowsAndColumns')}
      </Button>
    </PanelGroup>
  )
}

function valuesOf({ values }: Series, { categories }: ChartElementData): number[] {
  return categories.map((_, row) => values[row] ?? 0)
}

/** Colours of single columns stay with them when something before them goes. */
function coloursWithout({ categories, series, pointColors }: ChartElementData, gone: Partial<DataPlace>): object {
  const before = (at: number, goneAt = Infinity): number => (at < goneAt ? at : at + 1)
  const ofRow = (at: number) => (_: string, row: number) => [row, pointColors[before(at, gone.series)]?.[before(row, gone.row)] ?? null]
  return Object.fromEntries(series.map((_, at) => [at, Object.fromEntries(categories.map(ofRow(at)))]))
}

function Swatches({ colours }: { colours: readonly string[] }) {
  return (
    <span className="chart-colours">
      {colours.slice(0, 6).map((colour, index) => (
        <span key={index} style={{ background: colour }} />
      ))}
    </span>
  )
}

function coloursOf({ bars, polylines, wedges = [] }: ChartNode): string[] {
  return [...new Set([...bars, ...polylines, ...wedges].map(({ color }) => color))]
}
