// Lists of the new document. The markers were taken out of the text, and come back as numbering that counts by itself.

import type { ListLevel, NumberingEdits } from '../../docx'
import type { IrListInfo } from '../layout'

/** Of the blank document. */
const BLANK_BULLET_NUM_ID = '1'
const FIRST_ALLOCATED_NUM_ID = 100

const LEVELS = [0, 1, 2, 3, 4]
const INDENT_TWIPS = 720
const HANGING_TWIPS = 360

export class ListNumbering {
  readonly #newDefs: NonNullable<NumberingEdits['newDefs']>[number][] = []
  readonly #numIds = new Map<number, string>()

  /** Items that are counted together share a list. */
  numIdFor(list: IrListInfo): string {
    if (list.kind === 'bullet') return BLANK_BULLET_NUM_ID
    const seqId = list.seqId ?? 0
    const known = this.#numIds.get(seqId)
    if (known !== undefined) return known
    const numId = String(FIRST_ALLOCATED_NUM_ID + this.#numIds.size)
    this.#numIds.set(seqId, numId)
    this.#newDefs.push({ numId, kind: 'ordered', levels: levelsOf(list) })
    return numId
  }

  toSaveOptions(): NumberingEdits | undefined {
    return this.#newDefs.length > 0 ? { newDefs: this.#newDefs } : undefined
  }
}

/** Each list has its own: those that share a definition count together, and a list within a clause would move the next clause. */
function levelsOf(list: IrListInfo): ListLevel[] {
  const { style, startValues = [] } = list
  if (style === 'multi') {
    return LEVELS.map(level => ({
      numFmt: 'decimal',
      lvlText: LEVELS.slice(0, level + 1)
        .map(upper => `%${upper + 1}.`)
        .join(''),
      indentLeft: INDENT_TWIPS,
      hanging: INDENT_TWIPS,
      start: startValues[level] ?? 1,
    }))
  }
  const starts = startsOf(list)
  return LEVELS.map(level => ({
    numFmt: 'decimal',
    lvlText: level === list.level ? labelOf(style, level) : labelOf('dot', level),
    indentLeft: INDENT_TWIPS * (level + 1),
    hanging: HANGING_TWIPS,
    start: starts[level],
  }))
}

function labelOf(style: IrListInfo['style'], level: number): string {
  const number = `%${level + 1}`
  return style === 'paren' ? `${number})` : style === 'parens' ? `(${number})` : `${number}.`
}

function startsOf({ level, start = 1 }: IrListInfo): Record<number, number> {
  return Object.fromEntries(LEVELS.map(each => [each, each === level ? start : 1]))
}
