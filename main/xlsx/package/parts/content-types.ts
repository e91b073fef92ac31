// "[Content_Types].xml": what each part of a package is.

import { decodeXmlEntities, applySplices } from '../../../office-graphics/xml'
import { appendChildren, attributeText, rawAttr, readRoot } from '../../../office-graphics/markup'

const PREFIX = 'application/vnd.openxmlformats-officedocument.spreadsheetml'
export const STYLES_CONTENT_TYPE = `${PREFIX}.styles+xml`
export const WORKSHEET_CONTENT_TYPE = `${PREFIX}.worksheet+xml`

/** Changes nothing when the part has its entry already. */
export function addPartOverride(xml: string, part: string, contentType: string): string {
  if (readRoot(xml)?.name !== 'Types') throw new Error('The workbook has no [Content_Types].xml Types element.')
  if (overridesOf(xml).some(override => override.part === part)) return xml
  const element = `<Override${attributeText('PartName', `/${part}`)}${attributeText('ContentType', contentType)}/>`
  return appendChildren(xml, element)
}

export function removePartOverrides(xml: string, parts: ReadonlySet<string>): string {
  const gone = overridesOf(xml).filter(override => parts.has(override.part))
  return applySplices(
    xml,
    gone.map(({ from, to }) => ({ from, to, insert: '' })),
  )
}

function overridesOf(xml: string): { part: string; from: number; to: number }[] {
  const overrides = (readRoot(xml)?.children ?? []).filter(child => child.name === 'Override')
  return overrides.map(({ from, contentFrom, to }) => {
    const name = decodeXmlEntities(rawAttr(xml.slice(from, contentFrom), 'PartName') ?? '')
    return { part: name.replace(/^\//, ''), from, to }
  })
}
