import type { Text } from '@codemirror/state'
import { frontLinesOf } from '../../main/hosts/markdown/language'

/** How many lines stand above the text and say something about it. */
export function frontLinesIn(text: Text): number {
  return frontLinesOf(index => (index < text.lines ? text.line(index + 1).text : undefined))
}
