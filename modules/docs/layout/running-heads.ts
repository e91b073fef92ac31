// Headers may tell what their page is about: the field STYLEREF says the heading that begins there, or else the one that goes on. Another
// counts the pages of the section.

import type { Node } from 'prosemirror-model'
import { liveWords } from '../model/live-text'
import { inNestedBlocks, oncePerNode } from '../model/once-per-node'
import { instructionOf } from '../records/field-xml'
import type { ShownDocument } from '../records/messages'
import type { PieceFields } from '../records/runs'
import { styleNamed } from '../records/styles'

const HEAD = /STYLEREF|SECTIONPAGES/
/** Those that want the number of a heading, or its place, keep what the file says. */
const STYLE_FIELD = /^STYLEREF\s+(?:"([^"]+)"|([^\s\\]+))((?:\s*\\(?:l|\*\s*(?:MERGEFORMAT|CHARFORMAT)))*)\s*$/i

interface StyledParagraph {
  at: number
  node: Node
}

const styledParagraphs = inNestedBlocks((node, at): readonly StyledParagraph[] =>
  node.isTextblock && node.attrs.styleId ? [{ at, node }] : [],
)

/** The fields of a header. */
export function headsIn(story: Node | undefined): readonly string[] {
  return story ? headsOf(story) : []
}

const headsOf = oncePerNode((story): readonly string[] => {
  const found: string[] = []
  story.descendants(({ attrs }) => {
    const fields = attrs.fields as PieceFields | undefined
    if (fields && HEAD.test(fields.fieldXml ?? '')) found.push(instructionOf(fields))
  })
  return found
})

/** For the element of a field, which the page fills. */
export function markRunningHead(element: HTMLElement, fields: PieceFields): void {
  if (HEAD.test(fields.fieldXml ?? '')) element.dataset.head = instructionOf(fields)
}

/** What the headers in an element say on the page whose text lies between these places. */
export function fillRunningHeads(element: HTMLElement, words: (instruction: string) => string | undefined): void {
  for (const head of element.querySelectorAll<HTMLElement>('[data-head]')) head.textContent = words(head.dataset.head!) ?? head.textContent
}

export function runningHead(
  doc: Node,
  styles: ShownDocument['styles'],
  instruction: string,
  { from, to }: { from: number; to: number },
): string | undefined {
  const [, quoted, plain, switches = ''] = STYLE_FIELD.exec(instruction) ?? []
  const name = quoted ?? plain
  if (name === undefined) return undefined
  // "Heading 1" has another name in each language, and the file tells only the English one.
  const level = Number(/(?:^|\D)([1-9])$/.exec(name)?.[1])
  const style = styleNamed(styles, name) ?? styleNamed(styles, `heading ${level}`)
  const all = styledParagraphs(doc).filter(({ node }) => node.attrs.styleId === style?.styleId && liveWords(node).trim() !== '')
  const here = all.filter(({ at }) => at + 1 >= from && at + 1 < to)
  const found = (/\\l/i.test(switches) ? here.at(-1) : here[0]) ?? all.findLast(({ at }) => at < from) ?? all[0]
  return found && liveWords(found.node).trim()
}
