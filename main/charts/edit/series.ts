// Changes of series: their names, data and colours, or all of them at once.

import { addChildren, editChild, elementsOf, hasTag } from '../../office-graphics/markup'
import { decodeXmlEntities } from '../../office-graphics/xml'
import { CHARTS } from '../kinds'
import type { ChartEdit } from './chart-edit'
import { fillXml, numberDataXml, seriesColorXml, seriesDataXml, seriesNameXml, seriesStartXml, textDataXml } from '../parts'
import { ChartEditError, childNamed, editSeries, withoutChildren } from './elements'
import { editOnlyPlot } from './plots'
import { FILLS } from './points'
import { LINE_ORDER, PLOT_ORDER, SERIES_ORDER, SHAPE_ORDER } from './schema-orders'

type SeriesChange = NonNullable<ChartEdit['series']>[number]
type NewSeries = NonNullable<ChartEdit['seriesSet']>[number]

const REFUSALS = {
  none: 'This chart type does not support series replacement.',
  several: 'Combo charts cannot have their series replaced.',
  other: (plot: string) => `Replacing series on a ${plot} is not supported.`,
}
const REPLACEABLE = Object.values(CHARTS).map(({ plots }) => plots[0])

/** The plot keeps what it says beside its series, but for extensions: these hold series that the user has hidden. */
export function replaceSeries(chartXml: string, series: readonly NewSeries[]): string {
  return editOnlyPlot(chartXml, REPLACEABLE, REFUSALS, (plotXml, plot) => {
    if (!childNamed(plotXml, 'c:ser')) throw new ChartEditError('This chart has no series.')
    const all = series.map((one, index) => newSeriesXml(one, index, plot))
    return addChildren(withoutChildren(plotXml, ['c:ser', 'c:extLst']), PLOT_ORDER, 'c:ser', all.join(''))
  })
}

function newSeriesXml(series: NewSeries, index: number, plot: string): string {
  const color = series.color ? seriesColorXml(series.color, plot) : ''
  return `<c:ser>${seriesStartXml(index, series.name, series.nameRef)}${color}${seriesDataXml({ ...series, categories: series.categories?.slice(0, series.values.length) }, plot)}</c:ser>`
}

/**
 * Fill, line and markers get one colour; a line keeps its width and dashes, and stays away where there was none. Whatever else the
 * series said of its look goes. Points keep theirs.
 */
export function setSeriesColor(chartXml: string, index: number, color: string | null): string {
  const fill = color === null ? '' : fillXml(color)
  const painted = (holder: string, order: readonly string[]): string =>
    childNamed(holder, 'a:noFill') ? holder : addChildren(withoutChildren(holder, FILLS), order, 'a:solidFill', fill)
  return editSeries(chartXml, index, series => {
    const colored = editChild(series, SERIES_ORDER, 'c:spPr', old => {
      const line = (old && childNamed(old, 'a:ln')) ?? '<a:ln/>'
      return `<c:spPr>${fill}${painted(line, LINE_ORDER)}</c:spPr>`
    })
    return editChild(colored, SERIES_ORDER, 'c:marker', marker => {
      const look = marker && childNamed(marker, 'c:spPr')
      if (!look) return marker
      const outlined = editChild(look, SHAPE_ORDER, 'a:ln', line => line && painted(line, LINE_ORDER))
      return marker.replace(look, () => painted(outlined, SHAPE_ORDER))
    })
  })
}

/** Names and data come with the cells that hold them, or stand for themselves. */
export function setSeriesData(
  chartXml: string,
  { index, name, nameRef, categories, categoriesRef, values, valuesRef, valuesFormat }: SeriesChange,
): string {
  return editSeries(chartXml, index, series => {
    const valuesName = ['c:val', 'c:yVal'].find(one => childNamed(series, one) !== undefined)
    if (!valuesName && (categories || values)) throw new ChartEditError('Chart series has no value element.')
    let edited = series
    if (name !== undefined) edited = editChild(edited, SERIES_ORDER, 'c:tx', () => seriesNameXml(name, nameRef))
    if (categories && valuesName === 'c:yVal') {
      const numbers = categories.map((text, at) => numberIn(text) ?? at)
      edited = editChild(edited, SERIES_ORDER, 'c:xVal', old => `<c:xVal>${numberDataXml(numbers, categoriesRef, formatOf(old))}</c:xVal>`)
    } else if (categories) {
      // Values without names are counted; names without a letter would hide that.
      const haveNames = categoriesRef !== undefined || categories.some(text => text !== '')
      edited = editChild(edited, SERIES_ORDER, 'c:cat', old =>
        old || haveNames ? `<c:cat>${categoryDataXml(old, categories, categoriesRef)}</c:cat>` : undefined,
      )
    }
    if (!values) return edited
    return editChild(
      edited,
      SERIES_ORDER,
      valuesName!,
      old => `<${valuesName}>${numberDataXml(values, valuesRef, valuesFormat ?? formatOf(old))}</${valuesName}>`,
    )
  })
}

/** Numbers stay numbers, because their axis may show them as dates. */
function categoryDataXml(old: string | undefined, categories: readonly string[], reference: string | undefined): string {
  const wereNumbers = old !== undefined && ['c:numRef', 'c:numLit'].some(name => hasTag(old, name))
  const numbers = wereNumbers ? categories.map(numberIn) : []
  const areNumbers = numbers.length > 0 && numbers.every(number => number !== undefined)
  return areNumbers ? numberDataXml(numbers, reference, formatOf(old)) : textDataXml(categories, reference)
}

function numberIn(text: string): number | undefined {
  const number = text.trim() === '' ? Number.NaN : Number(text)
  return Number.isFinite(number) ? number : undefined
}

function formatOf(data: string | undefined): string {
  const [format] = elementsOf(data ?? '', 'c:formatCode')
  return (format && decodeXmlEntities(format.replaceAll(/^<[^>]*>|<[^>]*>$/g, ''))) || 'General'
}
