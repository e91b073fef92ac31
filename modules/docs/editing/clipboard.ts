// Copy and paste: exact inside the document, with formats, lists and tables from and to other programs.

import { DOMSerializer, Fragment, Slice, type Mark, type Node as DocNode } from 'prosemirror-model'
import { Plugin, type EditorState } from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'
import type { DocsApi } from '../../../bridge'
import type { ListReference } from '../../../main/docx'
import type { BlockMarkers } from '../layout/list-numbers'
import type { DocumentLook, ParagraphAttrs } from '../look/paragraph-look'
import { contentOf } from '../model/runs'
import type { DocsSchema } from '../model/schema'
import { storyAt } from '../model/stories'
import { withoutComments } from './comments'
import { copyPicture } from './copied-picture'
import { copiedText, plainText, withoutSectionEnd, type CopiedText } from './copied-text'
import type { ListSort } from './lists'
import { insertPictures } from './pictures'
import { readableHtml, type PasteTarget } from './pasted-html'
import { endsWithParagraph, pasteParagraphs, withoutLastEnd } from './whole-paragraphs'

export interface ClipboardOptions {
  schema: DocsSchema
  look: DocumentLook
  /** Made anew for each pasted text. */
  pasteTarget: () => PasteTarget
  headingLevel: (styleId: string | null) => number | undefined
  styleName: (styleId: string | null) => string | undefined
  listSort: (list: ListReference) => ListSort | undefined
  /**
   * The serializer looks markers up by the node itself, so they belong to the very nodes of the
   * copied slice.
   */
  markersOf: (doc: DocNode) => BlockMarkers
  copyImage: DocsApi['copyImage']
  isRecording: () => boolean
}

/**
 * A copy is remembered here under a random mark, and the serializer writes that mark into the
 * HTML. If the pasted HTML still contains it, the remembered slice is used in place of what was
 * parsed. A drag or another copy replaces what is remembered.
 */
export function clipboardPlugin(options: ClipboardOptions): Plugin {
  const { schema, pasteTarget } = options
  // Other programs get HTML; what comes back from there unchanged is put in as it was.
  let copied: (CopiedText & { mark: string; story: string | undefined; isWhole: boolean }) | undefined
  /** What was cut, with its tracked changes: they are still to be decided when it is back. */
  let moved: Slice | undefined
  /** What is dragged is serialized too, and must leave the clipboard alone. */
  let copying: 'copy' | 'cut' | undefined
  // Runs before ProseMirror's own handling of the event; answering false lets that go on to
  // transformCopied, which reads the flag.
  const beginCopy = (_: EditorView, { type }: ClipboardEvent): boolean => {
    copying = type === 'cut' ? 'cut' : 'copy'
    // Cleared once the event has been handled, or a later drag would pass for a copy.
    queueMicrotask(() => (copying = undefined))
    return false
  }
  // Given as a function, because each copy puts a new object into the variable.
  const serializer = new CopySerializer(options, () => copied)
  return new Plugin({
    props: {
      // ProseMirror calls this before it serializes, so mark and markers are ready for the HTML
      // and the plain text.
      transformCopied(slice, { state }) {
        const story = storyAt(state.selection.$head)?.key
        const isWhole = endsWithParagraph(state.selection) && state.selection.$from.parentOffset === 0
        copied = { ...copiedText(slice, state, options.markersOf), mark: crypto.randomUUID(), story, isWhole }
        // A plain copy or a drag also clears what an earlier cut had left.
        moved = copying === 'cut' && !options.isRecording() ? withoutSectionEnd(slice) : undefined
        const { firstChild, childCount } = slice.content
        if (copying && childCount === 1 && firstChild!.isAtom) void copyPicture(firstChild!, copied.mark, options.copyImage)
        return copied.slice
      },
      handleDOMEvents: { copy: beginCopy, cut: beginCopy },
      clipboardSerializer: serializer,
      clipboardTextSerializer: slice => plainText(slice.content, copied?.markers ?? new Map()),
      clipboardTextParser: (text, place) => plainSlice(text, schema, place.marks()),
      transformPastedHTML: html => readableHtml(html, pasteTarget()),
      handlePaste(view, event, given) {
        const html = event.clipboardData?.getData('text/html') ?? ''
        const isOwn = copied !== undefined && html.includes(copied.mark)
        const isElsewhere = isOwn && copied!.story !== storyAt(view.state.selection.$head)?.key
        // In another story the slice loses its kept blocks. In the same one, what was cut comes
        // first unless changes are being recorded, then the ordinary copy.
        const own = isOwn && (isElsewhere ? withoutKept(copied!.slice) : (!options.isRecording() && moved) || copied!.slice)
        // The cut slice goes in once; a second paste takes the ordinary copy.
        if (own === moved) moved = undefined
        const slice = own ? withoutComments(own, view.state.doc) : given
        const paragraphs = isOwn && copied!.isWhole && wholeOf(slice)
        // Without a transaction from here, the paste goes on below as a plain replacement.
        const tr = paragraphs && pasteParagraphs(view.state, paragraphs)
        if (tr) {
          view.dispatch(tr.scrollIntoView().setMeta('paste', true))
          return true
        }
        const whole = withFirstLook(slice, view.state, isOwn)
        const place = slice.content.childCount === 1 ? withoutLastEnd(view.state) : undefined
        // A foreign slice that needed no change is left to ProseMirror, by answering false below.
        if (isOwn || whole !== slice || place) {
          view.dispatch((place ?? view.state.tr).replaceSelection(whole).scrollIntoView().setMeta('paste', true))
          return true
        }
        // Files count only when there is no HTML, so content that comes with both goes in as text.
        return html === '' && pasteFiles(view, event.clipboardData?.files)
      },
      handleDrop(view, event, _, isMoved) {
        return !isMoved && pasteFiles(view, event.dataTransfer?.files)
      },
    },
  })
}

