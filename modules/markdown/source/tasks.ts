// Ticks a task in the text when its box in the preview is pressed.

import type { Text } from '@codemirror/state'
import { createMarkdown } from '../../../main/hosts/markdown/language'

export interface Lines {
  /** Counted from 0. */
  first: number
  count: number
}

const BOX = /\[([ xX])\]/

/** The task with this number among those that these lines hold, which the renderer has counted by the same rules. */
export function findTask(text: Text, { first, count }: Lines, index: number): { from: number; to: number; insert: string } | undefined {
  const end = Math.min(first + count, text.lines)
  const source = text.sliceString(text.line(first + 1).from, text.line(end).to)
  const tasks = createMarkdown()
    .parse(source, {})
    .filter(token => token.type === 'list_item_open' && token.attrGet('class') === 'task')
  const task = tasks[index]
  if (!task) return undefined
  const line = text.line(first + task.map![0] + 1)
  const box = BOX.exec(line.text)
  if (!box) return undefined
  const from = line.from + box.index + 1
  return { from, to: from + 1, insert: box[1] === ' ' ? 'x' : ' ' }
}
