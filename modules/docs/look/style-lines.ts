// Lines of a paragraph's style under or through its text. No part of a paragraph can take off those that the whole has, so where some text
// is to have none, each text gets its own.

import { Fragment, type Node } from 'prosemirror-model'
import type { CharacterFormat } from '../../../main/docx'
import { formatOf } from '../records/runs'
import type { DocumentLook } from './document-look'

type Lines = Pick<CharacterFormat, 'underline' | 'strike'>

export function takesOffLines(paragraph: Node): boolean {
  return paragraph.children.some(({ marks }) => {
    const { underline, strike } = formatOf(marks)
    return underline === false || strike === false
  })
}

/** What in a block has lines of its paragraph's style for itself, with its places there and how it looks. */
export function ownLines(block: Node, look: DocumentLook): { from: number; to: number; css: string }[] {
  const found: ReturnType<typeof ownLines> = []
  const read = (paragraph: Node, start: number): void => {
    if (!takesOffLines(paragraph)) return
    paragraph.forEach((node, offset) => {
      const lines = linesFor(node, paragraph, look)
      if (lines) found.push({ from: start + offset, to: start + offset + node.nodeSize, css: look.text(lines) })
    })
  }
  if (block.isTextblock) read(block, 1)
  else {
    block.descendants((node, at) => {
      if (node.isTextblock) read(node, at + 2)
      return !node.isTextblock
    })
  }
  return found
}

/** The block with these lines as formats of its texts. */
export function withOwnLines(block: Node, look: DocumentLook): Node {
  if (!block.isTextblock) return block.copy(Fragment.from(block.children.map(child => (child.isLeaf ? child : withOwnLines(child, look)))))
  if (!takesOffLines(block)) return block
  const { format } = block.type.schema.marks
  const lined = block.children.map(node => {
    const lines = linesFor(node, block, look)
    return lines ? node.mark(format!.create({ format: { ...formatOf(node.marks), ...lines } }).addToSet(node.marks)) : node
  })
  return block.copy(Fragment.from(lined))
}

/** The lines of the style that the text says nothing about. */
function linesFor(node: Node, { attrs: { styleId } }: Node, look: DocumentLook): Lines | undefined {
  const { underline, strike } = look.styleText(styleId as string | null)
  const own = formatOf(node.marks)
  const lines: Lines = {
    ...(underline && own.underline === undefined && { underline }),
    ...(strike && own.strike === undefined && { strike }),
  }
  return Object.keys(lines).length > 0 ? lines : undefined
}