/** Without the empty start of the paragraph behind them. Nothing when there is more than paragraphs. */
function wholeOf({ content }: Slice): Slice | undefined {
  // Blocks A, B and an empty one give A and B; a lone empty paragraph gives nothing, and the
  // caller goes another way.
  const blocks = content.content.slice(0, content.lastChild?.content.size === 0 ? -1 : undefined)
  return blocks.length > 0 && blocks.every(block => block.isTextblock) ? new Slice(Fragment.from(blocks), 0, 0) : undefined
}

/** What the page only shows, such as a chart, lives on parts of the file that only its own header or text can name. Its words can go. */
function withoutKept({ content, openStart, openEnd }: Slice): Slice {
  const blocks = content.content.map(node => {
    if (node.type.name !== 'kept') return node
    const text = (node.attrs.block?.previewText as string | undefined) ?? ''
    // Without preview text the paragraph stays empty, since ProseMirror allows no empty text
    // nodes.
    return node.type.schema.node('paragraph', null, text ? [node.type.schema.text(text)] : [])
  })
  return new Slice(Fragment.fromArray(blocks), openStart, openEnd)
}

/** On an empty line a heading stays one, and so does a list item. A few words of a paragraph take the look of the line. */
function withFirstLook(slice: Slice, { selection }: EditorState, isOwn: boolean): Slice {
  const { $from, empty } = selection
  const { firstChild: first, childCount } = slice.content
  const isEmptyLine = empty && $from.parent.isTextblock && $from.parent.content.size === 0 && $from.parent.attrs.change === null
  const hasLook = first?.isTextblock && (first.attrs.styleId !== null || first.attrs.list !== null)
  // A single paragraph of our own may be just some words of it, so it does not count as whole; one
  // from elsewhere does.
  const isWhole = childCount > 1 || !isOwn
  // With an open start the first paragraph would merge into the empty line and take its look;
  // closed, it brings its own. Three paragraphs open 1 and 1 become 0 and 1, a single one 0 and 0.
  return isEmptyLine && hasLook && isWhole && slice.openStart > 0 ? new Slice(slice.content, 0, childCount > 1 ? slice.openEnd : 0) : slice
}

function pasteFiles(view: EditorView, files: FileList | undefined): boolean {
  const pictures = [...(files ?? [])].filter(file => /^image\/(?:png|jpeg|gif)$/.test(file.type))
  if (pictures.length === 0) return false
  // Not waited for: the answer must come at once, to keep the browser from handling the files
  // itself.
  void insertPictures(view, pictures)
  return true
}

function plainSlice(text: string, schema: DocsSchema, marks: readonly Mark[]): Slice {
  // "\r\n" is one break, so "a\r\n\r\nb" gives three paragraphs, the middle one empty.
  const paragraphs = text.split(/\r\n?|\n/).map(line => {
    const content: DocNode[] = []
    contentOf([{ text: line }], schema).forEach(node => content.push(node.mark(marks)))
    return schema.node('paragraph', null, content)
  })
  // Open at both ends, so the first and last lines join the text around the cursor.
  return new Slice(Fragment.from(paragraphs), 1, 1)
}

/** Plain HTML with the formats written out, as word processors and mail programs read it. */
class CopySerializer extends DOMSerializer {
  readonly #copied: () => (CopiedText & { mark: string; isWhole: boolean }) | undefined

