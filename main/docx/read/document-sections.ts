// The sections of a document, in order: what each says about its pages, and which block ends it.

import { firstTag, rawAttr, readAttr, startTags, wholeAttr } from '../../office-graphics/markup'
import { xmlFlagOn } from '../markup/on-off'
import { present, type NoteNumbering, type ParsedDocx, type SectionSettings } from '../model'
import { withOldLooks } from '../parts/old-looks'
import { sectionSettingsFromXml } from '../parts/sections'
import { noteNumberingOf } from './note-numbering'
import { sectionsOf } from './text/section-lookup'

export type HfType = 'default' | 'first' | 'even'

export interface DocSection {
  /** `docxIndex` of the block with its properties; the section ends with it. */
  lastBlockIndex: number
  settings: SectionSettings
  /** Such as "continuous"; a section begins on a new page unless it says otherwise. */
  startType: string
  /** The first page has a header and footer of its own. */
  titlePg: boolean
  pageNumberStart?: number
  pageNumberFormat?: string
  noteNumbering?: NoteNumbering
  /** What it said of its pages before a tracked change that is still to be decided. */
  old?: Pick<DocSection, 'settings' | 'startType' | 'titlePg' | 'pageNumberStart' | 'pageNumberFormat'>
  /** Keys of `hfParts`. A kind that is not named is taken from the section before. */
  headers: Partial<Record<HfType, string>>
  footers: Partial<Record<HfType, string>>
}

/** At least one: a body that says nothing has a section with the usual page. */
export function readSections({ internal, extras, blocks }: ParsedDocx): DocSection[] {
  const { elements } = extras
  const sections = sectionsOf(internal.documentXml).map(({ xml, end }) => {
    const index = elements.findIndex(element => element.end >= end)
    return sectionOf(xml, index < 0 ? blocks.length - 1 : index)
  })
  const last = sections.at(-1)
  const hasEnd = last !== undefined && last.lastBlockIndex >= blocks.length - 1
  return hasEnd ? sections : [...sections, sectionOf('', Math.max(0, blocks.length - 1))]
}

function sectionOf(xml: string, lastBlockIndex: number): DocSection {
  const oldXml = withOldLooks(xml)
  return present<DocSection>({
    lastBlockIndex,
    ...pagesOf(xml),
    old: oldXml === undefined ? undefined : pagesOf(oldXml),
    noteNumbering: noteNumberingOf(xml),
    headers: referencesOf(xml, 'w:headerReference'),
    footers: referencesOf(xml, 'w:footerReference'),
  })
}

function pagesOf(xml: string): NonNullable<DocSection['old']> {
  const pageNumbers = firstTag(xml, 'w:pgNumType')
  return present<NonNullable<DocSection['old']>>({
    settings: sectionSettingsFromXml(xml),
    startType: readAttr(firstTag(xml, 'w:type'), 'w:val') ?? 'nextPage',
    titlePg: xmlFlagOn(xml, 'w:titlePg'),
    pageNumberStart: wholeAttr(pageNumbers, 'w:start'),
    pageNumberFormat: readAttr(pageNumbers, 'w:fmt'),
  })
}

function referencesOf(xml: string, name: string): Partial<Record<HfType, string>> {
  const found: Partial<Record<HfType, string>> = {}
  for (const tag of startTags(xml, name)) {
    const type = rawAttr(tag, 'w:type')
    found[type === 'first' || type === 'even' ? type : 'default'] ??= readAttr(tag, 'r:id')
  }
  return found
}
