// The header and footer of printed pages. Those that a sheet has for its first or even pages alone stay.

import { editChild, filledElement, readRoot } from '../../../office-graphics/markup'
import { escapeXmlText } from '../../../office-graphics/xml'
import type { HeaderFooterParts, WorkbookPageSetupState } from '../../contract'
import { editWorksheetChild } from '../../package'
import { PageSetupError } from './errors'

const ORDER = ['oddHeader', 'oddFooter', 'evenHeader', 'evenFooter', 'firstHeader', 'firstFooter']
/** All three parts together. A file with more counts as damaged. */
const MAX_LENGTH = 255

export function changeHeaderFooter(worksheetXml: string, state: Pick<WorkbookPageSetupState, 'header' | 'footer'>): string {
  const { header, footer } = state
  if (header === undefined && footer === undefined) return worksheetXml
  return editWorksheetChild(worksheetXml, 'headerFooter', (old = '<headerFooter/>') => {
    const withHeader = header === undefined ? old : setText(old, 'oddHeader', 'header', header)
    const changed = footer === undefined ? withHeader : setText(withHeader, 'oddFooter', 'footer', footer)
    return readRoot(changed)?.children.length === 0 ? undefined : changed
  })
}

function setText(xml: string, name: string, what: string, parts: HeaderFooterParts | null): string {
  const text = parts ? encodeHeaderFooterSections(parts) : ''
  if (text.length > MAX_LENGTH) {
    throw new PageSetupError(`The ${what} is longer than ${MAX_LENGTH} characters and cannot be saved to xlsx — shorten it.`, {
      code: 'text-too-long',
    })
  }
  return editChild(xml, ORDER, name, () => filledElement(name, escapeXmlText(text)))
}

function encodeHeaderFooterSections({ left, center, right }: HeaderFooterParts): string {
  const section = (code: string, text: string | undefined): string => (text ? `&${code}${withWholeSigns(text)}` : '')
  return section('L', left) + section('C', center) + section('R', right)
}

/** The texts may hold codes of their own, such as "&P" for the number of the page. The sign in "Silva & Costa" is none, and is written twice. */
function withWholeSigns(text: string): string {
  return text.replaceAll(/&([A-Z&"\d+-])?/gi, (all, code: string | undefined) => (code === undefined ? '&&' : all))
}
