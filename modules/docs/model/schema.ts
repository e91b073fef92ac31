// The editor's document. Every node that comes from the file names its element there; what the page can't edit is one piece.

import { Schema, type Attrs, type DOMOutputSpec, type Node } from 'prosemirror-model'
import { WEB_AND_MAIL, linkTip, safeExternalUrl } from '../../../common'
import type { CharacterFormat, NoteNumbering, RevisionInfo, RevisionRecord, StoryKey } from '../../../main/docx'
import type { DocumentSettings, HeaderChoices, NewInk, Settlement, Source, StyleEdits, StylingAnswer } from '../records/messages'
import { tabStopsText } from '../look/tabs'
import type { BoxEdit } from '../records/boxes'
import type { MadeBlock } from '../records/made-blocks'
import { NO_BOOKMARKS } from '../records/bookmarks'
import { formatOf, isOffLine, isUnseen, type PieceFields } from '../records/runs'
import { commentElementId } from './comment-ranges'
import type { SectionEdits } from '../records/sections'
import { People } from '../look/people'
import { languageOf } from '../look/text-css'
import { breaksInCell, cellCss, rowCss, tableCss, type TableFields } from '../look/table-css'
import { shownColumns } from '../look/column-fit'
import type { DocumentLook } from '../look/document-look'
import type { ParagraphAttrs } from '../look/paragraph-look'
import { takesOffLines } from '../look/style-lines'

/** What draws a piece, a picture or a block that is only shown; the editor, the page layout and the printer all use it. */
export interface Drawings {
  piece(node: Node): HTMLElement
  block(node: Node): HTMLElement
}

export type DocsSchema = Schema<
  | 'doc'
  | 'stories'
  | 'story'
  | 'paragraph'
  | 'picture'
  | 'kept'
  | 'table'
  | 'table_row'
  | 'table_cell'
  | 'text'
  | 'tab'
  | 'break'
  | 'piece',
  'control' | 'link' | 'comment' | 'inserted' | 'deleted' | 'format'
>

/** What the user changed, and how the whole document looks with it. */
export interface DocumentStyling {
  edits: StyleEdits
  result: StylingAnswer
}

const NO_INKS: readonly NewInk[] = []

export interface FileNumbering {
  all: NoteNumbering
  /** Empty where no section counts for itself. */
  ofSections: ReadonlyMap<number, NoteNumbering>
}

/** Who changed the look of a paragraph, and how it was before. */
export interface FormatChange extends RevisionInfo {
  old: Pick<ParagraphAttrs, 'styleId' | 'list' | 'format'>
}

/** How tables and pages looked before tracked changes of the file, which are decided with all others: attributes of nodes by their sources. */
export interface OldLooks {
  parts: ReadonlyMap<Source, Attrs>
  sections: SectionEdits
}

const source = { default: null as Source | null, validate: 'string|null' }

/** What the user changed of a drawing of the file. */
const edit = { default: null as BoxEdit | null }

