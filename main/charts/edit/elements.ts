// Elements of a chart part, found for edits that leave everything around them as it is.

import { ElementFinder, editChild, readRoot, type MarkupElement } from '../../office-graphics/markup'
import { applySplices, cutOut } from '../../office-graphics/xml'
import { chartSettings } from '../parts'

/** Refuses a change of a chart. The text reaches the user, and nothing of the save is written. */
export class ChartEditError extends Error {
  override name = 'ChartEditError'
}

/** The first element that bears one of the names, wherever it lies. Without one, the change is refused with that text. */
export function editFirstOf(
  xml: string,
  names: readonly string[],
  refusal: string,
  edit: (element: string, name: string) => string,
): string {
  const finder = new ElementFinder(xml)
  const [first] = names.flatMap(name => finder.next(name) ?? []).toSorted((a, b) => a.from - b.from)
  if (!first) throw new ChartEditError(refusal)
  return replaceElement(xml, first, edit(xml.slice(first.from, first.to), first.name))
}

/** Series count through all plots of the part, whatever index they bear. */
export function editSeries(chartXml: string, index: number, edit: (series: string) => string): string {
  const series = [...new ElementFinder(chartXml).all('c:ser')][index]
  if (!series) throw new ChartEditError(`Chart has no series with index ${index}.`)
  return replaceElement(chartXml, series, edit(chartXml.slice(series.from, series.to)))
}

/** Null takes the setting away. */
export function putSetting(xml: string, order: readonly string[], name: string, value: string | number | null): string {
  return editChild(xml, order, `c:${name}`, () => (value === null ? undefined : chartSettings({ [name]: value })))
}

export function childrenNamed(xml: string, name: string): string[] {
  const children = readRoot(xml)?.children ?? []
  return children.filter(child => child.name === name).map(({ from, to }) => xml.slice(from, to))
}

export function editChildrenNamed(xml: string, name: string, edit: (child: string) => string): string {
  const children = (readRoot(xml)?.children ?? []).filter(child => child.name === name)
  return applySplices(
    xml,
    children.map(({ from, to }) => ({ from, to, insert: edit(xml.slice(from, to)) })),
  )
}

export function childNamed(xml: string, name: string): string | undefined {
  return childrenNamed(xml, name)[0]
}

export function withoutChildren(xml: string, names: readonly string[]): string {
  return cutOut(
    xml,
    (readRoot(xml)?.children ?? []).filter(child => names.includes(child.name)),
  )
}

export function replaceElement(xml: string, { from, to }: MarkupElement, insert: string): string {
  return applySplices(xml, [{ from, to, insert }])
}
