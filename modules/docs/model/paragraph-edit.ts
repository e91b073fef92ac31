// What makes the paragraph that the file has look as it does on the page.

import type { ListReference, ParagraphEdit, ParagraphLookEdit, ParagraphToggle, RevisionRecord } from '../../../main/docx'
import type { ParagraphAttrs } from '../look/paragraph-look'
import type { FormatChange } from './schema'

export const PARAGRAPH_TOGGLES = [
  'keepNext',
  'keepLines',
  'pageBreakBefore',
  'widowControl',
  'contextualSpacing',
] as const satisfies ParagraphToggle[]

export interface StyleLists {
  /** The list in which paragraphs of this style are by the style alone. */
  ofStyle(styleId: string | null): ListReference | undefined
}

export interface WrittenAttrs extends ParagraphAttrs {
  change: RevisionRecord | null
  formatChange: FormatChange | null
}

/** `old` is how the file's paragraph was read, if it has one. */
export function paragraphEdit(attrs: WrittenAttrs, old: WrittenAttrs | undefined, lists: StyleLists): ParagraphEdit {
  const { change, formatChange } = attrs
  const edit: ParagraphEdit = lookEdit(attrs, old, lists)
  if (!isSame(old?.change ?? null, change)) edit.mark = change
  if (!isSame(old?.formatChange ?? null, formatChange)) {
    edit.formatChange = formatChange && { ...formatChange, old: lookEdit(formatChange.old, old, lists) }
  }
  return edit
}

function lookEdit({ styleId, list, format }: ParagraphAttrs, old: ParagraphAttrs | undefined, lists: StyleLists): ParagraphLookEdit {
  const edit: ParagraphLookEdit = {}
  if (!old || old.styleId !== styleId) edit.styleId = styleId
  if (!old || !isSame(old.list, list)) {
    const ofStyle = lists.ofStyle(styleId) ?? null
    edit.list = isSame(list, ofStyle) ? null : (list ?? { numId: '0', ilvl: 0 })
  }
  if (!old || !isSame(old.format, format)) edit.format = format
  const toggles = ([...PARAGRAPH_TOGGLES, 'suppressLineNumbers'] as const)
    .filter(name => old?.format[name] !== format[name])
    .map(name => [name, format[name] ?? null])
  if (toggles.length > 0) edit.toggles = Object.fromEntries(toggles)
  return edit
}

export function isSame(a: unknown, b: unknown): boolean {
  return a === b || JSON.stringify(a) === JSON.stringify(b)
}
