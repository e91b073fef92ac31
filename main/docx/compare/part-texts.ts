// The texts of parts: their paragraphs taken out, and put back when both versions are one.

import {
  openTag,
  rawAttr,
  readRoot,
  setAttrs,
  splitElement,
  splitXmlChildren,
  startTagOf,
  type XmlChild,
} from '../../office-graphics/markup'
import { scanBody } from '../markup/body-scan'
import { settledBlocks } from './settled-blocks'

/** Without what a program notes for itself. */
export function tidied(xml: string): string {
  return xml
    .replace(/<w:(?:p|r|tr|sectPr)\s[^<>]*>/g, tag => tag.replace(/\s(?:w:rsid\w*|w14:(?:paraId|textId))="[^"]*"/g, ''))
    .replace(/<w:(?:proofErr|lastRenderedPageBreak)(?:\s[^<>]*)?\/>/g, '')
}

/** The body of the main part, with all tracked changes accepted. */
export function bodyOf(documentXml: string): XmlChild[] {
  const { elements } = scanBody(documentXml)
  return splitXmlChildren(settledBlocks(elements.map(({ start, end }) => documentXml.slice(start, end)).join(''), true))
}

export function withBody(documentXml: string, body: string): string {
  const { innerStart, innerEnd } = scanBody(documentXml)
  return documentXml.slice(0, innerStart) + body + documentXml.slice(innerEnd)
}

/** The same of a header or footer. */
export function childrenOf(partXml: string): XmlChild[] {
  const root = readRoot(partXml)
  return root ? splitXmlChildren(settledBlocks(partXml.slice(root.contentFrom, root.contentTo), true)) : []
}

export function withContent(partXml: string, content: string): string {
  const root = readRoot(partXml)
  if (!root) return partXml
  return partXml.slice(0, root.from) + openTag(partXml.slice(root.from, root.contentFrom)) + content + `</${root.name}>`
}

/** What is left when all text is gone: the last paragraph stays. */
export function emptied(blocks: readonly XmlChild[]): XmlChild[] {
  const last = blocks.findLast(({ name }) => name === 'w:p')?.xml ?? '<w:p/>'
  const pPr = splitElement(last, 'w:p')?.children.find(({ name }) => name === 'w:pPr')?.xml ?? ''
  return [{ name: 'w:p', xml: `<w:p>${pPr}</w:p>` }]
}

/** The old version may use prefixes that the new one never needed. */
export function withNamespacesOf(old: string, xml: string): string {
  const [from, to] = [rootTagOf(old), rootTagOf(xml)]
  if (!from || !to) return xml
  const missing: Record<string, string> = {}
  for (const [, name, value] of from.matchAll(/\s(xmlns:[\w.-]+)="([^"]*)"/g)) if (rawAttr(to, name!) === undefined) missing[name!] = value!
  const words = (tag: string): string[] => (rawAttr(tag, 'mc:Ignorable') ?? '').split(/\s+/).filter(Boolean)
  const ignorable = [...new Set([...words(to), ...words(from)])].join(' ')
  const at = xml.indexOf(to)
  return xml.slice(0, at) + setAttrs(to, { ...missing, ...(ignorable && { 'mc:Ignorable': ignorable }) }) + xml.slice(at + to.length)
}

function rootTagOf(xml: string): string | undefined {
  const from = /<[A-Za-z]/.exec(xml)?.index
  return from === undefined ? undefined : startTagOf(xml.slice(from))
}
