// Lists of the new document. The markers were taken out of the text, and come back as numbering that counts by itself.

import type { ListLevel, NumberingEdits } from '../../docx'
import type { IrListInfo } from '../layout'

/** Of the blank document. */
const BLANK_BULLET_NUM_ID = '1'
const FIRST_ALLOCATED_NUM_ID = 100

const LEVELS = 9
const INDENT_TWIPS = 720
const HANGING_TWIPS = 360

export class ListNumbering {
  readonly #newDefs: NonNullable<NumberingEdits['newDefs']>[number][] = []
  readonly #numIds = new Map<number | undefined, string>()

  /** Items that are counted together share a list. */
  numIdFor(list: IrListInfo): string {
    if (list.kind === 'bullet') return BLANK_BULLET_NUM_ID
    const known = this.#numIds.get(list.seqId)
    if (known !== undefined) return known
    const numId = String(FIRST_ALLOCATED_NUM_ID + this.#numIds.size)
    this.#numIds.set(list.seqId, numId)
    this.#newDefs.push({ numId, kind: 'ordered', levels: levelsOf(list) })
    return numId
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
