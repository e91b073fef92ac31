import { ElementFinder, editChild, element, elementsOf, firstElement, firstTagAttr, rawAttr } from '../../office-graphics/markup'
import { applySplices, decodeXmlEntities } from '../../office-graphics/xml'
import { isUpright } from './axes'
import { childNamed, childrenNamed } from './elements'
import { AXIS_ORDER } from './schema-orders'

/** An axis that says nothing else writes its numbers as its series does. Some programs know that only when the axis repeats the format. */
export function withAxisFormats(chartXml: string): string {
  const finder = new ElementFinder(chartXml)
  const area = finder.next('c:plotArea')
  if (!area) return chartXml
  const parts = [...finder.children(area.contentFrom, area.contentTo)].map(({ name, from, to }) => ({
    name,
    from,
    to,
    xml: chartXml.slice(from, to),
  }))
  const idsOf = (xml: string): (string | undefined)[] => childrenNamed(xml, 'c:axId').map(id => rawAttr(id, 'val'))
  const splices = parts.flatMap(({ name, from, to, xml: axis }) => {
    if (name !== 'c:valAx') return []
    const own = childNamed(axis, 'c:numFmt')
    if (own && !['1', 'true'].includes(rawAttr(own, 'sourceLinked') ?? '')) return []
    const [id] = idsOf(axis)
    const plot = parts.find(part => part.name.endsWith('Chart') && idsOf(part.xml).includes(id))?.xml ?? ''
    const series = firstElement(plot, 'c:ser') ?? ''
    const numbers = firstElement(series, 'c:val') ?? firstElement(series, isUpright(axis) ? 'c:yVal' : 'c:xVal') ?? ''
    const [format = ''] = elementsOf(numbers, 'c:formatCode')
    const formatCode = decodeXmlEntities(format.replaceAll(/^<[^>]*>|<[^>]*>$/g, ''))
    // Whole columns are 100% whatever they hold.
    if (formatCode === '' || formatCode === 'General' || firstTagAttr(plot, 'c:grouping', 'val') === 'percentStacked') return []
    return [{ from, to, insert: editChild(axis, AXIS_ORDER, 'c:numFmt', () => element('c:numFmt', { formatCode, sourceLinked: 1 })) }]
  })
  return applySplices(chartXml, splices)
}
