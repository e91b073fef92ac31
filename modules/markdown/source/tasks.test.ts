/*
 * Checks that findTask counts the tasks of a quoted list, nested ones too, passes over a box in
 * fenced code, and turns each mark round.
 */
import { Text } from '@codemirror/state'
import { expect, test } from 'vitest'
import { findTask } from './tasks'

test('the box of a task is found by its number among those that show', () => {
  const text = Text.of('intro\n\n> 1. [ ] a [x]\n>\n>    ~~~\n>    - [ ] code\n>    ~~~\n> 2. [x] b\n>    * [ ] c'.split('\n'))
  // Counted from 0, these are the third to the ninth line, from "> 1." to the end.
  const lines = { first: 2, count: 7 }
  const ticked = [0, 1, 2].map(index => {
    const change = findTask(text, lines, index)!
    return text.replace(change.from, change.to, Text.of([change.insert])).lineAt(change.from).text
  })
  expect(ticked).toEqual(['> 1. [x] a [x]', '> 2. [ ] b', '>    * [x] c'])
  // There would be a fourth task only if the box inside the fence were counted.
  expect(findTask(text, lines, 3)).toBe(undefined)
})
