import { expect, test } from 'vitest'
import { textOfScan } from './scan-text'

test('what was read on a picture has a place for each letter, and words that go on in the next line stay whole', () => {
  const line = (text: string, y0: number, confidence = 0.9) => ({ text, confidence, box: { x0: 0.25, y0, x1: 0.75, y1: y0 + 0.125 } })
  const { text, boxes } = textOfScan({ lines: [line('a-', 0.75), line('~', 0.6, 0.1), line('b', 0.5), line('Bc', 0.25)] })
  expect(text).toBe('a\u00ad\nb\nBc\n')
  expect(boxes.slice(0, 12)).toEqual([0.25, 0.1375, 0.5, 0.2375, 0.5, 0.1375, 0.75, 0.2375, 0, 0, 0, 0])
  expect(boxes).toHaveLength(4 * text.length)
  const turned = ([1, 2, 3] as const).map(turns => textOfScan({ lines: [line('a', 0.75)], turns }).boxes.slice(0, 4))
  expect(turned).toEqual([
    [0.1375, 0.25, 0.2375, 0.75],
    [0.25, 0.7625, 0.75, 0.8625],
    [0.7625, 0.25, 0.8625, 0.75],
  ])
})
