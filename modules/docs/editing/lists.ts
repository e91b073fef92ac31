// Lists: a paragraph names its list and its level; numbers and bullets follow from the list's definition.

import { splitBlockAs } from 'prosemirror-commands'
import type { Node } from 'prosemirror-model'
import { Plugin, PluginKey, type Command, type EditorState, type Transaction } from 'prosemirror-state'
import { TableMap } from 'prosemirror-tables'
import type { ListLevel, ListReference, NumberingDefinition, NumberingEdits } from '../../../main/docx'
import type { ListLetters } from '../../clipboard'
import type { ShownDocument } from '../records/messages'
import type { ParagraphAttrs } from '../look/paragraph-look'
import { blockDepth } from '../model/stories'
import { changeParagraphs, selectedParagraphs, setStyle, withoutIndents } from './paragraph-format'
import { countedPoints, typedNumber, type TypedNumber } from './typed-numbers'

export type ListSort = 'bullet' | 'ordered' | 'legal'

const listsKey = new PluginKey<Lists>('lists')

/** So that commands find the lists and styles of their document by its state. */
export function listsPlugin(lists: Lists): Plugin<Lists> {
  return new Plugin({ key: listsKey, state: { init: () => lists, apply: (_, same) => same } })
}

export function listsOf(state: EditorState): Lists | undefined {
  return listsKey.getState(state)
}

const LEVELS = 9
const BULLETS = ['\u2022', '\u25E6', '\u25AA']
const FORMATS = ['decimal', 'lowerLetter', 'lowerRoman']
const STEP = 360
const CLAUSE_STEP = 720
/** What each part of a longer number needs. */
const CLAUSE_PART = 180

/** "(a)" or "Article 1". */
export type LevelForm = Pick<ListLevel, 'numFmt' | 'lvlText'>

interface MadeList {
  sort: ListSort
  /** The list's first number. */
  start: number
  letters?: ListLetters | undefined
  /** Of levels that are not numbered as usual. */
  forms?: readonly (LevelForm | undefined)[] | undefined
}

interface TypedHere {
  taken: readonly { node: Node; at: number; number: TypedNumber; ilvl: number }[]
  /** Paragraphs that the list would count as something else. */
  left?: readonly Node[]
  looks?: Partial<MadeList>
}

type RestartedList = Omit<NonNullable<NumberingEdits['restartNums']>[number], 'numId'>

export class Lists {
  readonly #shown: ShownDocument
  /** The lists of this session, by their ids. A list that ends up unused is not saved. */
  readonly #made = new Map<string, MadeList>()
  /** Those that go on with another's definition and begin to count anew. */
  readonly #restarted = new Map<string, RestartedList>()

  constructor(shown: ShownDocument) {
    this.#shown = shown
  }

  /** The sort of the list at the selection; nothing outside of lists. */
  sortAt(state: EditorState): ListSort | undefined {
    const selected = selectedParagraphs(state)
    const { node } = selected.find(one => one.node.content.size > 0) ?? selected[0] ?? {}
    return node?.attrs.list ? this.sortOf(node.attrs.list) : undefined
  }

  /** The one in which the paragraphs of a style are, without saying so themselves. */
  ofStyle(styleId: string | null): ListReference | undefined {
    const list = this.#shown.styles.get(styleId ?? '')?.numPr
    return typeof list === 'object' ? list : undefined
  }

