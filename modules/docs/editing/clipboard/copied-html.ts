// The HTML that other programs get of a copy, and other documents of ours. What comes from them is read in pasted-html.ts.

import { DOMSerializer, type DOMOutputSpec, type Fragment, type Node } from 'prosemirror-model'
import { copiedChartHtml } from '../../../../main/charts/edit'
import type { CharacterFormat, ListReference, ParagraphFormat, PassthroughBlock } from '../../../../main/docx'
import { groupLists, itemNumber, writeFormulas } from '../../../clipboard'
import type { ShownDocument } from '../../records/messages'
import type { DocumentLook } from '../../look/document-look'
import { tabStopsText } from '../../look/tabs'
import type { ParagraphAttrs, ParagraphLook } from '../../look/paragraph-look'
import type { DocsSchema } from '../../model/schema'
import type { Lists } from '../lists'
import { ownFormatText } from './copied-format'
import { noteBodies, noteLink, type CopiedNotes } from './copied-notes'
import { bookmarkNames, referenceSpan } from './copied-references'
import type { CopiedText } from './copied-text'

const TWIPS_PER_POINT = 20
/** With which people place words; HTML leaves them out otherwise. */
const HAS_SPACES = /^ | {2}/
const KEEP_SPACES = 'white-space:pre-wrap'
const TAB = ['span', { style: 'white-space:pre' }, '\t'] as const
const EMPHASIS = ['bold', 'italic', 'underline', 'strike', 'color'] as const
const NO_NOTES: CopiedNotes = new Map()
const clauseLists = new WeakMap<CopiedText['markers'], ReadonlySet<string>>()

/** What was copied last. */
export interface Copy extends CopiedText {
  /** Tells in the HTML that it comes from here. */
  mark: string
  /** Paragraphs with their ends. */
  isWhole: boolean
  notes: CopiedNotes
}

export interface CopyParts {
  schema: DocsSchema
  look: DocumentLook
  shown: ShownDocument
  lists: Lists
  /** Where the cursor is. */
  textTwips: () => number
}

/** Plain HTML with the formats written out, as word processors and mail programs read it. */
export class CopySerializer extends DOMSerializer {
  readonly #copied: () => Copy | undefined
  readonly #shown: ShownDocument

  constructor({ schema, look, shown, lists, textTwips }: CopyParts, copied: () => Copy | undefined) {
    const nodes = DOMSerializer.nodesFromSchema(schema)
    const marks = DOMSerializer.marksFromSchema(schema)
    super(
      {
        ...nodes,
        paragraph: node => {
          const { attrs } = node
          const { headingLevel: level, name: styleName } = shown.styles.get(attrs.styleId ?? '') ?? {}
          const shownLook = look.paragraph(attrs as ParagraphAttrs)
          const { align } = shownLook
          const css = [
            align && `text-align:${align}`,
            !attrs.list && indentsCss(shownLook),
            HAS_SPACES.test(node.textContent) && KEEP_SPACES,
            level === undefined && look.text(emphasisOf(look, attrs.styleId)).replace(/;$/, ''),
          ]
          const style = css.filter(Boolean).join(';') || null
          const marker = copied()?.markers.get(node)
          const number = attrs.list && itemNumber(marker ?? '', attrs.list.ilvl)
          const sort = attrs.list && lists.sortOf(attrs.list)
          const isUsual = number && sort !== 'legal' && !this.#clauseLists().has(attrs.list.numId)
          const isItem = attrs.list && (sort === 'bullet' || isUsual || (marker === undefined && hasNumber(attrs.list, shown)))
          const name = isItem ? 'li' : level ? `h${Math.min(6, level)}` : 'p'
          const given = {
            style,
            'data-style': styleName,
            'data-list': attrs.list && `${attrs.list.numId} ${attrs.list.ilvl}`,
            'data-bookmarks': bookmarkNames(node),
            'data-placed': hasOwnPlaces(attrs.format) ? '' : null,
            'data-format': ownFormatText(attrs.format) || null,
            'data-tabs': tabStopsText(shownLook.tabStops.filter(({ rel }) => !rel)) || null,
          }
          // Lists of other programs count 1, 2, 3: the number of a clause such as "3.2" is text there, and counts on in documents of ours.
          const clause = { ...given, 'data-clause': sort === 'legal' ? attrs.list.ilvl : null }
          if (!isItem)
            return marker ? [name, clause, ['span', { 'data-number': '' }, `${marker}\u00a0`], ['span', {}, 0]] : [name, given, 0]
          return [name, { ...given, ...number, 'data-in': `${sort === 'bullet' ? 'ul' : 'ol'}${attrs.list.ilvl}` }, 0]
        },
        kept: node => chartTable(node, shown) ?? contentsLine(node, textTwips) ?? nodes.kept!(node),
        piece: node => noteLink(node, copied()?.notes ?? NO_NOTES) ?? referenceSpan(node) ?? nodes.piece!(node),
        tab: () => TAB,
        // As word processors write it.
        break: ({ attrs }) => ['br', attrs.kind === 'page' ? { style: 'page-break-before:always' } : {}],
      },
      {
        ...marks,
        link: ({ attrs }) => ['a', { href: attrs.link.href }, 0],
        format: ({ attrs }) => ['span', { style: look.text(attrs.format).replace(/line-height:[^;]*;/, '') }, 0],
      },
    )
    this.#copied = copied
    this.#shown = shown
  }

