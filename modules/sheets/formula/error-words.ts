// What the error values of cells mean.

import type { SheetsKey } from '../strings'

const WORDS: Record<string, SheetsKey> = {
  '#DIV/0!': 'errorDivision',
  '#N/A': 'errorNotFound',
  '#NAME?': 'errorName',
  '#NULL!': 'errorNothingShared',
  '#NUM!': 'errorNumber',
  '#REF!': 'errorCellGone',
  '#VALUE!': 'errorKind',
  '#SPILL!': 'errorNoRoom',
  '#CIRC!': 'errorCircle',
  '#N/IMPL!': 'errorCannot',
  '#ERROR!': 'errorCannot',
}

/** Undefined for what is no error. */
export function errorWords(value: unknown): SheetsKey | undefined {
  return typeof value === 'string' && Object.hasOwn(WORDS, value) ? WORDS[value] : undefined
}
