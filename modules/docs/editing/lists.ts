// Lists: a paragraph names its list and its level; numbers and bullets follow from the list's definition.

import type { Command, EditorState } from 'prosemirror-state'
import type { ListLevel, ListReference, NumberingEdits } from '../../../main/docx'
import type { ShownDocument } from '../engine/messages'
import { blockDepth } from '../model/stories'
import { changeParagraphs, selectedParagraphs, withChange } from './paragraph-format'

export type ListSort = 'bullet' | 'ordered' | 'legal'

const LEVELS = 9
const BULLETS = ['\u2022', '\u25E6', '\u25AA']
const FORMATS = ['decimal', 'lowerLetter', 'lowerRoman']
const STEP = 360

export class Lists {
  readonly #shown: ShownDocument
  /** Of this session, by their ids. A list that ends up unused is not saved. */
  readonly #made = new Map<string, ListSort>()

  constructor(shown: ShownDocument) {
    this.#shown = shown
  }

  /** The sort of the list at the selection; nothing outside of lists. */
  sortAt(state: EditorState): ListSort | undefined {
    const list = selectedParagraphs(state)[0]?.node.attrs.list
    return list ? this.#sortOf(list.numId, list.ilvl) : undefined
  }

  /** The one in which the paragraphs of a style are, without saying so themselves. */
  ofStyle(styleId: string | null): ListReference | undefined {
    const list = this.#shown.styles.get(styleId ?? '')?.numPr
    return typeof list === 'object' ? list : undefined
  }

  /** Puts the paragraphs into such a list, or takes them out when they are in one. A list of its sort just above goes on. */
  toggle(sort: ListSort): Command {
    return (state, dispatch, view) => {
      if (this.sortAt(state) === sort) return outOfList(state, dispatch, view)
      if (!dispatch) return selectedParagraphs(state).length > 0
      const above = this.#above(state)
      const numId = above && this.#sortOf(above.numId, above.ilvl) === sort ? above.numId : this.make(sort)
      return changeParagraphs(({ list, format }) => ({
        list: { numId, ilvl: list?.ilvl ?? 0 },
        format: withChange(format, { indentLeft: undefined, indentFirstLine: undefined }),
      }))(state, dispatch, view)
    }
  }

  /** What a save adds to the document's definitions. */
  editsFor(usedIds: ReadonlySet<string>): NumberingEdits | undefined {
    const used = [...this.#made].filter(([numId]) => usedIds.has(numId))
    if (used.length === 0) return undefined
    return { newDefs: used.map(([numId, sort]) => ({ numId, kind: sort === 'bullet' ? 'bullet' : 'ordered', levels: levelsOf(sort) })) }
  }

  #above({ selection: { $from } }: EditorState): { numId: string; ilvl: number } | undefined {
    const depth = blockDepth($from) - 1
    const index = $from.index(depth)
    return index > 0 ? ($from.node(depth).child(index - 1).attrs.list ?? undefined) : undefined
  }

  #sortOf(numId: string, ilvl: number): ListSort | undefined {
    const made = this.#made.get(numId)
    const level = this.#shown.numbering.get(numId)?.levels.get(ilvl)
    if (made || !level) return made
    if (level.numFmt === 'bullet') return 'bullet'
    return (this.#shown.numbering.get(numId)?.levels.get(1)?.lvlText ?? '').includes('%1') ? 'legal' : 'ordered'
  }

  /** A list of its own, which begins to count anew. */
  make(sort: ListSort): string {
    const { numbering } = this.#shown
    const numId = String(Math.max(0, ...[...numbering.keys()].map(Number).filter(Number.isFinite)) + 1)
    const levels = new Map(levelsOf(sort).map((level, ilvl) => [ilvl, { ...level, start: 1 }]))
    numbering.set(numId, { numId, abstractNumId: `new-${numId}`, levels, startOverrides: new Map() })
    this.#made.set(numId, sort)
    return numId
  }
}

export const outOfList: Command = changeParagraphs(({ format }) => ({
  list: null,
  format: withChange(format, { indentLeft: undefined, indentFirstLine: undefined }),
}))

/** Nothing happens outside of lists, so that the key can do something else. */
export function changeLevel(direction: 1 | -1): Command {
  return (state, dispatch, view) => {
    if (!selectedParagraphs(state).some(({ node }) => node.attrs.list)) return false
    return changeParagraphs(({ list, format }) =>
      list
        ? {
            list: { numId: list.numId, ilvl: Math.min(LEVELS - 1, Math.max(0, list.ilvl + direction)) },
            format: withChange(format, { indentLeft: undefined, indentFirstLine: undefined }),
          }
        : {},
    )(state, dispatch, view)
  }
}

function levelsOf(sort: ListSort): ListLevel[] {
  return Array.from({ length: LEVELS }, (_, level) => {
    const indentLeft = 720 + level * STEP * (sort === 'legal' ? 1.5 : 1)
    if (sort === 'bullet') return { numFmt: 'bullet', lvlText: BULLETS[level % BULLETS.length]!, indentLeft, hanging: STEP }
    if (sort === 'ordered') return { numFmt: FORMATS[level % FORMATS.length]!, lvlText: `%${level + 1}.`, indentLeft, hanging: STEP }
    const parts = Array.from({ length: level + 1 }, (__, part) => `%${part + 1}`)
    return { numFmt: 'decimal', lvlText: parts.join('.') + (level === 0 ? '.' : ''), indentLeft, hanging: 480 + 180 * level }
  })
}
