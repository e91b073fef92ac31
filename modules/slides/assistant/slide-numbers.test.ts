import { expect, test } from 'vitest'
import { inSlideNumbers, withSlideIndexes } from './slide-numbers'

test('the model counts slides as the user does, in what it wants and in what it hears', () => {
  expect(withSlideIndexes({ op: 'findReplace', find: 'a', replace: 'b', slideNumber: 5 })).toEqual({
    op: 'findReplace',
    find: 'a',
    replace: 'b',
    slideIndex: 4,
  })
  const link = { op: 'setLink', target: { slide: 2, el: 'e_1' }, link: { kind: 'slide', slideNumber: 1 } }
  expect(withSlideIndexes(link)).toEqual({ op: 'setLink', target: { slide: 1, el: 'e_1' }, link: { kind: 'slide', slideIndex: 0 } })
  expect(withSlideIndexes({ op: 'setText', target: { slide: 's_4' } })).toEqual({ op: 'setText', target: { slide: 's_4' } })
  expect(inSlideNumbers('no element "e_9" on slide 6. Available: [].')).toBe('no element "e_9" on slide 7. Available: [].')
  expect(inSlideNumbers('slide index 9 is out of range (0-8).')).toBe('there is no slide 10; the first is 1 and the last 9.')
  expect(inSlideNumbers('slide index -1 is out of range (0-8).')).toMatch(/^there is no slide 0;/)
  expect(withSlideIndexes({ op: 'moveSlide', target: { slide: 's_4' }, to: 1 }).to).toBe(0)
  const sections = [{ id: '1', name: 'Fees', slideNumbers: [1, 2] }]
  expect(withSlideIndexes({ op: 'setSections', sections }).sections).toEqual([{ id: '1', name: 'Fees', slideIndices: [0, 1] }])
  expect(() => withSlideIndexes({ op: 'findReplace', find: 'a', replace: 'b', slideIndex: 5 })).toThrow('Say "slideNumber"')
})
