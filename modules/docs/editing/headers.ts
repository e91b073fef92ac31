// Headers and footers: which there are, and new ones.

import { Fragment, Slice, type Node } from 'prosemirror-model'
import { Selection, type Command, type Transaction } from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'
import { PAGE_MARK } from '../../../common'
import type { HeaderReference, HfType, StoryKey, TabStop } from '../../../main/docx'
import type { HeaderChoices, ShownDocument } from '../records/messages'
import { textWidth } from '../layout/geometry'
import { allowPart } from '../layout/live-story'
import type { PageFrame } from '../layout/next-frame'
import type { SectionPart, Sections } from '../layout/sections'
import { TWIPS_PER_PX } from '../look/lengths'
import type { ParagraphAttrs } from '../look/paragraph-look'
import { contentOf } from '../records/runs'
import { boxesOf } from '../model/boxes'
import { allStories, bodyOf, isInHeader, storyAt, storyOf } from '../model/stories'
import { styleNamed } from '../records/styles'
import { addStory } from './notes'

export interface HeaderPlace {
  kind: HeaderReference['kind']
  page: number
  frame: PageFrame
  /** On the screen; else the cursor goes to the end. */
  point?: { left: number; top: number }
}

const NOTHING: HeaderChoices = { references: [] }
const NEW_HEADER = 'header:new-'

/** Puts the cursor there. A page that has none gets one, which all others without one share. */
export function enterHeader(view: EditorView, place: HeaderPlace, sections: Sections, { styles }: Pick<ShownDocument, 'styles'>): void {
  const { kind, page, frame, point } = place
  const { tr } = view.state
  const { part, pageOfSection, number } = frame
  let key = sections.header(`${kind}s`, part, pageOfSection, number)
  const begun = key && storyOf(tr.doc, key)
  if (!key || !begun) {
    key = beginHeader(tr, kind, sections.headerType(part, pageOfSection, number), sections, styles)
  } else if (key.startsWith(NEW_HEADER) && begun.node.content.eq(Fragment.from(view.state.schema.node('paragraph')))) {
    tr.setNodeMarkup(begun.at + 1, undefined, lookIn(part, kind, styles))
  }
  const story = storyOf(tr.doc, key)!
  const end = Selection.near(tr.doc.resolve(story.at + story.node.nodeSize - 1), -1)
  view.dispatch(allowPart(tr.setSelection(end), page).scrollIntoView())
  if (point) pressInStory(view, point)
  view.focus()
}

/** An empty one for all pages of this type that have none. */
function beginHeader(
  tr: Transaction,
  kind: HeaderReference['kind'],
  type: HfType,
  sections: Sections,
  styles: ShownDocument['styles'],
): StoryKey {
  // Later sections show what the first one has.
  const first = sections.atPlace(bodyOf(tr.doc), 0)
  const story = addHeader(tr, tr.doc.type.schema.node('paragraph', lookIn(first, kind, styles)))
  setReference(tr, { kind, type, lastBlockIndex: first.section.lastBlockIndex, story })
  return story
}

function lookIn(section: SectionPart, kind: HeaderReference['kind'], styles: ShownDocument['styles']): Partial<ParagraphAttrs> {
  const style = styleNamed(styles, kind)
  return style ? { styleId: style.styleId } : { format: { tabStops: edgeStops(section) } }
}

/** As styles of headers have them: one tab leads to the middle of the line, the next to its end. */
function edgeStops({ box }: SectionPart): TabStop[] {
  return stopsUpTo(Math.round(textWidth(box) * TWIPS_PER_PX))
}

function stopsUpTo(widthTwips: number): TabStop[] {
  return [
    { pos: Math.round(widthTwips / 2), val: 'center' },
    { pos: widthTwips, val: 'right' },
  ]
}

/** A header for pages of another width: where its tabs led to the middle and to the end they do so there, too. */
export function fittedTo(part: SectionPart, content: Fragment): Fragment {
  return Fragment.fromArray(
    content.content.map(node => {
      const { format } = node.attrs as Partial<ParagraphAttrs>
      const width = format?.tabStops?.at(-1)?.pos ?? 0
      if (JSON.stringify(format?.tabStops) !== JSON.stringify(stopsUpTo(width))) return node
      return node.type.create({ ...node.attrs, format: { ...format, tabStops: edgeStops(part) } }, node.content, node.marks)
    }),
  )
}

/** The cursor to the letter at this point, now that the story lies there. */
export function pressInStory(view: EditorView, point: { left: number; top: number }): void {
  const found = view.posAtCoords(point)
  const { state } = view
  const place = found && state.doc.resolve(found.pos)
  if (!place || storyAt(place)?.key !== storyAt(state.selection.$head)?.key) return
  view.dispatch(state.tr.setSelection(Selection.near(place)))
}

