// A paragraph, a table or a row that only one version has, recorded as such.

import { element, joinXml, splitElement } from '../../office-graphics/markup'
import type { RevisionRecord } from '../model'
import { changeAttributes } from '../parts/paragraph-mark'
import { blockRevisionXml } from '../write'
import { withControlsIn } from './controls'
import { withPlainFields } from './pieces'
import type { Story } from './story'

const LOST_TEXT = /<(\/?)w:del(Text|InstrText)(?=[\s/>])/g

/** A block that only one version has. */
export function recorded(xml: string, kind: RevisionRecord['kind'], story: Story, move?: string): string {
  const own = withPlainFields(kind === 'del' ? story.adopted(xml) : xml)
  const change = withControlsIn(blockRevisionXml(own, { kind, ...story.change }), kind)
  return move === undefined ? change : asMove(change, kind, move, story)
}

/** The same records with other names, and where the moved text begins and ends. */
function asMove(xml: string, kind: RevisionRecord['kind'], name: string, story: Story): string {
  const moved = kind === 'del' ? 'moveFrom' : 'moveTo'
  const named = xml
    .replace(new RegExp(`<(/?)w:${kind}(?=[\\s/>])`, 'g'), `<$1w:${moved}`)
    .replace(LOST_TEXT, (_, end: string, name: string) => `<${end}w:${name === 'Text' ? 't' : 'instrText'}`)
  const id = story.newNumber()
  const start = element(`w:${moved}RangeStart`, { ...changeAttributes(story.change, id), 'w:name': name })
  const end = element(`w:${moved}RangeEnd`, { 'w:id': id })
  const paragraph = splitElement(named, 'w:p')
  if (!paragraph) return named
  const [pPr, ...content] = paragraph.children
  return `${paragraph.startTag}${pPr!.xml}${start}${joinXml(content)}${end}</w:p>`
}
