// Lists of the new document. The markers were taken out of the text, and come back as numbering that counts by itself.

import type { ListLevel, NumberingEdits } from '../../docx'
import type { IrListInfo } from '../layout'
import type { Indents } from './indents'
import { twips } from './units'

/** The bullets of the blank document. */
const BLANK_BULLET_NUM_ID = '1'
const FIRST_ALLOCATED_NUM_ID = 100

const LEVELS = 9
const INDENT_TWIPS = 720
const HANGING_TWIPS = 360

interface OrderedList {
  numId: string
  levels: ListLevel[]
  /** Levels of which an item has told where they stand. */
  placed: Set<number>
}

export class ListNumbering {
  readonly #newDefs: NonNullable<NumberingEdits['newDefs']>[number][] = []
  readonly #lists = new Map<number | undefined, OrderedList>()

  /** Items that are counted together share a list. New ones will stand where the first of their level does. */
  numIdFor(list: IrListInfo, { startPt, firstLinePt }: Indents): string {
    if (list.kind === 'bullet') return BLANK_BULLET_NUM_ID
    const own = this.#lists.get(list.seqId) ?? this.#begin(list)
    const level = own.levels[list.level]
    if (level && firstLinePt < 0 && !own.placed.has(list.level)) {
      own.placed.add(list.level)
      Object.assign(level, { indentLeft: twips(startPt), hanging: twips(-firstLinePt) })
    }
    return own.numId
  }

  #begin(list: IrListInfo): OrderedList {
    const begun = { numId: String(FIRST_ALLOCATED_NUM_ID + this.#lists.size), levels: levelsOf(list), placed: new Set<number>() }
    this.#lists.set(list.seqId, begun)
    this.#newDefs.push({ numId: begun.numId, kind: 'ordered', levels: begun.levels })
    return begun
  }

  toSaveOptions(): NumberingEdits | undefined {
    return this.#newDefs.length > 0 ? { newDefs: this.#newDefs } : undefined
  }
}

/** Each list has its own definition: those that share one count together. */
function levelsOf({ levels = [] }: IrListInfo): ListLevel[] {
  return Array.from({ length: LEVELS }, (_, at) => {
    const { format, text, start } = levels[at] ?? { format: 'decimal', text: `%${at + 1}.`, start: 1 }
    return { numFmt: format, lvlText: text, start, indentLeft: INDENT_TWIPS * (at + 1), hanging: HANGING_TWIPS }
  })
}
