// The two axes of a chart as its user sees them.

import { ElementFinder, firstTagAttr, type MarkupElement } from '../../office-graphics/markup'
import { ChartEditError, replaceElement } from './elements'

export type AxisName = 'category' | 'value'

/** Dates may take the place of categories. On scatter charts both axes hold values: "category" is the one that lies, x. */
export function editAxis(chartXml: string, axis: AxisName, edit: (axisXml: string) => string): string {
  const finder = new ElementFinder(chartXml)
  const [categories, values] = [['c:catAx', 'c:dateAx'], ['c:valAx']].map(names => names.flatMap(name => [...finder.all(name)]))
  const [x, y] = categories!.length > 0 ? [firstOf(categories!), values![0]] : pairOf(chartXml, values!)
  const found = axis === 'category' ? x : y
  if (!found) throw new ChartEditError(`Chart has no ${axis} axis.`)
  return replaceElement(chartXml, found, edit(chartXml.slice(found.from, found.to)))
}

function pairOf(chartXml: string, axes: readonly MarkupElement[]): [x: MarkupElement | undefined, y: MarkupElement | undefined] {
  const isY = ({ from, to }: MarkupElement): boolean => isUpright(chartXml.slice(from, to))
  return [axes.find(axis => !isY(axis)), axes.find(isY)]
}

export function isUpright(axisXml: string): boolean {
  return ['l', 'r'].includes(firstTagAttr(axisXml, 'c:axPos', 'val') ?? '')
}

function firstOf(elements: readonly MarkupElement[]): MarkupElement | undefined {
  return elements.toSorted((a, b) => a.from - b.from)[0]
}
