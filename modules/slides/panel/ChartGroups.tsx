// The numbers of a chart, and how it shows them.

import { Plus } from 'lucide-react'
import { useEffect, useState } from 'react'
import type { ChartElementData } from '../../../main/slides/host/channels'
import { useStrings } from '../../../page/strings'
import { AppliedText, Button, Dropdown, Field, NumberField, PanelGroup, PanelRow } from '../../../page/ui'
import { useStore } from '../../shared'
import { useSettled } from '../deck/use-settled'
import { editSelected } from '../deck/text-formats'
import { SLIDES_STRINGS, type SlidesKey } from '../strings'
import type { SlidesDesk } from '../view/desk'
import './chart-groups.css'

const KINDS: Record<string, SlidesKey> = {
  bar: 'columns',
  barStacked: 'bars',
  line: 'lines',
  area: 'areas',
  pie: 'pie',
  doughnut: 'doughnut',
}
const LEGENDS: [string, SlidesKey][] = [
  ['none', 'none'],
  ['b', 'legendBelow'],
  ['r', 'legendRight'],
  ['t', 'legendAbove'],
  ['l', 'legendLeft'],
]

export function ChartGroups({ desk: { api, editor }, name }: { desk: SlidesDesk; name: string }) {
  const t = useStrings(SLIDES_STRINGS)
  const { slideId, deck } = useStore(editor.store, snapshot => ({ slideId: snapshot.slideId, deck: snapshot.deck }))
  const settled = useSettled(deck)
  const [chart, setChart] = useState<ChartElementData | null>(null)
  useEffect(() => {
    let isOutdated = false
    if (slideId !== undefined) void api.readChart(slideId, name).then(read => isOutdated || setChart(read))
    return () => {
      isOutdated = true
    }
  }, [api, slideId, name, settled])
  if (!chart) return null
  const { kind, title, categories, series } = chart
  const edit = (patch: object): void => void editSelected(editor, { op: 'setChart', patch })
  const setSeries = (at: number, change: Partial<(typeof series)[number]>): void =>
    edit({ categories, series: series.with(at, { ...series[at]!, ...change }) })
  const choice = (label: SlidesKey, options: readonly [string, SlidesKey][], apply: (value: string) => void) => (
    <Field label={t(label)}>
      <Dropdown
        ariaLabel={t(label)}
        value=""
        // The host does not tell which holds now.
        options={[{ value: '', label: t('choose'), disabled: true }, ...options.map(([value, key]) => ({ value, label: t(key) }))]}
        onPick={apply}
      />
    </Field>
  )
  const onOrOff: [string, SlidesKey][] = [
    ['on', 'show'],
    ['off', 'hide'],
  ]
  return (
    <>
      <PanelGroup title={t('chart')}>
        <Field label={t('chartKind')}>
          <Dropdown
            ariaLabel={t('chartKind')}
            value={kind}
            options={[
              ...Object.entries(KINDS).map(([value, key]) => ({ value, label: t(key) })),
              ...(kind in KINDS ? [] : [{ value: kind, label: kind }]),
            ]}
            onPick={picked => edit({ kind: picked })}
          />
        </Field>
        <Field label={t('chartTitle')}>
          <AppliedText value={title} placeholder={t('none')} onApply={text => edit({ title: text })} />
        </Field>
      </PanelGroup>
      <PanelGroup title={t('chartData')}>
        <div className="chart-data" style={{ gridTemplateColumns: `minmax(80px, 1.4fr) repeat(${series.length}, minmax(56px, 1fr))` }}>
          <span />
          {series.map((one, at) => (
            <AppliedText
              key={at}
              aria-label={t('seriesName', { number: at + 1 })}
              value={one.name}
              onApply={text => setSeries(at, { name: text })}
            />
          ))}
          {categories.map((category, row) => [
            <AppliedText
              key={`${row}`}
              aria-label={t('categoryName', { number: row + 1 })}
              value={category}
              onApply={text => edit({ categories: categories.with(row, text), series })}
            />,
            ...series.map((one, at) => (
              <NumberField
                key={`${row} ${at}`}
                aria-label={t('valueOf', { series: one.name, category })}
                value={one.values[row] ?? 0}
                onApply={value =>
                  setSeries(at, { values: categories.map((_, index) => (index === row ? value : (one.values[index] ?? 0))) })
                }
              />
            )),
          ])}
        </div>
        <PanelRow>
          <Button
            size="small"
            onClick={() =>
              edit({
                categories: [...categories, t('categoryName', { number: categories.length + 1 })],
                series: series.map(one => ({ ...one, values: [...categories.map((_, index) => one.values[index] ?? 0), 0] })),
              })
            }
          >
            <Plus aria-hidden />
            {t('addRow')}
          </Button>
          <Button
            size="small"
            onClick={() =>
              edit({
                categories,
                series: [...series, { name: t('seriesName', { number: series.length + 1 }), values: categories.map(() => 0) }],
              })
            }
          >
            <Plus aria-hidden />
            {t('addColumn')}
          </Button>
        </PanelRow>
        <Button size="small" onClick={() => edit({ switchRowCol: true })}>
          {t('swapRowsAndColumns')}
        </Button>
      </PanelGroup>
      <PanelGroup title={t('chartLook')}>
        <PanelRow>
          {choice('legend', LEGENDS, legendPos => edit({ legendPos }))}
          {choice('labels', onOrOff, value => edit({ dataLabels: value === 'on' }))}
        </PanelRow>
        {choice('gridLines', onOrOff, value => edit({ gridlines: value === 'on' }))}
      </PanelGroup>
    </>
  )
}
