// Charts of categories and values: columns and lines from left to right, or bars that lie.

import type { ChartModel } from '../../model'
import { labelAt, labelsOf } from '../numbers'
import type { DrawnChart } from '../channels'
import { legendOf } from '../legend'
import { ChartPen, type ChartInput } from '../pen'
import { pointsOf } from '../points'
import { boundsOf, most, ppTicks } from '../ticks'
import { drawFrame } from './frame'
import { PlottedSeries } from './plotted-series'
import { LABEL_GAP, Plots, type Scales } from './plots'
import { categoryScale, valueScale } from './scales'

/** In numbers of categories. */
const FARTHEST = 2

/**
 * Everything is drawn into the node of one pen, which is returned; without a series to show there
 * is no node at all. The order matters: scales and legend must exist before drawFrame can share
 * out the box, and only the plot it returns tells where series and legend go.
 */
export function buildCartesianNode(chart: ChartInput): DrawnChart | undefined {
  const { box } = chart
  // May hold more categories than the chart was given, so the scales must be built from this copy.
  const model = withPlacesOfPoints(chart.model)
  const { valAxis, valAxis2, catAxis, pointAxis } = model
  const series = new PlottedSeries(model)
  if (!series.hasAny) return undefined
  const pen = new ChartPen(chart)
  const isSideways = model.kind === 'bar' && model.barDir === 'bar'
  const { labelSize: size, labelColor: color } = pen
  // Value labels stand side by side along a lying chart and above each other in an upright one, so
  // width or height limits the intervals. At size 12, a width of 240 allows 4 and a height of 200
  // allows 9; a height of 60 would allow 2 and is raised to 3.
  const room = isSideways
    ? { maxIntervals: Math.max(2, Math.min(8, Math.floor(box.w / (size * 4.5)))), isLegacy: true }
    : { maxIntervals: Math.max(3, Math.min(10, Math.floor(box.h / (size * 1.75)))) }
  const firstLook = { size, color, bold: valAxis?.labelBold }
  const secondLook = {
    size: valAxis2?.labelSizePt === undefined ? size : pen.px(valAxis2.labelSizePt),
    color: valAxis2?.labelColor ?? color,
  }
  // A bar centred on the edge of the plot would reach beyond it, so one series of bars is enough
  // to rule this out.
  const isEdged = valAxis?.standsOnCategory === true && model.categories.length > 1 && series.ofKind('bar').length === 0
  // The second scale and the one across are left out entirely where there is nothing for them.
  // Only the first is told of percentages.
  const scales: Scales = {
    categories: categoryScale(model, pen, isEdged, isSideways ? box.h : box.w),
    first: valueScale(ppTicks({ ...series.firstBounds(), ...room }), valAxis, catAxis, firstLook, series.isPercent),
    ...(series.secondValues.length > 0 && {
      second: valueScale(ppTicks({ ...boundsOf(series.secondValues, valAxis2), ...room }), valAxis2, undefined, secondLook),
    }),
    ...(pointAxis && {
      across: valueScale(ppTicks({ ...boundsOf(xValuesOf(model), pointAxis), isLegacy: true }), pointAxis, undefined, firstLook),
    }),
    isSideways,
  }
  const legend = legendOf(model, pen)
  const { categories, first, second } = scales
  // Lying bars swap the two axes; the scales themselves stay the same.
  const axes = isSideways ? { x: first, y: categories } : { x: categories, y: first }
  const plot = drawFrame(
    model,
    pen,
    legend,
    { ...axes, second, isSideways },
    isSideways ? { widthWithin: width => widthWithLabels(chart, pen, scales, width) } : {},
  )
  new Plots(model, pen, plot, scales, series).draw()
  legend.draw(plot)
  return pen.node
}

/** Points may stand behind the last category, as numbers go on. Those that are far from all others are not shown. */
function withPlacesOfPoints(model: ChartModel): ChartModel {
  const { categories, dates, pointAxis } = model
  // With 4 categories and a farthest point at 6.3 this is 7, and three empty names are added. A
  // point at 9 lies beyond twice the 4, and the model stays as it is.
  const last = Math.ceil(most(xValuesOf(model)))
  if (pointAxis || dates || last <= categories.length || last > FARTHEST * categories.length) return model
  return { ...model, categories: [...categories, ...Array<string>(last - categories.length).fill('')] }
}

function xValuesOf({ series }: ChartModel): number[] {
  return series.flatMap(own => (own.plotKind === 'scatter' ? pointsOf(own).map(({ x }) => x) : []))
}

/** What stands behind the bars must not run into what is beside the plot. */
function widthWithLabels({ model }: ChartInput, pen: ChartPen, { first }: Scales, whole: number): number {
  const { grouping = '', series } = model
  // Stacked bars give up no width for labels.
  if (/stacked/i.test(grouping)) return whole
  let width = whole
  for (const [index, { values }] of series.entries()) {
    if ((labelsOf(model, index).dataLabelPlace ?? 'outEnd') !== 'outEnd') continue
    for (const [category, value] of values.entries()) {
      // Empty values and those without a positive share are passed over, which also keeps the
      // division below from zero.
      const share = value === null ? 0 : first.shareOf(value)
      const text = share > 0 ? labelAt(model, index, category) : ''
      if (text === '') continue
      // Bar, gap and text must fit together: width * share + gap + text <= whole. Where gap and
      // text take 50 of 400, a bar with share 1 limits the width to 350, one with share 0.5 does
      // not limit it.
      width = Math.min(width, (whole - LABEL_GAP - pen.width(text, pen.labelSize * 0.9)) / share)
    }
  }
  // Long labels may take at most half of the room.
  return Math.max(whole / 2, width)
}
