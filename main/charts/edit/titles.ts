// The titles of a chart and of its axes.

import { addChildren, editChild, findElements, firstElement } from '../../office-graphics/markup'
import { applySplices, decodeXmlEntities, escapeXmlText } from '../../office-graphics/xml'
import { chartTitleXml, titleTextXml } from '../parts'
import { editAxis, isUpright, type AxisName } from './axes'
import { childNamed, editFirstOf, putSetting, withoutChildren } from './elements'
import { AXIS_ORDER, CHART_ORDER } from './schema-orders'

/** An empty text takes it away. A title keeps its look, also where nobody has typed one before. `reference`: the cell that holds it. */
export function setChartTitle(chartXml: string, title: string, reference?: string): string {
  if (title === '') {
    return editFirstOf(chartXml, ['c:chart'], 'Chart part has no c:chart element.', chart =>
      putSetting(withoutChildren(chart, ['c:title']), CHART_ORDER, 'autoTitleDeleted', 1),
    )
  }
  return editFirstOf(chartXml, ['c:chart'], 'Chart part has no c:chart element.', chart => {
    const titled = editChild(chart, CHART_ORDER, 'c:title', old =>
      reference === undefined ? (keepingLook(old, title) ?? chartTitleXml(title)) : fromCell(old, title, reference),
    )
    return putSetting(titled, CHART_ORDER, 'autoTitleDeleted', 0)
  })
}

/** Null removes the title. */
export function setAxisTitle(chartXml: string, axis: AxisName, title: string | null): string {
  return editAxis(chartXml, axis, axisXml =>
    editChild(axisXml, AXIS_ORDER, 'c:title', old =>
      title === null ? undefined : (keepingLook(old, title) ?? chartTitleXml(title, { runsUpwards: isUpright(axisXml) })),
    ),
  )
}

/** With the text that its cell had, where it shows one. */
export function withoutTitleCell(titleXml: string): string {
  const cell = firstElement(titleXml, 'c:strRef')
  const text = cell && decodeXmlEntities(childNamed(firstElement(cell, 'c:pt') ?? '', 'c:v')?.replaceAll(/<[^>]*>/g, '') ?? '')
  return text === undefined ? titleXml : (keepingLook(titleXml, text) ?? chartTitleXml(text))
}

function fromCell(old: string | undefined, title: string, reference: string): string {
  const text = titleTextXml(title, reference)
  return old === undefined ? chartTitleXml(title, { reference }) : addChildren(withoutChildren(old, ['c:tx']), ['c:tx'], 'c:tx', text)
}

function keepingLook(old: string | undefined, title: string): string | undefined {
  return old && (retyped(old, title) ?? firstTyped(old, title))
}

/** A title that is automatic or from a cell says in its defaults how it looks, and those stand inside the text of others. */
function firstTyped(titleXml: string, title: string): string | undefined {
  const look = childNamed(titleXml, 'c:txPr')
  if (!look) return undefined
  const run = `<a:r><a:t>${escapeXmlText(title)}</a:t></a:r>`
  const rich = editChild(look, ['a:p'], 'a:p', (paragraph = '<a:p/>') =>
    addChildren(withoutChildren(paragraph, ['a:endParaRPr']), ['a:pPr', 'a:r'], 'a:r', run),
  )
  const text = `<c:tx>${rich.replace(/^<c:txPr/, '<c:rich').replace(/c:txPr>$/, 'c:rich>')}</c:tx>`
  return addChildren(withoutChildren(titleXml, ['c:tx', 'c:txPr']), ['c:tx'], 'c:tx', text)
}

/** The first run takes the whole text, the others none. Nothing for a title without runs. */
function retyped(titleXml: string, title: string): string | undefined {
  const texts = findElements(titleXml, 'a:t')
  if (texts.length === 0) return undefined
  return applySplices(
    titleXml,
    texts.map(({ from, to }, index) => ({ from, to, insert: `<a:t>${index === 0 ? escapeXmlText(title) : ''}</a:t>` })),
  )
}
