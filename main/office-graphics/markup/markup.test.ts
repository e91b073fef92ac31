/*
 * Runs the markup helpers on short XML strings and compares the exact text or places they give
 * back, so a lost space or a changed quote fails a case. Most tests walk a table of inputs and
 * expected results, many with the input as the failure message. Reading cases come down to where
 * an element or attribute begins and ends; editing cases also check that the text around the
 * change survives. The last test repeats such calls on very long texts, where keeping one finder
 * across searches matters.
 */
import { expect, test } from 'vitest'
import { applySplices } from '../xml'
import {
  ElementFinder,
  addChildren,
  editChild,
  elementsOf,
  listElements,
  mergeInOrder,
  putChild,
  rawAttr,
  readRoot,
  setAttrs,
  splitXmlChildren,
  withoutElements,
  type XmlChild,
} from '.'

test('elements are found by their whole name, outside comments and CDATA, with all they hold', () => {
  // `<fonts/>` begins with `<f` but its name goes on, so it does not count. In the third case the
  // inner `<f a="1"/>` is empty and adds no depth, while `<f>2</f>` does, so the outer element
  // ends at the second `</f>`. An element that never ends is dropped, yet those found before it
  // stay.
  for (const [xml, found] of [
    ['<r><f>1</f><fonts/><f/></r>', ['<f>1</f>', '<f/>']],
    ['<r><!-- <f>1</f> --><?x <f/> ?><f><![CDATA[</f>]]></f></r>', ['<f><![CDATA[</f>]]></f>']],
    ['<r><f><f a="1"/><f>2</f></f><f>3</f></r>', ['<f><f a="1"/><f>2</f></f>', '<f>3</f>']],
    [`<r><f a="/>" b='"'>1</f ></r>`, [`<f a="/>" b='"'>1</f >`]],
    ['<r><f>1</r>', []],
    ['<r><f/><f a="1', ['<f/>']],
  ] as const) {
    expect(elementsOf(xml, 'f'), xml).toEqual(found)
  }
})

test('elements are taken out with all that they hold, whatever the order of their names', () => {
  const xml = '<r><p><f>1</f></p><f>2</f>3<p/></r>'
  // The first `f` lies within the first `p`. Places are sorted by start before cutting, so `p`
  // covers its inner `f` and no stretch is cut twice, whichever name is searched first.
  for (const names of [
    ['f', 'p'],
    ['p', 'f'],
  ])
    expect(withoutElements(xml, names)).toBe('<r>3</r>')
  // The predicate gets the whole text of each element. Both `p` are refused, so the `f` inside the
  // first is no longer covered and is cut by itself.
  expect(withoutElements(xml, ['f', 'p'], element => element.startsWith('<f'))).toBe('<r><p></p>3<p/></r>')
})

test('a fragment is split into its top-level elements', () => {
  expect(splitXmlChildren(' a <!-- <b/> --><c d="/>"/> <e><f/><g>h</g></e>')).toEqual([
    { name: 'c', xml: '<c d="/>"/>' },
    { name: 'e', xml: '<e><f/><g>h</g></e>' },
  ])
})

test('elements are listed with their kinship, up to an end tag that closes nothing', () => {
  const list = (xml: string, isPartial?: boolean): unknown[] =>
    listElements(xml, isPartial).map(({ name, from, to, parent, complete }) => [name, xml.slice(from, to), parent, complete])
  // The third value is the index of the parent in this same list: `b` and `c` point to entry 0.
  // `d` comes after `a` has closed, so it is at the top again, and without an end it spans its
  // start tag alone.
  expect(list('<a><b/><c>x</c></a><d>')).toEqual([
    ['a', '<a><b/><c>x</c></a>', -1, true],
    ['b', '<b/>', 0, true],
    ['c', '<c>x</c>', 0, true],
    ['d', '<d>', -1, false],
  ])
  expect(list('</a><b/>')).toEqual([])
  expect(list('</a><b/>', true)).toEqual([['b', '<b/>', -1, true]])
})

test('fresh children are slotted between kept ones, which keep their order', () => {
  const child = (name: string): XmlChild => ({ name, xml: name })
  const merge = (kept: string, fresh: string): string =>
    mergeInOrder(kept.split('').map(child), fresh.split('').map(child), 'abcdef'.split(''))
      .map(({ name }) => name)
      .join('')
  // Each letter is an element name, and `?` is one that the order lacks. Kept `db` stays in that
  // sequence although the order says otherwise; `c` still goes before `d`, and `e` to the end.
  for (const [kept, fresh, expected] of [
    ['', 'ac', 'ac'],
    ['bd', 'ace', 'abcde'],
    ['b?d', 'c', 'b?cd'],
    ['db', 'ce', 'cdbe'],
    ['bb', 'b', 'bbb'],
  ] as const)
    expect(merge(kept, fresh)).toBe(expected)
})

