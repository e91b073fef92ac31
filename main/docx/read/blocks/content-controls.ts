// Content controls around paragraphs and tables: cut into one part for each, or unwrapped when they hold only one.

import { TagCursor, findElements, firstTag, hasTag, readAttr, tagAt, type MarkupElement } from '../../../office-graphics/markup'
import type { SdtShell } from '../../model'
import { elementContents } from '../text/element-text'

/** Offsets into the control's text. The parts of a control tile it without gap or overlap. */
export interface SdtPart {
  name: string
  start: number
  end: number
  childStart: number
  childEnd: number
}

const CUSTOM = 'w:customXml'
const CONTENT = 'w:sdtContent'
const CONTENT_END = `</${CONTENT}>`

/** Nothing unless the control holds at least two paragraphs or tables; those of controls inside it count. */
export function splitSdtParts(sdtXml: string): SdtPart[] | undefined {
  const content = contentOf(sdtXml)
  const children = content ? blockChildren(sdtXml, content.start, content.end) : []
  if (children.length < 2) return undefined
  return children.map((child, index) => ({
    name: child.name,
    start: index === 0 ? 0 : child.start,
    end: children[index + 1]?.start ?? sdtXml.length,
    childStart: child.start,
    childEnd: child.end,
  }))
}

export function sdtMeta(sdtXml: string): Pick<SdtShell, 'alias' | 'tag' | 'controlType' | 'isCustomXml'> {
  if (tagAt(sdtXml, CUSTOM) === 0) return { alias: '', tag: '', controlType: 'text', isCustomXml: true }
  const properties = elementContents(sdtXml, 'w:sdtPr')[0] ?? ''
  const valueOf = (name: string): string => readAttr(firstTag(properties, name), 'w:val') ?? ''
  return { alias: valueOf('w:alias'), tag: valueOf('w:tag'), controlType: controlTypeOf(properties) }
}

/** The first paragraph of a control, with the control around it. */
export function parseSdtBlock(sdtXml: string): { shell: SdtShell; pXml: string } | undefined {
  const content = contentOf(sdtXml)
  const paragraph = content && findElements(content.xml, 'w:p')[0]
  return paragraph && { shell: shellOf(sdtXml, content, paragraph), pXml: content.xml.slice(paragraph.from, paragraph.to) }
}

/** The same for its table, unless a paragraph comes before that. */
export function parseSdtTable(sdtXml: string): { shell: SdtShell; tableXml: string } | undefined {
  const content = contentOf(sdtXml)
  const table = content && findElements(content.xml, 'w:tbl')[0]
  const paragraphAt = content ? tagAt(content.xml, 'w:p') : -1
  if (!table || (paragraphAt >= 0 && paragraphAt < table.from)) return undefined
  return { shell: shellOf(sdtXml, content, table), tableXml: content.xml.slice(table.from, table.to) }
}

/** Bookmarks and further controls around the element belong to the shell, or a changed element would lose them. */
function shellOf(sdtXml: string, content: Content, { from, to }: MarkupElement): SdtShell {
  return { ...sdtMeta(sdtXml), openXml: sdtXml.slice(0, content.start + from), closeXml: sdtXml.slice(content.start + to) }
}

interface Content {
  xml: string
  start: number
  end: number
}

/** An element of custom XML is a control without properties that anybody shows. */
function contentOf(sdtXml: string): Content | undefined {
  if (tagAt(sdtXml, CUSTOM) === 0) {
    const start = firstTag(sdtXml, CUSTOM)!.length
    const end = sdtXml.lastIndexOf(`</${CUSTOM}>`)
    return end >= start ? { xml: sdtXml.slice(start, end), start, end } : undefined
  }
  const at = tagAt(sdtXml, CONTENT)
  if (at < 0) return undefined
  const start = at + firstTag(sdtXml, CONTENT)!.length
  const end = sdtXml.lastIndexOf(CONTENT_END)
  return end >= start ? { xml: sdtXml.slice(start, end), start, end } : undefined
}

/** The tags of controls inside the control are passed over as though absent. */
function blockChildren(xml: string, from: number, to: number): { name: string; start: number; end: number }[] {
  const children: { name: string; start: number; end: number }[] = []
  const tags = new TagCursor(xml, from)
  let depth = 0
  let opened = { name: '', start: 0 }
  while (tags.next() && tags.from < to) {
    const { name } = tags
    if (name === 'w:sdt' || name === CONTENT || name === CUSTOM) continue
    if (depth === 0) opened = { name, start: tags.from }
    if (tags.kind === 'open') depth++
    else if (tags.kind === 'close') depth--
    if (depth === 0) children.push({ ...opened, end: tags.to })
  }
  return children.filter(({ name }) => name === 'w:p' || name === 'w:tbl')
}

function controlTypeOf(properties: string): SdtShell['controlType'] {
  if (hasTag(properties, 'w:date')) return 'date'
  if (hasTag(properties, 'w:dropDownList') || hasTag(properties, 'w:comboBox')) return 'dropdown'
  return hasTag(properties, 'w14:checkbox') || hasTag(properties, 'w:checkbox') ? 'checkbox' : 'text'
}