export function documentSchema(look: DocumentLook, drawings: Drawings, people = new People()): DocsSchema {
  const changeDom = (kind: 'inserted' | 'deleted', { author, date }: RevisionInfo): DOMOutputSpec => [
    'span',
    {
      role: kind === 'inserted' ? 'insertion' : 'deletion',
      class: kind,
      title: [author, date?.slice(0, 10)].filter(Boolean).join(', '),
      'data-person': people.numberOf(author),
    },
    0,
  ]
  return new Schema({
    nodes: {
      /**
       * `comments` are all those of the document once one was added or deleted; null while they are those of the file. `settled` tells
       * whether all tracked changes of the file were accepted or rejected, `sections` is what the user set for pages, by the names of
       * sections (see sections.ts), and `headers` what was changed of which headers and footers there are. `settings` and `styling` are
       * what was set for the whole document.
       */
      doc: {
        content: 'block+ stories?',
        attrs: {
          comments: { default: null },
          sections: { default: {} as SectionEdits },
          headers: { default: null as HeaderChoices | null },
          /** As the file says it for all notes, and for those of its sections by their names. */
          noteNumbering: { default: { all: {}, ofSections: new Map() } as FileNumbering },
          settled: { default: null as Settlement | null },
          oldLooks: { default: null as OldLooks | null },
          settings: { default: {} as DocumentSettings },
          styling: { default: null as DocumentStyling | null },
        },
      },
      /** Headers, footers and notes (see stories.ts). */
      stories: { content: 'story+', isolating: true, selectable: false, toDOM: () => ['div', { class: 'stories' }, 0] },
      story: {
        content: 'block+',
        isolating: true,
        selectable: false,
        attrs: { source, key: { default: '' as StoryKey | '' } },
        toDOM: () => ['div', { class: 'story' }, 0],
      },
      paragraph: {
        group: 'block cell_block',
        content: 'inline*',
        whitespace: 'pre',
        attrs: {
          source,
          styleId: { default: null },
          list: { default: null },
          format: { default: {} },
          change: { default: null },
          /** The change of its format. */
          formatChange: { default: null as FormatChange | null },
          bookmarks: { default: NO_BOOKMARKS },
          /** Drawn by hand since the document was opened. */
          inks: { default: NO_INKS },
          /** The name of the section that ends with this paragraph's mark (see sections.ts). */
          sectionEnd: { default: null as number | null },
          /** The next paragraph goes on in its line. */
          runsIn: { default: false },
          /** As the file has them; they say nothing of the paragraph as it is now. */
          commentEnds: { default: null },
          isLocked: { default: false },
        },
        parseDOM: [{ tag: 'p', getAttrs: givenAttrs }],
        toDOM: node => paragraphDom(node, look, people),
      },
      /** A picture in a paragraph of its own. `fields` are those of the engine's block, without its picture. */
      picture: {
        group: 'block',
        atom: true,
        draggable: true,
        attrs: { source, url: { default: '' }, widthPx: { default: 0 }, heightPx: { default: 0 }, fields: { default: {} }, edit },
        parseDOM: [{ tag: 'figure', getAttrs: givenAttrs }],
        toDOM: node => drawings.block(node),
      },
      /** Shown by what the engine could read of it. */
      kept: {
        group: 'block',
        atom: true,
        /** `made` says how one that the page has made is saved. */
        attrs: { source, block: { default: null }, made: { default: null as MadeBlock | null }, edit },
        parseDOM: [{ tag: 'aside[data-attrs]', getAttrs: givenAttrs }],
        toDOM: node => drawings.block(node),
      },
      table: {
        group: 'block cell_block',
        content: 'table_row+',
        tableRole: 'table',
        isolating: true,
        /** `columns` are widths in twips, `model` the rest of the engine's record. */
        attrs: { source, columns: { default: [] }, model: { default: {} }, isLocked: { default: false } },
        parseDOM: [{ tag: 'table', getAttrs: givenAttrs }],
        toDOM: node => tableDom(node, look),
      },
      table_row: {
        content: 'table_cell*',
        tableRole: 'row',
        attrs: {
          source,
          isHeader: { default: false },
          heightTwips: { default: null },
          isExactHeight: { default: false },
          /** Stays on one page. */
          cantSplit: { default: false },
          /** The whole row was inserted or deleted under change tracking. */
          change: { default: null as RevisionRecord | null },
        },
        parseDOM: [{ tag: 'tr' }],
        toDOM: node => {
          const { isHeader, change } = node.attrs
          const marks = { 'data-header': isHeader ? '' : null, 'data-whole': breaksInCell(node) ? null : '' }
          return ['tr', { style: rowCss(node), ...marks, ...changedDom(change, people) }, 0]
        },
      },
      /** Paragraphs and tables only: the engine writes pictures of their own paragraph into the body alone. */
      table_cell: {
        content: 'cell_block+',
        tableRole: 'cell',
        isolating: true,
        attrs: {
          source,
          colspan: { default: 1 },
          rowspan: { default: 1 },
          colwidth: { default: null },
          /** The cells of the rows below that this one covers. */
          covered: { default: [] },
          /** Stands for columns that the row skips. */
          isGap: { default: false },
          fill: { default: null },
          model: { default: {} },
          /** The cell was inserted or deleted under change tracking, as all those of its column. */
          change: { default: null as RevisionRecord | null },
        },
        parseDOM: [{ tag: 'td,th', getAttrs: givenAttrs }],
        toDOM: node => cellDom(node, people),
      },
      text: { group: 'inline' },
      tab: {
        group: 'inline',
        inline: true,
        atom: true,
        selectable: false,
        leafText: () => '\t',
        parseDOM: [{ tag: 'span.tab' }],
        toDOM: () => ['span', { class: 'tab', 'data-piece': '' }, '\t'],
      },
      break: {
        group: 'inline',
        inline: true,
        atom: true,
        selectable: false,
        leafText: () => '\n',
        attrs: { kind: { default: 'line' } },
        parseDOM: [{ tag: 'span.page-break', attrs: { kind: 'page' } }, { tag: 'br' }],
        toDOM: ({ attrs }) =>
          attrs.kind === 'line' ? ['br', { 'data-piece': '' }] : ['span', { class: `${attrs.kind}-break`, 'data-piece': '' }],
      },
      piece: {
        group: 'inline',
        inline: true,
        atom: true,
        draggable: true,
        attrs: { fields: { default: { text: '' } } },
        leafText: node => node.attrs.fields.text,
        parseDOM: [{ tag: 'span[data-attrs].piece', getAttrs: givenAttrs }],
        toDOM: node => {
          const dom = drawings.piece(node)
          dom.dataset.piece = ''
          return dom
        },
      },
    },
    marks: {
      /** Content controls around the text. What is typed at their end belongs to them. */
      control: { attrs: { controls: {} }, toDOM: () => ['span', { class: 'control' }, 0] },
      link: {
        attrs: { link: {} },
        inclusive: false,
        parseDOM: [{ tag: 'a[data-attrs]', getAttrs: givenAttrs }],
        // The page itself follows no links; paper gets them from "data-href".
        toDOM: ({ attrs: { link } }) => [
          'a',
          { role: 'link', class: 'link', title: linkTip(link.href, link.tooltip), 'data-href': safeExternalUrl(link.href, WEB_AND_MAIL) },
          0,
        ],
      },
      comment: {
        attrs: { ids: {} },
        inclusive: false,
        toDOM: mark => [
          'span',
          {
            role: 'mark',
            'aria-details': mark.attrs.ids.map(commentElementId).join(' '),
            class: 'commented',
            'data-comments': mark.attrs.ids.join(' '),
          },
          0,
        ],
      },
      /** What is typed beside it is nobody's change, unless it is recorded. */
      inserted: { attrs: { change: {} }, inclusive: false, toDOM: mark => changeDom('inserted', mark.attrs.change) },
      deleted: { attrs: { change: {} }, inclusive: false, toDOM: mark => changeDom('deleted', mark.attrs.change) },
      format: {
        attrs: { format: {} },
        parseDOM: [{ tag: 'span.text', getAttrs: givenAttrs }],
        toDOM: mark => {
          const format = mark.attrs.format as CharacterFormat
          return ['span', { style: look.text(format), lang: languageOf(format) }, 0]
        },
      },
    },
  }) as DocsSchema
}

