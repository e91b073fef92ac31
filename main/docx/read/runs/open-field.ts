// A complex field while its runs are read: marks in runs of their own say where it begins, where its result does, and where it ends.

import { childrenOf, textOf, type XNode } from '../../../office-graphics/xml'
import type { ReadField } from './run-fields'

/** The outermost one. */
export interface OpenField extends ReadField {
  /** For this field and those nested in it: whether its result has begun. */
  separated: boolean[]
  /** How many of them have not come to their result. */
  instructing: number
}

/** Begins a field, or one inside of it. */
export function withFieldBegin(field: OpenField | undefined, begin: XNode): OpenField {
  const opened = field ?? { begin, instruction: '', results: [], separated: [], instructing: 0 }
  opened.separated.push(false)
  opened.instructing++
  return opened
}

/** Answers whether the outermost field has ended. */
export function passFieldMark(field: OpenField, type: string | undefined): boolean {
  if (type !== 'separate' && type !== 'end') return false
  if (field.separated.pop() === false) field.instructing--
  if (type === 'separate') field.separated.push(true)
  return field.separated.length === 0
}

/** Also of a deleted field. */
export function instructionIn(run: XNode): string {
  return childrenOf(run)
    .filter(child => 'w:instrText' in child || 'w:delInstrText' in child)
    .map(textOf)
    .join('')
}

export function addInstruction(field: OpenField, run: XNode): void {
  if (!field.separated[0]) field.instruction += instructionIn(run)
}

/** What is read now is seen: outside of fields, and in their results. */
export function isShown(field: OpenField | undefined): boolean {
  return !field || field.instructing === 0
}
