import { describe, expect, test } from 'vitest'
import { rawAttr, rawBool, removeAttr, setAttr } from './attributes'
import { scanBody } from './body-scan'
import { mergeInOrder, splitXmlChildren, type XmlChild } from './children'
import { editChild } from './root'
import { scan } from './elements'
import { elementsOf } from './find'

describe('the body scan', () => {
  const slices = (xml: string): string[] => scanBody(xml).elements.map(({ start, end }) => xml.slice(start, end))

  test('lists the top-level elements of the body and nothing else', () => {
    for (const [xml, expected] of [
      ['<w:document><w:body></w:body></w:document>', []],
      ['<w:document><w:body/></w:document>', []],
      [
        '<w:body a=">"> <w:p><w:r/></w:p><!-- <w:p/> -->\n<?x <w:p/> ?><w:p b=\'/>\'/><w:tbl><w:p/></w:tbl> </w:body>',
        ['<w:p><w:r/></w:p>', "<w:p b='/>'/>", '<w:tbl><w:p/></w:tbl>'],
      ],
      ['<w:body><w:p/></w:body><w:body/><w:x/><w:body><w:sectPr/></w:body>', ['<w:p/>', '<w:sectPr/>']],
      ['<w:body><w:p/><w:p><w:r>', ['<w:p/>']],
    ] as const)
      expect(slices(xml)).toEqual(expected)
  })

  test('gives the span that a save replaces', () => {
    expect(scanBody('<w:body> <w:p/> <w:p/> </w:body>')).toMatchObject({ innerStart: 9, innerEnd: 22 })
    expect(scanBody('<w:body> </w:body>')).toMatchObject({ innerStart: 8, innerEnd: 8 })
  })

  test('refuses what has no body, or closes what it never opened', () => {
    expect(() => scanBody('<w:document/>')).toThrow('document.xml has no <w:body> element')
    expect(() => scanBody('<w:body><w:p/></w:tbl></w:body>')).toThrow('unexpected closing tag </w:tbl> at body level')
  })
})

test('a fragment is split into its top-level elements', () => {
  expect(splitXmlChildren(' a <!-- <b/> --><c d="/>"/> <e><f/><g>h</g></e>')).toEqual([
    { name: 'c', xml: '<c d="/>"/>' },
    { name: 'e', xml: '<e><f/><g>h</g></e>' },
  ])
})

test('elements are listed with their kinship, up to an end tag that closes nothing', () => {
  const list = (xml: string, isPartial?: boolean): unknown[] =>
    scan(xml, isPartial).map(({ name, start, end, parent, complete }) => [name, xml.slice(start, end), parent, complete])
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
  for (const [kept, fresh, expected] of [
    ['', 'ac', 'ac'],
    ['bd', 'ace', 'abcde'],
    ['b?d', 'c', 'b?cd'],
    ['db', 'ce', 'cdbe'],
    ['bb', 'b', 'bbb'],
  ] as const)
    expect(merge(kept, fresh)).toBe(expected)
})

test('one child is changed and every other byte stays', () => {
  const put = (element: string, name: string, xml?: string): string => editChild(element, ['a', 'b', 'c'], name, () => xml)
  for (const [element, name, xml, expected] of [
    ['<x>\n <a/>\n <c/>\n</x>', 'b', '<b/>', '<x>\n <a/>\n <b/><c/>\n</x>'],
    ['<x><a/><b>1</b></x>', 'b', '<b>2</b>', '<x><a/><b>2</b></x>'],
    ['<x><a><b/></a></x>', 'b', undefined, '<x><a><b/></a></x>'],
    ['<x><a/><b/></x>', 'a', undefined, '<x><b/></x>'],
    ['<x y="1" />', 'a', '<a/>', '<x y="1"><a/></x>'],
    ['<?xml?> <x/>', 'a', '<a/>', '<?xml?> <x><a/></x>'],
    ['<x/><x/>', 'a', '<a/>', '<x/><x/>'],
    ['<x><a>', 'a', '<a/>', '<x><a>'],
  ] as const)
    expect(put(element, name, xml)).toBe(expected)
})

test('attributes are found by their whole name, in either quotes', () => {
  const tag = `<w:ind xw:left="1" w:leftChars="2" w:left='3 &amp; 4'/>`
  expect(rawAttr(tag, 'w:left')).toBe('3 &amp; 4')
  expect(setAttr(tag, 'w:left', 5)).toBe('<w:ind xw:left="1" w:leftChars="2" w:left="5"/>')
  expect(setAttr('<w:ind />', 'w:left', 5)).toBe('<w:ind w:left="5"/>')
  expect(removeAttr(tag, 'w:left')).toBe('<w:ind xw:left="1" w:leftChars="2"/>')
  expect(['<w:b/>', '<w:b w:val="OFF"/>', '<w:b w:val="2"/>', undefined].map(rawBool)).toEqual([true, false, true, false])
})

test('elements of a name are found whole, the outermost only', () => {
  expect(elementsOf('<a><!-- <b/> --><b c="1"><b/></b><bc/><b/></a>', 'b')).toEqual(['<b c="1"><b/></b>', '<b/>'])
})
