// Sections: new ones, what is set for their pages, and whether they have headers and footers of their own or show those before them.

import type { Fragment, Node } from 'prosemirror-model'
import { Plugin, TextSelection, type Command, type Transaction } from 'prosemirror-state'
import type { HeaderReference, SectionEdit, StoryKey } from '../../../main/docx'
import type { SectionPart, Sections } from '../layout/sections'
import { inAllBlocks } from '../model/once-per-node'
import { newSectionName, type SectionEdits } from '../records/sections'
import { bodyOf, storyOf } from '../model/stories'
import { addHeader, keepWatermark, setReference, fittedTo } from './headers'
import { splitForPage } from './input/keys'
import { withoutSources } from './notes'
import { textWay } from './text-way'

const KINDS = ['header', 'footer'] as const

/** The text goes on on a new page, in a section of its own whose pages can be set apart. What is selected stays, and is the first there. */
export function insertSectionBreak(sections: Sections): Command {
  return (state, dispatch) => {
    const { $from } = state.selection
    if (!$from.parent.isTextblock || $from.depth > 1) return false
    const doc = bodyOf(state.doc)
    const { place, section } = sections.at(doc, $from.index(0))
    const { lastBlockIndex, settings, startType, titlePg, pageNumberStart: start, pageNumberFormat: fmt } = section
    const name = newSectionName(state.doc.attrs.sections)
    const { tr } = state
    const at = $from.pos
    splitForPage(tr, at)
    tr.setNodeAttribute(tr.doc.resolve(at).before(), 'sectionEnd', name)
    setSection(tr, name, { settings, startType, titlePg, pageNumbers: { fmt, start } })
    if (startType === 'continuous') setSection(tr, lastBlockIndex, { startType: 'nextPage' })
    for (const kind of KINDS) {
      const shown = Object.entries(sections.headersOf(doc, `${kind}s`, place)) as [HeaderReference['type'], StoryKey][]
      for (const [type, story] of shown) setReference(tr, { kind, type, lastBlockIndex: name, story })
    }
    dispatch?.(tr.setSelection(TextSelection.create(tr.doc, at + 2)).scrollIntoView())
    return true
  }
}

const endsIn = inAllBlocks(({ isTextblock, attrs: { sectionEnd }, nodeSize }) =>
  isTextblock && sectionEnd !== null ? [{ at: 0, name: sectionEnd as number, size: nodeSize }] : [],
)

/** A section ends with the mark of its last paragraph: it goes along when that is split or joined with the one before, and goes with it. */
export function sectionEnds(): Plugin {
  return new Plugin({
    appendTransaction(transactions, before, { doc, tr }) {
      const way = textWay(transactions)
      if (!way) return null
      const paragraphAt = (place: number): number | undefined => {
        const { depth, parent } = doc.resolve(place)
        return depth === 1 && parent.isTextblock ? doc.resolve(place).before() : undefined
      }
      for (const { at, name, size } of endsIn(bodyOf(before.doc))) {
        const mark = way.mapResult(at + size - 1, 1)
        const last = mark.deletedAfter ? undefined : paragraphAt(mark.pos)
        const first = paragraphAt(way.map(at + 1, -1))
        if (first !== undefined && first !== last && doc.nodeAt(first)!.attrs.sectionEnd === name)
          tr.setNodeAttribute(first, 'sectionEnd', null)
        if (last !== undefined && doc.nodeAt(last)!.attrs.sectionEnd !== name) tr.setNodeAttribute(last, 'sectionEnd', name)
      }
      return tr.docChanged ? tr : null
    },
  })
}

export function setSection(tr: Transaction, name: number, change: SectionEdit): void {
  const edits = tr.doc.attrs.sections as SectionEdits
  tr.setDocAttribute('sections', { ...edits, [name]: { ...edits[name], ...change } } satisfies SectionEdits)
}

/** Whether the first page of the section has headers and footers of its own. */
export function setFirstPage(sections: Sections, { place, section }: SectionPart, titlePg: boolean): Command {
  return ({ tr }, dispatch) => {
    setSection(tr, section.lastBlockIndex, { titlePg })
    if (titlePg) keepWatermark(tr, sections, place, 'first')
    dispatch?.(tr)
    return true
  }
}

export function hasOwnHeaders(sections: Sections, doc: Node, { place }: SectionPart): boolean {
  const shown = (at: number): string => JSON.stringify(KINDS.map(kind => sections.headersOf(bodyOf(doc), `${kind}s`, at)))
  return place > 0 && shown(place) !== shown(place - 1)
}

/** New ones begin as copies of those that the section has shown so far. */
export function setOwnHeaders(sections: Sections, part: SectionPart, isOwn: boolean): Command {
  const { place, section } = part
  return ({ doc, schema, tr }, dispatch) => {
    const newStory = (content?: Fragment): StoryKey => addHeader(tr, content ?? schema.node('paragraph'))
    for (const kind of KINDS) {
      const [earlier, shown] = [place - 1, place].map(at => sections.headersOf(bodyOf(doc), `${kind}s`, at)) as [Headers, Headers]
      for (const type of ['default', 'first', 'even'] as const) {
        const show = ({ lastBlockIndex }: typeof section, story: StoryKey): void => setReference(tr, { kind, type, lastBlockIndex, story })
        const old = shown[type]
        if (isOwn) {
          if (old || type === 'default') show(section, newStory(old && fittedTo(part, withoutSources(storyOf(doc, old)!.node.content))))
        } else if (earlier[type]) show(section, earlier[type])
        else if (old) {
          // Nothing at all cannot be said of a section: both show the same empty one.
          const empty = newStory()
          show(sections.atPlace(bodyOf(doc), place - 1).section, empty)
          show(section, empty)
        }
      }
    }
    dispatch?.(tr)
    return true
  }
}

type Headers = ReturnType<Sections['headersOf']>
