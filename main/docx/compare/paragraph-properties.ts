// The properties of a paragraph: its look, its end, and the section that ends with it.

import { element, joinXml, openTag, splitElement, type XmlChild } from '../../office-graphics/markup'
import { contentOf, withOldFormat } from './properties'
import type { Story } from './story'

/** A section ends with one paragraph only. */
export function withoutPlace(pPr: string): string {
  return pPr && joinedProperties(childrenOf(pPr).filter(({ name }) => name !== 'w:sectPr'))
}

export function paragraphProperties(now: string, old: string, story: Story): string {
  const [nowParts, oldParts] = [childrenOf(now), childrenOf(old)]
  const partOf = (parts: readonly XmlChild[], name: string): string => parts.find(part => part.name === name)?.xml ?? ''
  const [markNow, markOld] = [partOf(nowParts, 'w:rPr'), partOf(oldParts, 'w:rPr')]
  const mark = withOldFormat('w:rPr', markNow, markOld, story.change, story.isSameText(markNow, markOld, { now, old }))
  const [sectionNow, sectionOld] = [partOf(nowParts, 'w:sectPr'), partOf(oldParts, 'w:sectPr')]
  const section = sectionNow && sectionOld ? story.section(sectionNow, sectionOld) : sectionNow
  const [own, before] = [paragraphLook(now), paragraphLook(old)]
  const changed = withOldFormat('w:pPr', own, before, story.change, story.isSameLine(own, before))
  const record = changed === own ? '' : contentOf(changed).slice(contentOf(own).length)
  return joinedProperties([{ name: '', xml: contentOf(own) + mark + section + record }])
}

/** What a `w:pPr` says of the paragraph, and neither of its end nor of its section. */
export function paragraphLook(pPr: string): string {
  return joinedProperties(childrenOf(pPr).filter(({ name }) => name !== 'w:rPr' && name !== 'w:sectPr'))
}

function childrenOf(pPr: string): XmlChild[] {
  return splitElement(pPr, 'w:pPr')?.children ?? []
}

function joinedProperties(parts: readonly XmlChild[]): string {
  const content = joinXml(parts)
  return content && `${openTag(element('w:pPr'))}${content}</w:pPr>`
}
