import { expect, test } from 'vitest'
import { norm } from './fold-text'
import { mergeEngineCodepoints, spliceIntoEngine } from './splice-text'

test('what the user did not change keeps the characters of the file', () => {
  for (const [file, old, next, wanted] of [
    ['ﬁnal', 'final', 'finally', 'ﬁnally'],
    // A ligature goes when one of its letters does.
    ['ﬁnal', 'final', 'fxnal', 'fxnal'],
    ['hello  world', 'hello world', 'hello big world', 'hello  big world'],
    ['helloworld', 'hello world', 'hello big world', 'hellobig world'],
    ['ﬁrst line second', 'first line second', 'first line\nsecond word', 'ﬁrst line\nsecond word'],
    // An accent of its own counts as a letter in the file, but not on the page.
    ['cafe\u0301 one', 'café one', 'café two', 'café two'],
    ['Total: 100', 'Total: 100', '', ''],
    // A raised letter is another one.
    ['10 m2', '10 m2', '10 m²', '10 m²'],
  ] as const) {
    expect(spliceIntoEngine(file, old, next)).toBe(wanted)
  }
  expect(mergeEngineCodepoints('ﬁle name', 'file name', 'file\nname changed')).toBe('ﬁle\nname changed')
  expect(mergeEngineCodepoints('do art. 5.º, n.º', 'do art. 5.º, n.º', 'nos termos do')).toBe('nos termos do')
})

test('readers of a page take radicals, ligatures and marks for hyphens as the letters that they look like', () => {
  for (const [one, other] of [
    ['⺅', '亻'],
    ['⽂', '文'],
    ['ﬃ ', 'ffi'],
    ['com\u0002', 'com-'],
  ] as const) {
    expect(norm(one)).toBe(norm(other))
  }
})
