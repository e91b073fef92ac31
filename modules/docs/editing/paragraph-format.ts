// Formats of paragraphs: every paragraph that the selection touches.

import type { Node } from 'prosemirror-model'
import { NodeSelection, type Command, type EditorState, type Transaction } from 'prosemirror-state'
import type { ListReference, ParagraphFormat } from '../../../main/docx'
import { isDeleted } from '../model/live-text'
import type { DocumentLook } from '../look/document-look'
import { swappedAlign, type ParagraphAttrs } from '../look/paragraph-look'
import { changedDrawing } from './drawings'

export type ParagraphChange = { [Field in keyof ParagraphFormat]?: ParagraphFormat[Field] | undefined }

const INDENT_STEP = 720

/** A field that is undefined goes back to what the style says. */
export function setParagraphFormat(change: ParagraphChange): Command {
  return changeParagraphs(({ format }) => ({ format: withChange(format, change) }))
}

/** Left is where the reader sees it, also where the style makes the paragraph run from right to left. Pictures between the paragraphs go along. */
export function setAlignment(align: NonNullable<ParagraphFormat['align']>, look: DocumentLook): Command {
  const alignText = changeParagraphs(attrs => {
    const isRightToLeftByStyle = look.paragraph(attrs).isRightToLeft && !attrs.format.bidi
    return { format: withChange(attrs.format, { align: isRightToLeftByStyle ? swappedAlign(align) : align }) }
  })
  return (state, dispatch, view) => {
    const { doc, selection } = state
    const pictures: { node: Node; at: number }[] = []
    doc.nodesBetween(selection.from, selection.to, (node, at) => {
      if (node.type.name === 'picture') pictures.push({ node, at })
    })
    if (pictures.length === 0) return alignText(state, dispatch, view)
    let { tr } = state
    alignText(state, aligned => (tr = aligned))
    const side = align === 'center' || align === 'right' ? align : 'left'
    for (const { node, at } of pictures) tr.replaceWith(at, at + node.nodeSize, changedDrawing(node, { align: side }))
    if (selection instanceof NodeSelection) tr.setSelection(NodeSelection.create(tr.doc, selection.from))
    dispatch?.(tr.scrollIntoView())
    return true
  }
}

/** The text keeps its own formats, the paragraph loses those that the old style needed. `list` is the one that comes with the style. */
export function setStyle(styleId: string | null, list: ListReference | null = null): Command {
  return changeParagraphs(({ format }) => ({
    styleId,
    list,
    format: withoutIndents(format),
  }))
}

export function changeIndent(direction: 1 | -1): Command {
  return changeParagraphs(({ format }) => {
    const indent = Math.max(0, (format.indentLeft ?? 0) + direction * INDENT_STEP)
    return { format: withChange(format, { indentLeft: indent || undefined }) }
  })
}

/** Line heights as multiples of a single line. */
export function setLineSpacing(lineSpacing: number): Command {
  return setParagraphFormat({ lineSpacing, lineRule: 'auto', lineRawTwips: Math.round(lineSpacing * 240) })
}

/** Right to left, and back: what stood at the start stays there. */
export const toggleDirection: Command = (state, dispatch, view) => {
  const bidi = selectedParagraphs(state)[0]?.node.attrs.format.bidi ? undefined : (true as const)
  return changeParagraphs(({ format }) => {
    return { format: withChange(format, { bidi, align: swappedAlign(format.align) }) }
  })(state, dispatch, view)
}

export function changeParagraphs(change: (attrs: ParagraphAttrs, node: Node) => Partial<ParagraphAttrs>): Command {
  return (state, dispatch) => {
    const paragraphs = selectedParagraphs(state)
    if (paragraphs.length === 0) return false
    if (dispatch) {
      const { tr } = state
      for (const { node, at } of paragraphs) setAttrs(tr, at, node, change(node.attrs as ParagraphAttrs, node))
      dispatch(tr.scrollIntoView())
    }
    return true
  }
}

/** One of which the selection has nothing but its start is not meant. */
export function selectedParagraphs({ doc, selection }: Pick<EditorState, 'doc' | 'selection'>): { node: Node; at: number }[] {
  const found = new Map<number, Node>()
  for (const { $from, $to } of selection.ranges) {
    doc.nodesBetween($from.pos, $to.pos, (node, at, parent, index) => {
      const isOnlyBegun = $from.pos <= at && at + 1 === $to.pos
      if (node.isTextblock && !node.attrs.isLocked && !isOnlyBegun) {
        found.set(at, node)
        const lasting = lastingPart(parent!, index, at)
        if ((selection.empty || hasLiveText(node)) && !lasting.node.attrs.isLocked) found.set(lasting.at, lasting.node)
      }
      return !node.isTextblock && !node.attrs.isLocked
    })
  }
  return Array.from(found, ([at, node]) => ({ node, at })).toSorted((one, other) => one.at - other.at)
}

/** A paragraph whose end was deleted goes on in the next one. This is the one of them whose look both have when that is accepted. */
function lastingPart(parent: Node, index: number, at: number): { node: Node; at: number } {
  const goesOn = (node: Node | null): boolean => Boolean(node?.isTextblock && node.attrs.change?.kind === 'del')
  while (goesOn(parent.maybeChild(index - 1))) at -= parent.child(--index).nodeSize
  while (goesOn(parent.child(index)) && !hasLiveText(parent.child(index)) && parent.maybeChild(index + 1)?.isTextblock)
    at += parent.child(index++).nodeSize
  return { node: parent.child(index), at }
}

function hasLiveText({ children }: Node): boolean {
  return !children.every(isDeleted)
}

function setAttrs(tr: Transaction, at: number, node: Node, attrs: Partial<ParagraphAttrs>): void {
  tr.setNodeMarkup(at, undefined, { ...node.attrs, ...attrs }, node.marks)
}

export function withChange(format: ParagraphFormat, change: ParagraphChange): ParagraphFormat {
  return Object.fromEntries(Object.entries({ ...format, ...change }).filter(([, value]) => value !== undefined)) as ParagraphFormat
}

/** For paragraphs whose indents come from elsewhere now, or from nowhere. */
export function withoutIndents(format: ParagraphFormat): ParagraphFormat {
  return withChange(format, { indentLeft: undefined, indentFirstLine: undefined })
}
