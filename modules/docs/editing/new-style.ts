// A style made of what the selected paragraph looks like. The paragraph then says no more than that it has it.

import type { Node } from 'prosemirror-model'
import type { Transaction } from 'prosemirror-state'
import type { CharacterFormat, ParagraphFormat, StyleMerge } from '../../../main/docx'
import { defaultStyle, styleNamed } from '../records/styles'
import { formatOf } from '../records/runs'
import type { DocsEditor } from './editor'
import { selectedParagraphs } from './paragraph-format'
import { withNewStyle } from './restyling'

/** What a style can say of text, by the fields of its runs. */
const TEXT_FIELDS = ['bold', 'italic', 'underline', 'strike', 'color', 'sizeHalfPoints', 'caps', 'fontAscii', 'font'] as const

/**
 * The look comes from the first selected paragraph alone, and its text format from that
 * paragraph's first child, while every selected paragraph gets the style and an empty format of
 * its own. Without a selected paragraph nothing is done.
 */
export async function makeStyle(editor: DocsEditor, name: string): Promise<void> {
  const { shown, view } = editor
  const same = styleNamed(shown.styles, name)
  // A name that is already there keeps its id, so that style is defined anew and no second one
  // appears beside it.
  const styleId = same ? same.styleId : freeId(name, shown.styles)
  const [first] = selectedParagraphs(view.state)
  if (!first) return
  const { node } = first
  const text = formatOf(node.firstChild?.marks ?? [])
  const basedOn = (node.attrs.styleId as string | null) ?? defaultStyle(shown.styles)?.styleId
  const look = { rPr: textMerge(text), pPr: paragraphMerge(node) }
  // `basedOn` is left out when the paragraph already has the style being made, since a style must
  // not be based on itself.
  await editor.restyle(
    edits => withNewStyle(edits, { styleId, name, ...(basedOn !== styleId && { basedOn }) }, look),
    tr => {
      for (const { node: paragraph, at } of selectedParagraphs(view.state)) {
        tr.setNodeMarkup(at, undefined, { ...paragraph.attrs, styleId, format: {} })
        dropFormat(tr, paragraph, at, text)
      }
    },
  )
}

function freeId(name: string, styles: ReadonlyMap<string, unknown>): string {
  const plain = name.replace(/[^A-Za-z0-9]/g, '') || 'Style'
  let id = plain
  // Numbers start at 2 and go behind the whole name: "Lease 1" becomes `Lease1`, and when that is
  // taken `Lease12`, then `Lease13`.
  for (let number = 2; styles.has(id); number++) id = `${plain}${number}`
  return id
}

function textMerge({ bold, italic, underline, strike, color, sizeHalfPoints, caps, fontAscii, font }: CharacterFormat): StyleMerge['rPr'] {
  return { bold, italic, underline, strike, color, sizeHalfPoints, caps, font: fontAscii ?? font }
}

function paragraphMerge({ attrs }: Node): StyleMerge['pPr'] {
  const format = attrs.format as ParagraphFormat
  return {
    align: format.align,
    keepNext: format.keepNext,
    keepLines: format.keepLines,
    pageBreakBefore: format.pageBreakBefore,
    widowControl: format.widowControl,
    contextualSpacing: format.contextualSpacing,
    list: attrs.list ?? undefined,
    leftIndentTwips: format.indentLeft,
    rightIndentTwips: format.indentRight,
    firstLineIndentTwips: format.indentFirstLine,
    spaceBeforeTwips: format.spaceBefore,
    spaceAfterTwips: format.spaceAfter,
    lineTwips: format.lineRawTwips,
    lineRule: format.lineRule,
  }
}

/** What the style says now. Words that look different keep that. */
function dropFormat(tr: Transaction, paragraph: Node, at: number, style: CharacterFormat): void {
  const { schema } = paragraph.type
  paragraph.forEach((node, offset) => {
    const format = { ...formatOf(node.marks) }
    // A field goes only when both say the same. With a bold style, a run with `bold: false` keeps
    // that, and fields the style leaves undefined are not touched.
    for (const field of TEXT_FIELDS) if (style[field] !== undefined && format[field] === style[field]) delete format[field]
    // Offsets count from inside the paragraph, hence the 1 for its opening: a paragraph at 10 with
    // a run at offset 4, 5 long, gives 15 to 20.
    const [from, to] = [at + 1 + offset, at + 1 + offset + node.nodeSize]
    if (Object.keys(format).length > 0) tr.addMark(from, to, schema.marks.format!.create({ format }))
    else tr.removeMark(from, to, schema.marks.format!)
  })
}