test('one child is changed where the order wants it, and every other byte stays', () => {
  const order = ['a', 'b', 'c']
  // An insertion goes right after the last child ranked no later than the new one, hence before
  // the white space that follows `<a/>` and before the unknown `<ext/>`. The alternative counts as
  // the `b` it holds, so `c` lands behind it. Texts with two roots or an unclosed one come back as
  // they were.
  for (const [xml, name, child, expected] of [
    ['<x>\n <a/>\n <c/>\n</x>', 'b', '<b/>', '<x>\n <a/><b/>\n <c/>\n</x>'],
    ['<x><a/><b>1</b></x>', 'b', '<b>2</b>', '<x><a/><b>2</b></x>'],
    ['<x><!-- <c/> --><a/><ext/></x>', 'b', '<b/>', '<x><!-- <c/> --><a/><b/><ext/></x>'],
    [
      '<x><a/><mc:AlternateContent><mc:Choice><b/></mc:Choice></mc:AlternateContent></x>',
      'c',
      '<c/>',
      '<x><a/><mc:AlternateContent><mc:Choice><b/></mc:Choice></mc:AlternateContent><c/></x>',
    ],
    ['<x><c><b/></c></x>', 'b', '<b/>', '<x><b/><c><b/></c></x>'],
    ['<x><a><b/></a></x>', 'b', undefined, '<x><a><b/></a></x>'],
    ['<x><a/><b/></x>', 'a', undefined, '<x><b/></x>'],
    ['<x y="1" />', 'a', '<a/>', '<x y="1"><a/></x>'],
    ['<x />', 'a', undefined, '<x />'],
    ['<?xml?> <x/>', 'a', '<a/>', '<?xml?> <x><a/></x>'],
    ['<x/><x/>', 'a', '<a/>', '<x/><x/>'],
    ['<x><a>', 'a', '<a/>', '<x><a>'],
    ['<x><a/></x><x><a/></x>', 'a', undefined, '<x><a/></x><x><a/></x>'],
    ['<x></x><!-- </x> -->', 'a', '<a/>', '<x><a/></x><!-- </x> -->'],
  ] as const) {
    expect(
      editChild(xml, order, name, () => child),
      xml,
    ).toBe(expected)
    const root = readRoot(xml)
    // `putChild` must agree with `editChild` wherever there is a root to hand it. It takes an
    // empty text, not undefined, as the order to remove.
    if (root) expect(applySplices(xml, [putChild(xml, root, order, name, child ?? '')]), xml).toBe(expected)
  }
  expect(addChildren('<x><a/><a/><c/></x>', order, 'a', '<a>3</a>')).toBe('<x><a/><a/><a>3</a><c/></x>')
})

test('attributes are read by their whole name, in either quotes, and never from inside a value', () => {
  // In the last case the quote after `b=` opens no value, since a value may not hold `<`;
  // otherwise it would swallow `w:left=` and hide the real attribute.
  for (const [xml, value] of [
    [`<w:ind xw:left="1" w:leftChars="2" w:left='3 &amp; 4'/>`, '3 &amp; 4'],
    [`<a title="see w:left='1'" w:left="2"/>`, '2'],
    [`<a title="see w:left='1'"/>`, undefined],
    ['<a> b="<c w:left="2"/></a>', '2'],
  ] as const) {
    expect(rawAttr(xml, 'w:left'), xml).toBe(value)
  }
})

test('attributes change in place, in the first tag only', () => {
  // The white space before an attribute is part of the match, so removing one leaves no gap. `$&`
  // stays literal because the replacement comes from a function, and a null for an absent
  // attribute adds nothing.
  for (const [xml, changes, changed] of [
    ['<row r="1" ht="20" customHeight="1">', { ht: null, customHeight: null }, '<row r="1">'],
    ['<row r="1"/>', { ht: 20.5, r: undefined, s: null }, '<row r="1" ht="20.5"/>'],
    [`<a b="x c='1'" c='2' >`, { c: 3 }, `<a b="x c='1'" c="3" >`],
    ['<a b="1">', { b: 'R$& "x"' }, '<a b="R$&amp; &quot;x&quot;">'],
    ['<a constructor="1"><c b="1"/></a>', { b: 2 }, '<a constructor="1" b="2"><c b="1"/></a>'],
  ] as const) {
    expect(setAttrs(xml, changes)).toBe(changed)
  }
})

test('a part with a million elements, comments or names is read in one pass', () => {
  const rows = `<sheetData>${'<row><c/></row>'.repeat(200_000)}</sheetData>`
  const finder = new ElementFinder(rows)
  let cells = 0
  for (const row of finder.all('row')) {
    // No row holds an `f`. The finder remembers that none follows, so the later rows need no new
    // search to the end of the text.
    for (const _ of finder.all('f', row.from, row.to)) cells++
    for (const _ of finder.all('c', row.from, row.to)) cells++
  }
  expect(cells).toBe(200_000)
  const open = `<r>${'<c><v>1</c>'.repeat(50_000)}</r>`
  const values = new ElementFinder(open)
  // Each `v` lacks its end tag; that answer is remembered too, instead of being sought again for
  // each `c`.
  for (const { contentFrom, contentTo } of values.all('c')) expect(values.next('v', contentFrom, contentTo)).toBeUndefined()
  expect(elementsOf(`<r>${'<!--f--><f/>'.repeat(100_000)}</r>`, 'f')).toHaveLength(100_000)
  // The first `f` never closes, which ends the list of children at once. The root is then measured
  // by its own end tag and comes back with none.
  expect(readRoot(`<r>${'<f>'.repeat(200_000)}</f></r>`)?.children).toEqual([])
  // 200_004 characters before, plus the six of ` a="1"`.
  expect(setAttrs(`<f${' '.repeat(200_000)}x>`, { a: 1 })).toHaveLength(200_010)
  const names = Array.from({ length: 100_000 }, (_, index) => `n${index + 100_000}`)
  // Every name is new to the finder, so nothing remembered helps. Looking for a nested start tag
  // only within the element's own content keeps this from scanning the rest of the text 100_000
  // times.
  expect(readRoot(`<r>${names.map(name => `<${name}>1</${name}>`).join('')}</r>`)?.children).toHaveLength(100_000)
})