export function paragraphAttrs(node: Node): ParagraphAttrs {
  return node.attrs as ParagraphAttrs
}

/** Pasted texts are put into this form before they are read (see editing/clipboard/pasted-html.ts). */
function givenAttrs(element: HTMLElement): Record<string, unknown> {
  return JSON.parse(element.dataset.attrs ?? '{}')
}

/** The class and the tab mark serve the page's own style sheet and the layout of tabs. */
function paragraphDom(node: Node, look: DocumentLook, people: People): DOMOutputSpec {
  const { css, lines, tabStops, headingLevel, isContextual } = look.paragraph(paragraphAttrs(node))
  return [
    'p',
    {
      role: headingLevel === undefined ? null : 'heading',
      'aria-level': headingLevel,
      style: takesOffLines(node) ? `${css};text-decoration:none` : css,
      class:
        [
          lines && `${lines}-lines`,
          node.attrs.runsIn && 'run-in',
          node.attrs.change && `mark-${node.attrs.change.kind}`,
          isEquation(node) && 'equation',
          isBlank(node) && 'blank',
          isHidden(node) && 'hidden-text',
          isWithoutWords(node) && 'wordless',
        ]
          .filter(Boolean)
          .join(' ') || null,
      'data-list': node.attrs.list ? '' : null,
      'data-close': isContextual ? '' : null,
      'data-person': node.attrs.change && people.numberOf(node.attrs.change.author),
      'data-tabs': tabStops.length > 0 ? tabStopsText(tabStops) : null,
      contenteditable: node.attrs.isLocked ? 'false' : null,
    },
    0,
  ]
}

/** On lines of its own, without words beside it. */
function isEquation({ childCount, firstChild }: Node): boolean {
  return childCount === 1 && (firstChild!.attrs.fields as PieceFields | undefined)?.math?.omml.startsWith('<m:oMathPara') === true
}

/** Nothing in it stands in a line, where its number would be. */
function isWithoutWords({ childCount, children }: Node): boolean {
  return childCount > 0 && children.every(({ attrs: { fields } }) => fields && (isUnseen(fields) || fields.drawing))
}

/** Whether neither the paragraph's text nor its number is to be seen. */
function isHidden({ childCount, children }: Node): boolean {
  return childCount > 0 && children.every(({ marks }) => formatOf(marks).vanish === true)
}

/** What stands in it takes no room. It still has a line. */
function isBlank({ childCount, children }: Node): boolean {
  return childCount > 0 && children.every(({ attrs: { fields } }) => fields && (isUnseen(fields) || isOffLine(fields)))
}

function tableDom(node: Node, look: DocumentLook): DOMOutputSpec {
  const { isLocked, model } = node.attrs as { isLocked: boolean; model: TableFields }
  const columns = shownColumns(node, look)
  const style = tableCss(node, columns, look.textTwips) + look.table(model.tblStyleId)
  const total = columns.reduce((sum, width) => sum + width, 0)
  const widths: DOMOutputSpec[] = columns.map(width => ['col', { style: `width:${(100 * width) / (total || 1)}%` }])
  return ['table', { style, contenteditable: isLocked ? 'false' : null }, ['colgroup', {}, ...widths], ['tbody', 0]]
}

/** The attributes of a changed row or cell. */
function changedDom(change: RevisionRecord | null, people: People): Record<string, unknown> | null {
  return change && { class: change.kind === 'ins' ? 'inserted' : 'deleted', 'data-person': people.numberOf(change.author) }
}

function cellDom(node: Node, people: People): DOMOutputSpec {
  const { colspan, rowspan, isGap, change } = node.attrs
  return [
    'td',
    {
      colspan: colspan === 1 ? null : colspan,
      rowspan: rowspan === 1 ? null : rowspan,
      style: cellCss(node),
      contenteditable: isGap ? 'false' : null,
      // For a copy of it.
      'data-gap': isGap ? '' : null,
      ...changedDom(change, people),
    },
    // No cell can be kept from growing with its text, but what lies in it can.
    ['div', { class: 'cell' }, 0],
  ]
}
