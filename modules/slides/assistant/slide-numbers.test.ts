/*
 * Checks how slides counted from 1 become indexes from 0 and back, and how positions that shift
 * within one list of operations are caught. The first test takes the translation alone. The second
 * replays operations on an order of slides, where `told` is the order when the deck was read and
 * `now` the present one. The third does the like for the rows and columns of a table.
 */
import { expect, test } from 'vitest'
import { inSlideNumbers, refuseMovedRows, withSlideIndexes, withSlideNames } from './slide-numbers'

test('the model counts slides as the user does, in what it wants and in what it hears', () => {
  expect(withSlideIndexes({ op: 'findReplace', find: 'a', replace: 'b', slideNumber: 5 })).toEqual({
    op: 'findReplace',
    find: 'a',
    replace: 'b',
    slideIndex: 4,
  })
  const link = { op: 'setLink', target: { slide: 2, el: 'e_1' }, link: { kind: 'slide', slideNumber: 1 } }
  expect(withSlideIndexes(link)).toEqual({ op: 'setLink', target: { slide: 1, el: 'e_1' }, link: { kind: 'slide', slideIndex: 0 } })
  // An id is a string and stays as it is; only numbers are shifted.
  expect(withSlideIndexes({ op: 'setText', target: { slide: 's_4' } })).toEqual({ op: 'setText', target: { slide: 's_4' } })
  expect(inSlideNumbers('no element "e_9" on slide 6. Available: [].')).toBe('no element "e_9" on slide 7. Available: [].')
  // Each number goes up once: "index" stands between "slide" and 9, so the rule for plain "slide
  // 9" does not match here as well.
  expect(inSlideNumbers('slide index 9 is out of range (0-8).')).toBe('there is no slide 10; the first is 1 and the last 9.')
  expect(inSlideNumbers('slide index -1 is out of range (0-8).')).toMatch(/^there is no slide 0;/)
  expect(withSlideIndexes({ op: 'moveSlide', target: { slide: 's_4' }, to: 1 }).to).toBe(0)
  const sections = [{ id: '1', name: 'Fees', slideNumbers: [1, 2] }]
  expect(withSlideIndexes({ op: 'setSections', sections }).sections).toEqual([{ id: '1', name: 'Fees', slideIndices: [0, 1] }])
  expect(() => withSlideIndexes({ op: 'findReplace', find: 'a', replace: 'b', slideIndex: 5 })).toThrow('Say "slideNumber"')
})

test('a number means the slide that had it when the deck was read, or nothing is done', () => {
  const told = ['s_1', 's_2', 's_3', 's_4']
  const on = (op: string, slide: unknown, fields: object = {}) => ({ op, target: { slide }, ...fields })
  // Each row has the operations, then the slide that each one ends up with or a part of the
  // refusal, and the present order where it is not `told`.
  for (const [ops, expected, now = told] of [
    [
      [on('setNotes', 2), on('setNotes', 's_3')],
      ['s_2', 's_3'],
    ],
    [
      [on('deleteSlide', 3), on('deleteSlide', 2)],
      ['s_3', 's_2'],
    ],
    // Whoever deletes the first slide twice counts anew.
    [
      [on('deleteSlide', 1), on('deleteSlide', 1)],
      ['s_1', 's_2'],
    ],
    [[on('deleteSlide', 2), on('deleteSlide', 3)], 'slide 3 was s_3 when you read the deck, and is s_4'],
    [[on('duplicateSlide', 2), on('setNotes', 3)], 'slide 3 was s_3 when you read the deck, and is a new one'],
    [
      [on('duplicateSlide', 4), on('setNotes', 5)],
      ['s_4', 5],
    ],
    [
      [on('moveSlide', 's_3', { to: 1 }), on('moveSlide', 's_1', { to: 2 }), on('moveSlide', 's_4', { to: 9 })],
      ['s_3', undefined, undefined],
    ],
    [[on('moveSlide', 1, { to: 4 }), on('setNotes', 1)], 'slide 1 was s_1 when you read the deck, and is s_2'],
    [[{ op: 'findReplace', slideNumber: 2 }], 'slide 2 was s_2 when you read the deck, and is s_9', ['s_1', 's_9', 's_2']],
    [[on('setNotes', 3)], 'is s_2 by then', ['s_1', 's_9', 's_2', 's_3']],
    [[on('setNotes', 1)], ['s_1'], ['s_1', 's_9', 's_2']],
  ] as [{ op: string }[], unknown[] | string, string[]?][]) {
    // A move to where the slide already stands comes back as undefined. With s_3 moved to 1 the
    // order is s_3, s_1, s_2, s_4, so s_1 is second already, and 9 is capped to 4, where s_4
    // stands.
    const name = (): unknown[] => withSlideNames(ops, told, now).map(op => op?.target?.slide)
    if (typeof expected === 'string') expect(name).toThrow(expected)
    else expect(name()).toEqual(expected)
  }
})

test('rows behind a deleted one are not taken for others', () => {
  const row = (kind: string, index: number) => ({ op: 'tableStructure', target: { slide: 's_1', el: 'e_1' }, kind, index })
  const cell = (line: number, el = 'e_1') => ({ op: 'setTableCell', target: { slide: 's_1', el }, row: line, col: 5 })
  // Only a lower line deleted before in the same table counts. Deleting row 1 twice passes since 1
  // is not below 1, row 0 lies before the gap, e_2 is another table, and inserted rows are not
  // recorded.
  for (const ops of [
    [row('delete-row', 2), row('delete-row', 1)],
    [row('delete-row', 1), row('delete-row', 1), cell(0), cell(4, 'e_2')],
    [row('insert-row', 1), cell(2)],
  ])
    expect(() => refuseMovedRows(ops)).not.toThrow()
  // In the second list the row is fine, but the cell is in column 5, behind the deleted column 1.
  for (const ops of [
    [row('delete-row', 1), row('delete-row', 2)],
    [row('delete-col', 1), cell(0)],
  ])
    expect(() => refuseMovedRows(ops)).toThrow('Change and delete the last ones first')
})
