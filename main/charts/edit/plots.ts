// The plots of a chart part, changed in place.

import { firstElement, rawAttr, readRoot, withoutElements } from '../../office-graphics/markup'
import { CHARTS } from '../kinds'
import { admitsLabelPosition } from '../parts'
import { ChartEditError, editFirstOf } from './elements'

/** All others are too special to be told from each other: no change of the plot reaches them. */
const KNOWN_PLOTS = new Set(Object.values(CHARTS).flatMap(({ plots }) => plots.filter((name, at) => at === 0 || name.includes('3D'))))

/** Takes the places of labels that the plot lacks out of it, those of single series and points too. */
export function withoutUnfitPositions(plotXml: string, plot: string, grouping: string | undefined): string {
  return withoutElements(plotXml, ['c:dLblPos'], label => !admitsLabelPosition(plot, grouping, rawAttr(label, 'val') ?? ''))
}

export function plotNames(chartXml: string): string[] {
  const area = firstElement(chartXml, 'c:plotArea') ?? ''
  return (readRoot(area)?.children ?? []).map(({ name }) => name).filter(name => name.endsWith('Chart'))
}

interface PlotRefusals {
  none: string
  several: string
  other: (plot: string) => string
}

/** Changes the plot of a chart that has no other, if it is one of `supported`. Its new text may go on with other elements. */
export function editOnlyPlot(
  chartXml: string,
  supported: readonly string[],
  refusals: PlotRefusals,
  edit: (plotXml: string, plot: string) => string,
): string {
  const plots = plotNames(chartXml)
  const known = plots.filter(name => KNOWN_PLOTS.has(name))
  if (known.length === 0) throw new ChartEditError(refusals.none)
  if (plots.length > 1) throw new ChartEditError(refusals.several)
  if (!supported.includes(known[0]!)) throw new ChartEditError(refusals.other(known[0]!.slice('c:'.length)))
  return editFirstOf(chartXml, known, refusals.none, edit)
}
