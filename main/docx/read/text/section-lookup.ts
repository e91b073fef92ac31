// Which section a place in the main document part belongs to. Sections are told by the properties at their end.

import { TagCursor } from '../../../office-graphics/markup'
import type { SectionSettings } from '../../model'
import { sectionSettingsFromXml } from '../../parts/sections'

export interface Section {
  /** The `w:sectPr` of the section. */
  xml: string
  end: number
  /** Read when the section is first asked for. */
  settings?: SectionSettings
}

/** A tracked change keeps the earlier properties inside the element. */
export function sectionsOf(xml: string): Section[] {
  const sections: Section[] = []
  for (let start = xml.indexOf('<w:sectPr'); start >= 0; start = xml.indexOf('<w:sectPr', start + 1)) {
    const tags = new TagCursor(xml, start)
    if (!tags.next() || tags.name !== 'w:sectPr') continue
    let depth = tags.kind === 'open' ? 1 : 0
    while (depth > 0 && tags.next()) depth += tags.kind === 'open' ? 1 : tags.kind === 'close' ? -1 : 0
    sections.push({ xml: xml.slice(start, tags.to), end: tags.to })
    start = tags.to - 1
  }
  return sections
}

export function sectionLookup(sections: readonly Section[]): (offset: number) => SectionSettings {
  const standard = sections.length > 0 ? undefined : sectionSettingsFromXml('')
  return offset => {
    if (standard) return standard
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