  /** With headings, or with numbers that no list of HTML counts at one of their levels: all others of theirs go the same way, to count together. */
  #clauseLists(): ReadonlySet<string> {
    const markers = this.#copied()?.markers ?? new Map<Node, string>()
    const known = clauseLists.get(markers)
    if (known) return known
    const lists = new Set<string>()
    const items = Array.from(markers, ([{ attrs }, marker]) => ({
      ...(attrs as ParagraphAttrs),
      marker,
      isBullet: !/[\p{L}\p{N}]/u.test(marker),
    }))
    const withBullets = new Set(items.flatMap(({ list, isBullet }) => (list && isBullet ? list.numId : [])))
    for (const { list, styleId, marker, isBullet } of items) {
      if (!list || isBullet) continue
      const isHeading = this.#shown.styles.get(styleId ?? '')?.headingLevel !== undefined
      // Documents of ours would count a, b, c there.
      const isPlainInside = list.ilvl % 3 > 0 && /^\d/.test(marker) && !withBullets.has(list.numId)
      if (isHeading || isPlainInside || !itemNumber(marker, list.ilvl)) lists.add(list.numId)
    }
    clauseLists.set(markers, lists)
    return lists
  }

  override serializeFragment(
    fragment: Fragment,
    options?: { document?: Document },
    target?: HTMLElement | DocumentFragment,
  ): HTMLElement | DocumentFragment {
    const isBegun = !target && this.#copied()?.isWhole && fragment.childCount > 1 && fragment.lastChild!.content.size === 0
    const whole = isBegun ? fragment.cut(0, fragment.size - fragment.lastChild!.nodeSize) : fragment
    const dom = super.serializeFragment(whole, options, target)
    if (target) return dom
    writeFormulas(dom)
    groupLists(dom)
    for (const table of dom.querySelectorAll('table')) drawLines(table)
    const [first] = dom.children
    if (first instanceof HTMLElement) {
      first.dataset.copy = this.#copied()?.mark
      // Other documents have pages of their own, and know only this of what was copied.
      if (this.#copied()?.isWhole) first.dataset.wholeParagraphs = ''
    }
    const write = (text: Fragment): DocumentFragment => {
      const body = document.createDocumentFragment()
      super.serializeFragment(text, options, body)
      return body
    }
    dom.append(...noteBodies(this.#copied()?.notes ?? NO_NOTES, write))
    return dom
  }
}

/** Of a style, beyond that of usual text: where it goes, there may be no such style. Typefaces and sizes are those of the place. */
function emphasisOf(look: DocumentLook, styleId: string | null): CharacterFormat {
  const [own, usual] = [look.styleText(styleId), look.styleText(null)]
  return Object.fromEntries(EMPHASIS.flatMap(name => (own[name] === usual[name] ? [] : [[name, own[name]]])))
}

/** Some programs put all headings into a list that shows nothing. */
function hasNumber({ numId, ilvl }: ListReference, { numbering }: ShownDocument): boolean {
  const level = numbering.get(numId)?.levels.get(ilvl)
  return level?.numFmt !== 'none' && level?.lvlText !== ''
}

/** A heading and, at the end of the line, its page. */
function contentsLine({ attrs }: Node, textTwips: () => number): DOMOutputSpec | undefined {
  const { fieldDisplay: line } = (attrs.block ?? {}) as Partial<PassthroughBlock>
  if (line?.kind !== 'tocLine') return undefined
  const style = line.indentLeft ? `margin-left:${line.indentLeft / TWIPS_PER_POINT}pt` : null
  return ['p', { style, 'data-tabs': `${Math.round(textTwips())},right,dot` }, line.num ? `${line.num} ` : '', line.left, TAB, line.right]
}

/** Undefined for all else that the page only shows. */
function chartTable(node: Node, { charts }: ShownDocument): HTMLElement | undefined {
  const { chartDisplay: chart } = (node.attrs.block ?? {}) as Partial<PassthroughBlock>
  const xml = chart && (chart.xml ?? charts?.get(chart.partPath))
  const html = xml && copiedChartHtml({ xml, userShapes: chart.userShapes, widthPx: chart.widthPx ?? 0, heightPx: chart.heightPx ?? 0 })
  if (!html) return undefined
  const holder = document.createElement('template')
  holder.innerHTML = html
  return holder.content.firstElementChild as HTMLElement
}

/** Indents and tab stops that are not those of its style, which other documents may have, too. */
function hasOwnPlaces({ indentLeft, indentRight, indentFirstLine, tabStops }: ParagraphFormat): boolean {
  return [indentLeft, indentRight, indentFirstLine, tabStops].some(place => place !== undefined)
}

/** Quotations stand further in. */
function indentsCss({ isRightToLeft, indentLeft, indentRight, firstLine }: ParagraphLook): string {
  const lengths = isRightToLeft ? {} : { 'margin-left': indentLeft, 'margin-right': indentRight, 'text-indent': firstLine }
  return Object.entries(lengths)
    .flatMap(([name, twips]) => (twips ? `${name}:${twips / TWIPS_PER_POINT}pt` : []))
    .join(';')
}

/** On the page a style sheet draws the lines that a cell has from its table. */
function drawLines(table: HTMLTableElement): void {
  table.style.borderCollapse = 'collapse'
  const rows = [...table.rows]
  for (const row of rows) {
    for (const cell of row.cells) {
      if (cell.dataset.gap !== undefined) continue
      const lines = {
        top: row === rows[0] ? '--top' : '--inside-h',
        bottom: row === rows.at(-1) ? '--bottom' : '--inside-h',
        left: cell === row.cells[0] ? '--left' : '--inside-v',
        right: cell.nextElementSibling ? '--inside-v' : '--right',
      }
      for (const [side, name] of Object.entries(lines)) {
        const line = table.style.getPropertyValue(name)
        if (line && !cell.style.getPropertyValue(`border-${side}-style`)) cell.style.setProperty(`border-${side}`, line)
      }
    }
  }
}
