// Which way texts run: Word wants to be told.

import type { DocRun } from '../../../main/docx'

const FROM_RIGHT = /[\p{Script=Arabic}\p{Script=Hebrew}]/u
const BEGINS_FROM_RIGHT = /^\P{L}*[\p{Script=Arabic}\p{Script=Hebrew}]/u

export function beginsFromRight(parts: readonly { text: string }[]): boolean {
  return BEGINS_FROM_RIGHT.test(parts.map(({ text }) => text).join(''))
}

export function directed(run: DocRun): DocRun {
  return FROM_RIGHT.test(run.text) ? { ...run, rtl: true } : run
}
