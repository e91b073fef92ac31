/*
 * Checks how places of bookmarks are counted over a paragraph's runs and how they become marker
 * runs again. Markers and runs go to a recorder in document order, stored names are sorted by what
 * their spans allow, and runs are then cut and their markers compared. Places count UTF-16 units
 * of text, but a formula or a note reference is one unit whatever its text.
 */
import { expect, test } from 'vitest'
import type { XNode } from '../../office-graphics/xml'
import type { DocRun } from '../model'
import { bookmarkIdOf, bookmarkSpanRecorder, placeBookmarkSpans, splitSpanningBookmarks, type PlacedBookmark } from './bookmarks'

test('the reader notes where a bookmark lies that encloses a piece of the paragraph', () => {
  const start = (id: string, name: string): XNode => ({ 'w:bookmarkStart': [], ':@': { 'w:id': id, 'w:name': name } })
  const end = (id: string): XNode => ({ 'w:bookmarkEnd': [], ':@': { 'w:id': id } })
  const word: DocRun = { text: 'word' }
  const note: DocRun = { text: '12', noteRef: { kind: 'footnote', id: '1' } }
  const spansOf = (...content: (DocRun | XNode)[]): unknown => {
    const recorder = bookmarkSpanRecorder()
    const runs: DocRun[] = []
    for (const piece of content) {
      if ('text' in piece) runs.push(piece as DocRun)
      else recorder.visit(piece as XNode, runs)
    }
    return recorder.spans(runs)
  }
  expect(spansOf(start('1', '_Toc1'), word, end('1'))).toBeUndefined()
  // The word takes units 0 to 4 and the note reference one more, although its text has two digits,
  // so `_Ref1` is [4, 5]. `_GoBack` has neither of the prefixes that `spans` accepts.
  expect(spansOf(word, start('1', '_Ref1'), note, end('1'), start('2', '_GoBack'), word, end('2'))).toEqual({ _Ref1: [4, 5] })
  // An end read before its start doesn't close it, so `_Ref1` stays open and gives no span. An
  // empty bookmark inside the paragraph still counts.
  expect(spansOf(end('1'), start('1', '_Ref1'), word, start('2', '_Ref2'), end('2'), word)).toEqual({ _Ref2: [4, 4] })
})

test('names are told apart by how they are written back', () => {
  // Only a pair of integers in ascending order is a place. The backward pair and the triple fall
  // back to the whole paragraph, as does `_Toc4`, which has no span.
  const spans = { _Ref1: [0, 8], _Ref2: [5, 4], _Ref3: [1, 2, 3] }
  expect(splitSpanningBookmarks(['_Ref1', '_Ref2', '_Ref3', '_Toc4', '_GoBack'], spans)).toEqual({
    spanning: ['_Ref2', '_Ref3', '_Toc4'],
    placed: [{ name: '_Ref1', from: 0, to: 8 }],
    points: ['_GoBack'],
  })
  // 97 * 31 + 98 = 3105, and 3105 * 31 + 99 = 96354.
  expect(bookmarkIdOf('abc')).toBe(96354)
})

test('runs are cut where a bookmark begins or ends', () => {
  // Draws the result as text: `<a` is the start of bookmark a, `>` an end, brackets hold a run,
  // and a star is its image.
  const place = (runs: DocRun[], ...placed: [from: number, to: number][]): string => {
    const marks: PlacedBookmark[] = placed.map(([from, to], index) => ({ name: 'ab'[index]!, from, to }))
    const text = ({ text, rangeMarkXml, image }: DocRun): string =>
      rangeMarkXml ? (rangeMarkXml.includes('Start') ? `<${/name="(.)"/.exec(rangeMarkXml)![1]}` : '>') : `[${text}${image ? '*' : ''}]`
    return placeBookmarkSpans(runs, marks).map(text).join('')
  }
  const math: DocRun = { text: 'x+y', math: { omml: '' } }
  const image = { dataUrl: '', xml: '' }
  // An end past the text is held to its length, as 9 becomes 6. A point inside a field can't cut
  // it, so the bookmark takes in the whole field, and a cut between the halves of an emoji moves
  // out in the same way. An image is the unit after its run's text.
  for (const [runs, placed, expected] of [
    [[{ text: 'abcdef' }], [[0, 2]], '<a[ab]>[cdef]'],
    [
      [{ text: 'abcdef' }],
      [
        [1, 3],
        [3, 9],
      ],
      '[a]<a[bc]><b[def]>',
    ],
    [[{ text: 'abc' }], [[1, 1]], '[a]<a>[bc]'],
    [[{ text: 'ab' }, math, { text: 'cd' }], [[2, 3]], '[ab]<a[x+y]>[cd]'],
    [[{ text: 'ab', instrField: 'PAGE' }, { text: 'c' }], [[1, 1]], '<a[ab]>[c]'],
    [[{ text: 'ab', image }], [[2, 3]], '[ab]<a[*]>'],
    [[{ text: '\u{1F600}b' }], [[0, 1]], '<a[\u{1F600}b]>'],
    [[], [[0, 0]], '<a>'],
  ] as [DocRun[], [number, number][], string][])
    expect(place(runs, ...placed), expected).toBe(expected)
})

test('a marker between two runs of one link or one change stays inside it', () => {
  const link = { href: '#x' }
  const ins = { author: 'A' }
  // The cut at 2 leaves "ab" and "cd" with equal link and change, so the start inherits both. The
  // end stands before "e", which has neither.
  const marks = placeBookmarkSpans([{ text: 'abcd', link, ins }, { text: 'e' }], [{ name: 'a', from: 2, to: 4 }]).filter(
    run => run.rangeMarkXml,
  )
  expect(marks).toMatchObject([{ link, ins }, { text: '' }])
  // `toMatchObject` lets extra properties pass, so the missing link needs a check of its own.
  expect(marks[1]).not.toHaveProperty('link')
})
