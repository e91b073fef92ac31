// A tracked change of paragraph properties, which comes as JSON text from the editor that records it.

import { tableOf, type ParagraphFormat } from '../../model'
import { element, joinXml, sortByOrder, type XmlChild } from '../../../office-graphics/markup'
import { valued } from '../../markup/valued-elements'
import { changeAttributes } from '../../parts/paragraph-mark'
import { PPR_CHILD_ORDER, clampListLevel, formatPPrChildren, listReferenceXml } from './paragraph-format'

type Fields = Record<string, unknown>

/** Fields that the editor may keep as JSON text of their own, with the shape they must have. */
const JSON_FIELDS = tableOf<(value: unknown) => boolean>({ tabStops: Array.isArray, dropCap: isRecord, borderLines: isRecord })

/** Nothing when the text is no JSON: the paragraph is then written without its earlier properties. */
export function revisionPPrChangeXml(json: string): string | undefined {
  const change = parseJson(json)
  if (!isRecord(change)) return undefined
  const old = isRecord(change.old) ? change.old : {}
  // The schema has no mark properties in here.
  const children: XmlChild[] = formatPPrChildren(pPrChangeOldFormat(isRecord(old.format) ? old.format : old)).filter(
    child => child.name !== 'w:rPr',
  )
  if (old.styleId) children.push({ name: 'w:pStyle', xml: valued('w:pStyle', textOf(old.styleId)) })
  if (old.type === 'docListItem' && old.numId) {
    children.push({ name: 'w:numPr', xml: listReferenceXml(textOf(old.numId), clampListLevel(Number(old.ilvl) || 0)) })
  }
  const attributes = changeAttributes({ author: textOf(change.author), date: textOf(change.date) }, textOf(change.id ?? '0'))
  return element('w:pPrChange', attributes, `<w:pPr>${joinXml(sortByOrder(children, PPR_CHILD_ORDER))}</w:pPr>`)
}

/** A paragraph format from outside: fields without a value, and those of another shape, are dropped. */
function pPrChangeOldFormat(value: unknown): ParagraphFormat {
  if (!isRecord(value)) return {}
  const fields = Object.entries(value).flatMap(([name, field]) => {
    if (field === null || field === undefined) return []
    const hasShape = JSON_FIELDS[name]
    const parsed = hasShape && typeof field === 'string' ? parseJson(field) : field
    return hasShape && !hasShape(parsed) ? [] : [[name, parsed]]
  })
  return Object.fromEntries(fields) as ParagraphFormat
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

function textOf(value: unknown): string {
  return typeof value === 'string' || typeof value === 'number' ? String(value) : ''
}

function isRecord(value: unknown): value is Fields {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}