export function headerChoices(doc: Node): HeaderChoices {
  return (doc.attrs.headers as HeaderChoices | null) ?? NOTHING
}

/** Answers the name of a new header or footer, which some section is to show. */
export function addHeader(tr: Transaction, content: Node | Fragment): StoryKey {
  const key: StoryKey = `${NEW_HEADER}${allStories(tr.doc).length}`
  addStory(tr, tr.doc.type.schema.node('story', { key }, content))
  return key
}

/** Whether even pages have their own. */
export function setEvenPages(sections: Sections, evenPages: boolean): Command {
  return ({ tr, doc }, dispatch) => {
    tr.setDocAttribute('headers', { ...headerChoices(doc), evenPages } satisfies HeaderChoices)
    const { place: last } = sections.at(bodyOf(doc), bodyOf(doc).childCount - 1)
    for (let place = 0; evenPages && place <= last; place++) keepWatermark(tr, sections, place, 'even')
    dispatch?.(tr)
    return true
  }
}

/** The watermark belongs to the header: pages that get their own, and have none yet, get an empty one, which takes it over. */
export function keepWatermark(tr: Transaction, sections: Sections, place: number, type: 'first' | 'even'): void {
  const doc = bodyOf(tr.doc)
  const headers = sections.headersOf(doc, 'headers', place)
  if (headers[type] || !sections.watermarkOf(headers.default)) return
  const { lastBlockIndex } = sections.atPlace(doc, place).section
  const { styleId = null } = storyOf(tr.doc, headers.default!)?.node.firstChild?.attrs ?? {}
  const story = addHeader(tr, tr.doc.type.schema.node('paragraph', { styleId }))
  setReference(tr, { kind: 'header', type, lastBlockIndex, story })
}

/** A section shows this story from now on. */
export function setReference(tr: Transaction, reference: HeaderReference): void {
  const choices = headerChoices(tr.doc)
  const isSame = ({ kind, type, lastBlockIndex }: HeaderReference): boolean =>
    kind === reference.kind && type === reference.type && lastBlockIndex === reference.lastBlockIndex
  const others = choices.references.filter(other => !isSame(other))
  tr.setDocAttribute('headers', { ...choices, references: [...others, reference] } satisfies HeaderChoices)
}

/**
 * Below what the footers say: in that of this page, and in those of the section's usual pages, which may be others, unless they have a
 * number. `text` is as for `insertPageNumber`.
 */
export function numberPages(
  text: string,
  { part, pageOfSection, number }: Pick<PageFrame, 'part' | 'pageOfSection' | 'number'>,
  sections: Sections,
  shown: ShownDocument,
): Command {
  return ({ doc, schema, tr }, dispatch) => {
    const { evenPages = shown.evenAndOddHeaders } = headerChoices(doc)
    const here = sections.headerType(part, pageOfSection, number)
    const types = new Set<HfType>([here, 'default', ...(evenPages ? (['even'] as const) : [])])
    const footers = sections.headersOf(bodyOf(doc), 'footers', part.place)
    for (const type of types) {
      const key = footers[type] ?? beginHeader(tr, 'footer', type, sections, shown.styles)
      const { at, node } = storyOf(tr.doc, key)!
      if (type !== here && hasPageNumber(node)) continue
      const { lastChild: last } = node
      const end = at + node.nodeSize - 1
      const content = contentOf([{ text }], schema)
      if (last?.isTextblock && last.content.size === 0) {
        const line = end - last.nodeSize
        tr.setNodeAttribute(line, 'format', { align: 'center', ...last.attrs.format }).insert(line + 1, content)
      } else {
        const { format, ...look } = lookIn(part, 'footer', shown.styles)
        tr.insert(end, schema.node('paragraph', { ...look, format: { ...format, align: 'center' } }, content))
      }
    }
    dispatch?.(tr)
    return true
  }
}

function hasPageNumber(story: Node): boolean {
  let isFound = false
  story.descendants(({ attrs }) => {
    const texts = [attrs.fields?.text, ...boxesOf(attrs).flatMap(({ paras }) => paras.flatMap(({ runs }) => runs.map(run => run.text)))]
    isFound ||= texts.some(text => text?.includes(PAGE_MARK))
  })
  return isFound
}

/** In headers and footers only: a text in which `PAGE_MARK` and `TOTAL_PAGES_MARK` stand for the number of each page and that of all. */
export function insertPageNumber(text: string): Command {
  return (state, dispatch) => {
    const { $from } = state.selection
    if (!isInHeader($from) || !$from.parent.isTextblock) return false
    const marks = state.storedMarks ?? $from.marks()
    const pieces = contentOf([{ text }], state.schema).content.map(piece => piece.mark(marks))
    dispatch?.(state.tr.replaceSelection(new Slice(Fragment.fromArray(pieces), 0, 0)).scrollIntoView())
    return true
  }
}
