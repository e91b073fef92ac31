// Which section a place in the main document part belongs to. Sections are told by the properties at their end.

import { TagCursor } from '../markup/tag-cursor'
import type { SectionSettings } from '../model'
import { sectionSettingsFromXml } from '../parts/sections'

interface SectionEnd {
  xml: string
  end: number
  /** Read when the section is first asked for. */
  settings?: SectionSettings
}

export function sectionLookup(documentXml: string): (offset: number) => SectionSettings {
  const sections = sectionEnds(documentXml)
  if (sections.length === 0) sections.push({ xml: '', end: documentXml.length })
  return offset => {
    let low = 0
    for (let high = sections.length - 1; low < high;) {
      const middle = (low + high) >> 1
      if (sections[middle]!.end > offset) high = middle
      else low = middle + 1
    }
    const section = sections[low]!
    return (section.settings ??= sectionSettingsFromXml(section.xml))
  }
}

/** A tracked change keeps the earlier properties inside the element. */
function sectionEnds(xml: string): SectionEnd[] {
  const sections: SectionEnd[] = []
  for (let start = xml.indexOf('<w:sectPr'); start >= 0; start = xml.indexOf('<w:sectPr', start + 1)) {
    const tags = new TagCursor(xml, start)
    if (!tags.next() || tags.name !== 'w:sectPr') continue
    let depth = tags.kind === 'open' ? 1 : 0
    while (depth > 0 && tags.next()) depth += tags.kind === 'open' ? 1 : tags.kind === 'close' ? -1 : 0
    sections.push({ xml: xml.slice(start, tags.end), end: tags.end })
    start = tags.end - 1
  }
  return sections
}