  /** Many templates have a style for each level of their clauses. Nothing when the paragraph's own style is none of them. */
  styleOfLevel(styleId: string | null, { numId, ilvl }: ListReference): string | undefined {
    if (this.ofStyle(styleId)?.numId !== numId) return undefined
    const styles = Array.from(this.#shown.styles.values())
    return styles.find(({ numPr }) => typeof numPr === 'object' && numPr.numId === numId && numPr.ilvl === ilvl)?.styleId
  }

  /**
   * What the file wants after a paragraph, and plain text after a heading for which it says nothing. A clause that is no heading is always
   * followed by the next one.
   */
  following({ styleId, list }: Pick<ParagraphAttrs, 'styleId' | 'list'>): Pick<ParagraphAttrs, 'styleId' | 'list'> | undefined {
    const { styles } = this.#shown
    const style = styles.get(styleId ?? '')
    const next = styles.get(style?.next ?? '')
    const isHeading = style?.headingLevel !== undefined
    if (!next) return isHeading && !list ? { styleId: null, list: null } : undefined
    if (list && !isHeading) return undefined
    return { styleId: next.isDefault ? null : next.styleId, list: this.ofStyle(next.styleId) ?? null }
  }

  /** The style brings its list along. A clause that becomes a heading keeps the number that it was given. */
  setStyle(styleId: string | null): Command {
    const list = this.ofStyle(styleId)
    if (list || !this.#isHeading(styleId)) return setStyle(styleId, list)
    return (state, dispatch, view) => {
      const [first] = selectedParagraphs(state)
      return setStyle(styleId, first && this.#hasOwnNumber(first.node) ? first.node.attrs.list : null)(state, dispatch, view)
    }
  }

  /** After a heading with a number of its own come clauses: plain text that is counted on. */
  readonly endHeading: Command = (state, dispatch, view) => {
    const { $from, empty } = state.selection
    const { parent, parentOffset } = $from
    const isAtEnd = empty && parentOffset > 0 && parentOffset === parent.content.size
    if (!isAtEnd || !this.#isHeading(parent.attrs.styleId) || !this.#hasOwnNumber(parent)) return false
    return splitBlockAs(({ type, attrs }) => ({ type, attrs: { list: attrs.list } }))(state, dispatch, view)
  }

  #isHeading(styleId: string | null): boolean {
    return this.#shown.styles.get(styleId ?? '')?.headingLevel !== undefined
  }

  /** Not the one of its style. */
  #hasOwnNumber({ attrs: { list, styleId } }: Node): boolean {
    return list !== null && list.numId !== this.ofStyle(styleId)?.numId && this.sortOf(list) !== 'bullet'
  }

  /**
   * Puts the paragraphs into such a list, or takes them out when they are in one. A list of its sort just above goes on, and clauses do
   * wherever the last one stands.
   */
  toggle(sort: ListSort): Command {
    return (state, dispatch, view) => {
      if (this.sortAt(state) === sort) return outOfList(state, dispatch, view)
      if (!dispatch) return selectedParagraphs(state).length > 0
      const above = this.#above(state)
      const last = above && this.sortOf(above) === sort ? above : sort === 'legal' ? this.#lastAbove(state, sort) : undefined
      const { taken, left, looks } = this.#typedFor(sort, state, last?.numId)
      const numId = last?.numId ?? this.make(sort, looks)
      const levelOfClauses = (sort === 'legal' && last?.ilvl) || 0
      const hasWords = selectedParagraphs(state).some(({ node }) => node.content.size > 0)
      const change = changeParagraphs(({ styleId, list, format }, node) => {
        // Blank lines between texts are no points.
        if (left?.includes(node) || (hasWords && node.content.size === 0)) return {}
        const level = taken.find(one => one.node === node)?.ilvl ?? (this.#isHeading(styleId) ? 0 : levelOfClauses)
        return { list: { numId, ilvl: list?.ilvl ?? level }, format: withoutIndents(format) }
      })
      const withoutTyped = (tr: Transaction): Transaction =>
        taken.reduceRight((shorter, { at, number }) => shorter.delete(at + 1, at + 1 + number.length), tr)
      return change(state, tr => dispatch(withoutTyped(tr)), view)
    }
  }

  /** What was typed by hand and now comes from the list. The first must be what the list counts: "3. September" is a date. */
  #typedFor(sort: ListSort, state: EditorState, numId: string | undefined): TypedHere {
    const typed = selectedParagraphs(state).flatMap(({ node, at }) => {
      const number = typedNumber(node)
      return number ? [{ node, at, number, ilvl: Math.max(0, number.parts.length - 1) }] : []
    })
    const [first] = typed
    if (!first) return { taken: [] }
    const { kind, parts } = first.number
    if ((kind === 'bullet') !== (sort === 'bullet') || (kind === 'letter' && (sort === 'legal' || numId !== undefined)))
      return { taken: [] }
    if (kind !== 'bullet' && parts.join('.') !== String(this.#next(state, numId))) return { taken: [] }
    const same = typed.filter(({ number }) => number.kind === kind)
    if (sort !== 'legal') {
      return { taken: same.filter(({ ilvl }) => ilvl === 0), looks: { letters: kind === 'letter' ? 'lowerLetter' : undefined } }
    }
    // The contract speaks of its points by their letters. Where the list has others, they stay text.
    const points = numId === undefined ? countedPoints(typed) : []
    const ilvl = Math.max(...same.map(one => one.ilvl)) + 1
    const lvlText = points[0]?.number.look.replace('%', `%${ilvl + 1}`)
    return {
      taken: typed.flatMap(one => (same.includes(one) ? one : points.includes(one) ? { ...one, ilvl } : [])),
      left: typed.filter(one => one.number.kind === 'letter' && !points.includes(one)).map(({ node }) => node),
      looks: {
        forms:
          lvlText === undefined
            ? undefined
            : Array.from({ length: ilvl + 1 }, (_, at) => (at === ilvl ? { numFmt: 'lowerLetter', lvlText } : undefined)),
      },
    }
  }

  /** The number that a paragraph at the selection gets in this list. */
  #next(state: EditorState, numId: string | undefined): number {
    let next = this.#shown.numbering.get(numId ?? '')?.levels.get(0)?.start ?? 1
    state.doc.nodesBetween(0, selectedParagraphs(state)[0]!.at, ({ isTextblock, attrs: { list } }) => {
      if (list?.numId === numId && list?.ilvl === 0) next++
      return !isTextblock
    })
    return next
  }

  /** The definitions have changed. Lists of this session that are not among them are as they were made. */
  renew(definitions: ShownDocument['numbering']): void {
    const { numbering } = this.#shown
    numbering.clear()
    for (const [numId, list] of this.#made) numbering.set(numId, definitionOf(numId, list))
    for (const [numId, definition] of definitions) numbering.set(numId, definition)
    for (const [numId, { abstractNumId, startOverrides = {} }] of this.#restarted) {
      const like = Array.from(numbering.values()).find(definition => definition.abstractNumId === abstractNumId)
      if (like && !definitions.has(numId)) numbering.set(numId, restartedDefinition(numId, like, startOverrides))
    }
  }

  /** Those that were begun in the first pages, before the whole document was there. */
  adopt(others: Lists): void {
    for (const [numId, list] of others.#made) this.#made.set(numId, list)
    this.renew(new Map(this.#shown.numbering))
  }

  /** What a save adds to the document's definitions. */
  editsFor(usedIds?: ReadonlySet<string>): NumberingEdits | undefined {
    const isUsed = ([numId]: [string, unknown]): boolean => usedIds?.has(numId) ?? true
    const made = [...this.#made].filter(isUsed)
    const restarted = [...this.#restarted].filter(isUsed)
    if (made.length + restarted.length === 0) return undefined
    return {
      newDefs: made.map(([numId, list]) => ({ numId, kind: list.sort === 'bullet' ? 'bullet' : 'ordered', levels: levelsOf(list) })),
      restartNums: restarted.map(([numId, list]) => ({ numId, ...list })),
    }
  }

  /** The list of that sort at the cursor, or just above it. */
  near(state: EditorState, sort: ListSort): string | undefined {
    const list = (selectedParagraphs(state)[0]?.node.attrs.list as ListReference | null | undefined) ?? this.#above(state)
    return list && this.sortOf(list) === sort ? list.numId : undefined
  }

  /** The list of the paragraph above. What stands further in, such as a quotation, belongs to the item before it. */
  #above(state: EditorState): { numId: string; ilvl: number } | undefined {
    const { $from } = state.selection
    const [first] = selectedParagraphs(state)
    // In a cell what stands above it there.
    const $at = first ? state.doc.resolve(first.at) : $from
    const depth = first ? $at.depth : blockDepth($from) - 1
    const above = $at.node(depth).children.slice(0, $at.index(depth))
    return above.findLast(node => node.attrs.list || !this.#isIndented(node))?.attrs.list ?? undefined
  }

  #isIndented({ isTextblock, attrs }: Node): boolean {
    const { styleId, format } = attrs as ParagraphAttrs
    return isTextblock && (format.indentLeft ?? this.#shown.styles.get(styleId ?? '')?.display?.indentLeftTwips ?? 0) > 0
  }

  sortOf({ numId, ilvl }: ListReference): ListSort | undefined {
    const made = this.#made.get(numId)?.sort
    const level = this.#shown.numbering.get(numId)?.levels.get(ilvl)
    if (made || !level) return made
    if (level.numFmt === 'bullet') return 'bullet'
    return (this.#shown.numbering.get(numId)?.levels.get(1)?.lvlText ?? '').includes('%1') ? 'legal' : 'ordered'
  }

  /** The paragraph at the cursor has the first number again, and those after it in its list follow. */
  readonly restart: Command = (state, dispatch) => {
    const [first] = selectedParagraphs(state)
    const old = first?.node.attrs.list as ListReference | null | undefined
    const definition = old && this.#shown.numbering.get(old.numId)
    if (!definition || definition.levels.get(old.ilvl)?.numFmt === 'bullet') return false
    if (!dispatch) return true
    const made = this.#made.get(old.numId)
    const next = made ? this.make(made.sort, { ...made, start: 1 }) : this.#makeRestarted(definition, old.ilvl)
    dispatch(withListFrom(state.tr, first!.at, old.numId, next))
    return true
  }

  /** The list that begins with the paragraph at the cursor becomes part of the last one above it that looks the same. */
  readonly countOn: Command = (state, dispatch) => {
    const [first] = selectedParagraphs(state)
    const own = first?.node.attrs.list as ListReference | null | undefined
    const sort = own && this.sortOf(own)
    if (!sort || sort === 'bullet') return false
    const above = this.#lastAbove(state, sort)
    if (!above || above.numId === own.numId) return false
    dispatch?.(withListFrom(state.tr, first!.at, own.numId, above.numId))
    return true
  }

  #lastAbove({ doc, selection }: EditorState, sort: ListSort): ListReference | undefined {
    const here = selectedParagraphs({ doc, selection })[0]?.at ?? 0
    const columns = columnsAround(doc, here)
    const above = listedIn(doc, 0, here).filter(({ list }) => this.sortOf(list) === sort)
    const last = above.findLast(({ at }) => !columns?.isBeside(at))
    return last && columns && last.at < columns.from && above.at(-1)!.at >= columns.from ? undefined : last?.list
  }

  #makeRestarted({ abstractNumId, levels }: NumberingDefinition, ilvl: number): string {
    const numId = this.#freeId()
    const startOverrides = { [ilvl]: levels.get(ilvl)!.start }
    this.#restarted.set(numId, { abstractNumId, startOverrides })
    this.#shown.numbering.set(numId, restartedDefinition(numId, { abstractNumId, levels }, startOverrides))
    return numId
  }

  #freeId(): string {
    return String(Math.max(0, ...[...this.#shown.numbering.keys()].map(Number).filter(Number.isFinite)) + 1)
  }

  /** A list of its own, which begins to count anew, or with a number of its own. */
  make(sort: ListSort, looks: Partial<MadeList> = {}): string {
    const numId = this.#freeId()
    const list = { start: 1, ...looks, sort }
    this.#shown.numbering.set(numId, definitionOf(numId, list))
    this.#made.set(numId, list)
    return numId
  }
}

/** From there on. Where the list stands in other columns beside it, these and what follows the table stay as they are. */
function withListFrom(tr: Transaction, from: number, numId: string, next: string): Transaction {
  const { doc } = tr
  const columns = columnsAround(doc, from)
  const isOfList = ({ list }: Listed): boolean => list.numId === numId
  const isBeside = columns && listedIn(doc, columns.from, columns.to).some(one => isOfList(one) && columns.isBeside(one.at))
  for (const { at, list } of listedIn(doc, from, isBeside ? columns.to : doc.content.size).filter(isOfList)) {
    if (at >= from && !columns?.isBeside(at)) tr.setNodeAttribute(at, 'list', { numId: next, ilvl: list.ilvl })
  }
  return tr
}

interface Listed {
  at: number
  list: ListReference
}

function listedIn(doc: Node, from: number, to: number): Listed[] {
  const found: Listed[] = []
  doc.nodesBetween(from, to, ({ isTextblock, attrs: { list } }, at) => {
    if (list) found.push({ at, list: list as ListReference })
    return !isTextblock
  })
  return found
}

/** The table around a paragraph. Its columns count for themselves, as those of a contract in two languages do. */
function columnsAround(doc: Node, place: number): { from: number; to: number; isBeside: (place: number) => boolean } | undefined {
  const $place = doc.resolve(place)
  const depth = $place.depth - 2
  const table = depth > 0 ? $place.node(depth) : undefined
  if (table?.type.spec.tableRole !== 'table') return undefined
  const from = $place.start(depth)
  const to = from + table.content.size
  const columnsAt = (at: number): { left: number; right: number } => TableMap.get(table).findCell(doc.resolve(at).before(depth + 2) - from)
  const own = columnsAt(place)
  const isBeside = (at: number): boolean => {
    if (at < from || at >= to) return false
    const { left, right } = columnsAt(at)
    return left >= own.right || right <= own.left
  }
  return { from, to, isBeside }
}

export const outOfList: Command = changeParagraphs(({ format }) => ({
  list: null,
  format: withoutIndents(format),
}))

/** Nothing happens outside of lists, so that the key can do something else. */
export function changeLevel(direction: 1 | -1): Command {
  return (state, dispatch, view) => {
    if (!selectedParagraphs(state).some(({ node }) => node.attrs.list)) return false
    return changeParagraphs(({ styleId, list: old, format }) => {
      if (!old) return {}
      const list = { numId: old.numId, ilvl: Math.min(LEVELS - 1, Math.max(0, old.ilvl + direction)) }
      return {
        styleId: listsOf(state)?.styleOfLevel(styleId, list) ?? styleId,
        list,
        format: withoutIndents(format),
      }
    })(state, dispatch, view)
  }
}

function definitionOf(numId: string, list: MadeList): NumberingDefinition {
  const levels = new Map(levelsOf(list).map((level, ilvl) => [ilvl, { start: 1, ...level }]))
  return { numId, abstractNumId: `new-${numId}`, levels, startOverrides: new Map() }
}

function restartedDefinition(
  numId: string,
  { abstractNumId, levels }: Pick<NumberingDefinition, 'abstractNumId' | 'levels'>,
  startOverrides: Record<number, number>,
): NumberingDefinition {
  return {
    numId,
    abstractNumId,
    levels,
    startOverrides: new Map(Object.entries(startOverrides).map(([ilvl, start]) => [Number(ilvl), start])),
  }
}

function levelsOf({ sort, start, letters, forms = [] }: MadeList): ListLevel[] {
  const [first, ...others] = usualLevels(sort).map((level, at) => ({ ...level, ...forms[at] }))
  const counted = { ...first!, ...(start !== 1 && { start }) }
  if (!letters) return [counted, ...others]
  // Below "a)" come "i." and "1.".
  return [
    { ...counted, numFmt: letters, lvlText: '%1)' },
    ...others.map((level, at) => ({ ...level, numFmt: FORMATS[(at + 2) % FORMATS.length]! })),
  ]
}

function usualLevels(sort: ListSort): ListLevel[] {
  if (sort === 'legal') return Array.from({ length: LEVELS }, (_, level) => clauseLevel(level))
  return Array.from({ length: LEVELS }, (_, level) => {
    const indentLeft = 720 + level * STEP
    if (sort === 'bullet') return { numFmt: 'bullet', lvlText: BULLETS[level % BULLETS.length]!, indentLeft, hanging: STEP }
    return { numFmt: FORMATS[level % FORMATS.length]!, lvlText: `%${level + 1}.`, indentLeft, hanging: STEP }
  })
}

/** As in contracts: "1." and "1.1" stand at the edge, longer numbers below the text of the level above. */
function clauseLevel(level: number): ListLevel {
  const parts = Array.from({ length: level + 1 }, (_, part) => `%${part + 1}`)
  const below = Math.max(0, level - 1)
  const hanging = CLAUSE_STEP + below * CLAUSE_PART
  const indentLeft = CLAUSE_STEP * (below + 1) + (CLAUSE_PART * below * (below + 1)) / 2
  return { numFmt: 'decimal', lvlText: parts.join('.') + (level === 0 ? '.' : ''), indentLeft, hanging }
}
