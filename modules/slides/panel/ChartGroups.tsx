// What kind of chart it is, and how it shows its numbers.

import { Ellipsis } from 'lucide-react'
import { useEffect, useState } from 'react'
import { CHARTS, chartOnSlide, isBars } from '../../../main/charts/kinds'
import type { ChartNode } from '../../../main/slides/render/channels'
import type { ChartElementData, ChartPalette } from '../../../main/hosts/slides/channels'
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
import { ChartTable } from '../../editor'
import { findNode, nameOf, targetOf } from '../deck/nodes'
import { editSelected } from '../deck/selected'
import { useAnswer } from '../deck/use-answer'
import { SLIDES_STRINGS, type SlidesKey } from '../strings'
import { CHART_KINDS } from '../editing/chart-kinds'
import type { SlidesDesk } from '../desk/desk'
import { sampleData } from '../editing/inserting'
import { placeWithin, type DataPlace } from '../../../main/charts/edit'
import { SlideColour } from './SlideColour'
import './chart-groups.css'

/**
 * The first of each pair is what is written to the chart; 'none' is also what is assumed when the
 * chart names no place.
 */
const LEGENDS: [string, SlidesKey][] = [
  ['none', 'none'],
  ['b', 'legendBelow'],
  ['r', 'legendRight'],
  ['t', 'legendAbove'],
  ['l', 'legendLeft'],
]

/** Their parts are shown and kept, but never written. */
const FIXED_KINDS = ['funnel', 'sunburst']

/**
 * Shows the chart as it was last read and sends each change as a patch for `setChart`. Plain
 * settings go through `edit`, which needs no earlier state; what depends on the numbers goes
 * through `editData`, which reads them again first.
 */
export function ChartGroups({ desk, node }: { desk: SlidesDesk; node: ChartNode }) {
  const t = useStrings(SLIDES_STRINGS)
  const { api, editor } = desk
  const chart = useAnswer(editor, nameOf(node), (slideId, name) => api.readChart(slideId, name))
  const [palettes, setPalettes] = useState<readonly ChartPalette[]>([])
  // Until the answer comes, the list of palettes holds only its disabled first entry.
  useEffect(() => void api.readDeckDetails().then(({ chartPalettes }) => setPalettes(chartPalettes)), [api])
  const [lastPlace, setPlace] = useState<DataPlace>({ series: 0, row: 0 })
  // Nothing is shown before the chart has been read. This has to stand behind the hooks, which
  // React needs in the same order at each drawing.
  if (!chart || FIXED_KINDS.includes(chart.kind)) return null
  // Worked out again at each drawing, as the chart may have changed since the cell was picked.
  // Everything below uses `place`, not `lastPlace`.
  const place = placeWithin(chart, lastPlace)
  // `styleInfo` may be missing. The switches have no default here and are compared with `true`
  // below, so an unknown one shows as off.
  const { kind, barDir = 'col', legendPos = 'none', dataLabels, gridlines, catAxisTitle, valAxisTitle, gapWidthPct } = node.styleInfo ?? {}
  // Goes to what is selected, whereas `editData` looks for this one node by its name.
  const edit = (patch: object): void => void editSelected(editor, { op: 'setChart', patch })
  /** Whoever types fast is ahead of what this panel shows. */
  const editData = (change: (now: ChartElementData) => object): Promise<{ applied: boolean }> =>
    editor.editShown(async ({ id, slide }) => {
      // The element is sought again under its present name. If it is gone or its chart cannot be
      // read, the empty list leaves the slide as it is.
      const found = findNode(slide, editor.slides.nameNow(nameOf(node), id))
      const now = found && (await api.readChart(id, nameOf(found.node)))
      return now ? [{ op: 'setChart', patch: change(now), ...targetOf(id, found) }] : []
    })
  // Both kinds of stacked bars share one entry in the list of kinds.
  const offered = kind === 'barPercentStacked' ? 'barStacked' : kind
  // A row without a direction of its own fits both: it falls back to the present one and so equals
  // it. When no row fits, the index is -1 and no segment has that value.
  const kindNow = CHART_KINDS.findIndex(row => row.kind === offered && (row.barDir ?? barDir) === barDir)
  const pickKind = (index: number): void => {
    const { kind: picked, barDir: direction } = CHART_KINDS[index]!
    // The direction is sent only if the picked row has one; otherwise the patch leaves it out.
    edit({ kind: picked, ...(direction && { barDir: direction }) })
  }
  const type = kind && kind !== 'unknown' ? chartOnSlide(kind).chartType : undefined
  // A kind that is missing or unknown counts as having axes, so grid lines and axis titles are
  // offered in doubt.
  const hasAxes = type === undefined || ['categories', 'numbers'].includes(CHARTS[type].standsOn)
  // Null means that the point has no colour of its own; the series may also have no entry at all.
  const colourNow = chart.pointColors[place.series]?.[place.row] ?? null
  // Series first, then row: red for row 2 of series 1 is sent as { 1: { 2: '#FF0000' } }. Null is
  // what the choice 'likeOthers' sends.
  const setColour = (color: string | null): void => edit({ pointColors: { [place.series]: { [place.row]: color } } })
  // `field` is the key in the patch. An emptied field sends the empty string, not undefined.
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
            options={CHART_KINDS.flatMap(({ text: name, icon, isCommon }, index) =>
              isCommon ? { value: String(index), label: t(name), icon } : [],
            )}
            onPick={index => pickKind(Number(index))}
          />
          <MenuButton align="end" button={<IconButton size="small" icon={<Ellipsis />} label={t('otherKinds')} />}>
            {CHART_KINDS.map(
              ({ text: name, icon, isCommon }, index) =>
                !isCommon && (
                  <MenuItem key={name} icon={icon} onPick={() => pickKind(index)}>
                    {t(name)}
                  </MenuItem>
                ),
            )}
          </MenuButton>
        </div>
        {text('title', chart.title, 'title')}
      </PanelGroup>
      <PanelGroup title={t('chartData')}>
        <ChartTable chart={chart} place={place} onPlace={setPlace} onEdit={editData} sample={sampleData(t)} />
        <Button size="small" onClick={() => void editData(() => ({ switchRowCol: true }))}>
          {t('swapRowsAndColumns')}
        </Button>
      </PanelGroup>
      <PanelGroup title={t('look')}>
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
          {isBars(type) && (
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
            {t('dataLabels')}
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

function Swatches({ colours }: { colours: readonly string[] }) {
  // Shows six colours at most. The index serves as key, since a palette may hold the same colour
  // twice.
  return (
    <span className="chart-colours">
      {colours.slice(0, 6).map((colour, index) => (
        <span key={index} style={{ background: colour }} />
      ))}
    </span>
  )
}

/** Some charts have nothing but points. */
function coloursOf({ bars, polylines, wedges = [], markers }: ChartNode): string[] {
  // Markers count only if there are no bars, lines or wedges; otherwise the colours come from
  // those alone.
  const shapes = [...bars, ...polylines, ...wedges]
  // A set keeps the order of first appearance, so red, blue, red gives red, blue.
  return [...new Set((shapes.length > 0 ? shapes : markers).map(({ color }) => color))]
}