  constructor(
    { schema, look, headingLevel, styleName, listSort }: ClipboardOptions,
    copied: () => (CopiedText & { mark: string; isWhole: boolean }) | undefined,
  ) {
    const nodes = DOMSerializer.nodesFromSchema(schema)
    const marks = DOMSerializer.marksFromSchema(schema)
    // The functions below use the parameter, as the private field cannot be set before super
    // returns.
    super(
      {
        ...nodes,
        paragraph: node => {
          const { attrs } = node
          const level = headingLevel(attrs.styleId)
          const { align } = look.paragraph(attrs as ParagraphAttrs)
          const style = align ? `text-align:${align}` : null
          const marker = copied()?.markers.get(node)
          // "12." gives the value 12; "3.2" or "a)" gives none.
          const [, value] = /^(\d+)\.$/.exec(marker ?? '') ?? []
          const sort = attrs.list && listSort(attrs.list)
          // An item is a bullet, a plain number outside a legal list, or a list paragraph without
          // a marker. The rest carry their marker as text.
          const isItem = attrs.list && (sort === 'bullet' || (value && sort !== 'legal') || marker === undefined)
          const name = isItem ? 'li' : level ? `h${Math.min(6, level)}` : 'p'
          const given = { style, 'data-style': styleName(attrs.styleId) }
          // Lists of other programs count 1, 2, 3: the number of a clause such as "3.2" is text there, and counts on in documents of ours.
          const clause = { ...given, 'data-clause': sort === 'legal' ? attrs.list.ilvl : null }
          if (!isItem)
            return marker ? [name, clause, ['span', { 'data-number': '' }, `${marker}\u00a0`], ['span', {}, 0]] : [name, given, 0]
          // Kind and depth, such as "ol1", for groupLists, which removes them again.
          return [name, { ...given, value, 'data-in': `${sort === 'bullet' ? 'ul' : 'ol'}${attrs.list.ilvl}` }, 0]
        },
        // HTML would otherwise collapse the tab into a space.
        tab: () => ['span', { style: 'white-space:pre' }, '\t'],
        break: () => ['br'],
      },
      {
        ...marks,
        link: ({ attrs }) => ['a', { href: attrs.link.href }, 0],
        format: ({ attrs }) => ['span', { style: look.text(attrs.format).replace(/line-height:[^;]*;/, '') }, 0],
      },
    )
    this.#copied = copied
  }

  override serializeFragment(
    fragment: Fragment,
    options?: { document?: Document },
    target?: HTMLElement | DocumentFragment,
  ): HTMLElement | DocumentFragment {
    // A target means that ProseMirror is filling a node inside; trimming, grouping and marking
    // belong to the outermost call alone.
    const isBegun = !target && this.#copied()?.isWhole && fragment.childCount > 1 && fragment.lastChild!.content.size === 0
    const whole = isBegun ? fragment.cut(0, fragment.size - fragment.lastChild!.nodeSize) : fragment
    const dom = super.serializeFragment(whole, options, target)
    if (target) return dom
    groupLists(dom)
    for (const table of dom.querySelectorAll('table')) drawLines(table)
    const [first] = dom.children
    // Comes after the grouping, since the first element may by then be a new list. handlePaste
    // looks for this mark.
    if (first instanceof HTMLElement) first.dataset.copy = this.#copied()?.mark
    return dom
  }
}

/** On the page a style sheet draws the lines that a cell has from its table. */
function drawLines(table: HTMLTableElement): void {
  table.style.borderCollapse = 'collapse'
  const rows = [...table.rows]
  for (const row of rows) {
    for (const cell of row.cells) {
      // In a table of two by two, the upper right cell gets --top, --inside-h below, --inside-v on
      // the left and --right.
      const lines = {
        top: row === rows[0] ? '--top' : '--inside-h',
        bottom: row === rows.at(-1) ? '--bottom' : '--inside-h',
        left: cell === row.cells[0] ? '--left' : '--inside-v',
        right: cell.nextElementSibling ? '--inside-v' : '--right',
      }
      for (const [side, name] of Object.entries(lines)) {
        const line = table.style.getPropertyValue(name)
        // A border that the cell sets itself wins over the table's.
        if (line && !cell.style.getPropertyValue(`border-${side}-style`)) cell.style.setProperty(`border-${side}`, line)
      }
    }
  }
}

/** Items of one list become one; deeper ones go into a list inside it. */
function groupLists(parent: ParentNode): void {
  // The lists that are open now, each at the index of its depth.
  let open: HTMLElement[] = []
  // A copy, because children is live and the items are moved out while the loop runs.
  for (const item of Array.from(parent.children)) {
    const [, name, depth] = /^(ul|ol)(\d)$/.exec((item as HTMLElement).dataset.in ?? '') ?? []
    if (!name) {
      // Anything between two items ends all open lists, so the next item begins a new one.
      open = []
      continue
    }
    delete (item as HTMLElement).dataset.in
    // An item of depth 0 after one of depth 2 cuts three open lists down to the first.
    open.length = Math.min(open.length, Number(depth) + 1)
    // Same depth but another kind: a bullet after a number closes that list and gets its own.
    if (open.length > 0 && open.length === Number(depth) + 1 && open.at(-1)!.localName !== name) open.pop()
    // An item of depth 2 with nothing open makes three nested lists, all of its own kind.
    while (open.length <= Number(depth)) {
      const list = item.ownerDocument.createElement(name)
      const outer = open.at(-1)
      if (outer) outer.append(list)
      else item.before(list)
      open.push(list)
    }
    open.at(-1)!.append(item)
  }
}
