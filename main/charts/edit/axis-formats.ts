import { ElementFinder, editChild, element, elementsOf, firstTagAttr, rawAttr } from '../../office-graphics/markup'
import { applySplices, decodeXmlEntities } from '../../office-graphics/xml'
import { isShareFormat } from '../parts'
import { isUpright } from './axes'
import { childNamed, childrenNamed } from './elements'
import { AXIS_ORDER } from './schema-orders'

interface Axis {
  from: number
  to: number
  xml: string
  /** What it says of its numbers by itself. */
  own: AxisFormat | undefined
  /** What it takes from its series. Nothing where these tell nothing. */
  wanted: AxisFormat | undefined
}

interface AxisFormat {
  formatCode: string
  /** Other programs ask its first series again. */
  isLinked: boolean
}

/**
 * An axis that says nothing else writes its numbers as its series does. Some programs know that only when the axis repeats the format.
 * `before` is the chart before its data changed: what an axis had from its series then was not said by anybody either.
 */
export function withAxisFormats(chartXml: string, before = ''): string {
  const old = valueAxes(before)
  const splices = valueAxes(chartXml).flatMap(({ from, to, xml, own, wanted }, index) => {
    const known = old[index]
    const isFollowing = !own || own.isLinked || (known?.wanted?.isLinked === false && own.formatCode === known.wanted.formatCode)
    // Many axes have a format of which their series know nothing: it goes only with the one that they had from them.
    const isLost = own && own.formatCode === known?.wanted?.formatCode
    if (!isFollowing || !wanted || (wanted.formatCode === 'General' && !isLost)) return []
    const numFmt = element('c:numFmt', { formatCode: wanted.formatCode, sourceLinked: wanted.isLinked ? 1 : 0 })
    return [{ from, to, insert: editChild(xml, AXIS_ORDER, 'c:numFmt', () => numFmt) }]
  })
  return applySplices(chartXml, splices)
}

function valueAxes(chartXml: string): Axis[] {
  const finder = new ElementFinder(chartXml)
  const area = finder.next('c:plotArea')
  if (!area) return []
  const parts = [...finder.children(area.contentFrom, area.contentTo)].map(({ name, from, to }) => ({
    name,
    from,
    to,
    xml: chartXml.slice(from, to),
  }))
  const idsOf = (xml: string): (string | undefined)[] => childrenNamed(xml, 'c:axId').map(id => rawAttr(id, 'val'))
  return parts.flatMap(({ name, from, to, xml }): Axis | [] => {
    if (name !== 'c:valAx') return []
    const numFmt = childNamed(xml, 'c:numFmt')
    const own =
      numFmt === undefined
        ? undefined
        : {
            formatCode: decodeXmlEntities(rawAttr(numFmt, 'formatCode') ?? ''),
            isLinked: ['1', 'true'].includes(rawAttr(numFmt, 'sourceLinked') ?? ''),
          }
    const [id] = idsOf(xml)
    const plots = parts.filter(part => part.name.endsWith('Chart') && idsOf(part.xml).includes(id)).map(part => part.xml)
    return { from, to, xml, own, wanted: formatOf(plots, isUpright(xml) ? 'c:yVal' : 'c:xVal') }
  })
}

function formatOf(plots: readonly string[], places: string): AxisFormat | undefined {
  // Whole columns are 100% whatever they hold.
  if (firstTagAttr(plots[0] ?? '', 'c:grouping', 'val') === 'percentStacked') return undefined
  const series = plots
    .flatMap(plot => childrenNamed(plot, 'c:ser'))
    .map(one => {
      const numbers = childNamed(one, 'c:val') ?? childNamed(one, places) ?? ''
      const [formatCode = 'General'] = elementsOf(numbers, 'c:formatCode').map(textOf)
      return {
        formatCode: formatCode || 'General',
        most: Math.max(0, ...elementsOf(numbers, 'c:v').map(value => Math.abs(Number(textOf(value))))),
      }
    })
  const [first, ...others] = series
  if (!first) return undefined
  // Beside amounts, shares are too small to be seen: "200000%" would tell nothing.
  if (others.some(({ formatCode }) => isShareFormat(formatCode) !== isShareFormat(first.formatCode))) {
    const { formatCode } = series.reduce((largest, one) => (one.most > largest.most ? one : largest))
    if (formatCode !== first.formatCode) return { formatCode, isLinked: false }
  }
  return { formatCode: first.formatCode, isLinked: true }
}

function textOf(xml: string): string {
  return decodeXmlEntities(xml.replaceAll(/^<[^>]*>|<[^>]*>$/g, ''))
}
