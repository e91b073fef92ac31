import { expect, test } from 'vitest'
import {
  XmlError,
  applySplices,
  childrenThroughSdt,
  collectNodes,
  collectTopNodes,
  deepXmlParser,
  escapeXmlText,
  isSoundChange,
  parseFontTable,
  serializeXNode,
  textOf,
  mendedLetters,
  mendedTags,
  xmlFault,
  xmlParser,
  type XNode,
} from '.'
import { numbersFrom } from '../../../test/fakes/random-numbers'

const root = (xml: string): XNode => xmlParser.parse(xml).at(-1)!

test('reading and writing keeps order, blanks, prefixes and texts', () => {
  for (const xml of [
    '<w:p w:a="1" xml:space="preserve"> <w:r><w:t> a </w:t></w:r>\r\n<w:r/>b</w:p>',
    '<a b="x &amp; &lt;y&gt; &quot;z&quot;"/>',
    '<a b="one&#xA;two">&amp;#65;</a>',
    '<constructor><__proto__>x</__proto__></constructor>',
  ])
    expect(serializeXNode(root(xml))).toBe(xml)
})

test('entities are decoded once, and what a comment or CDATA cuts is one text', () => {
  expect(root('<a>&#65;&#x42;&amp;#67;&unknown;&#xD83D;<!-- x --><![CDATA[<&amp;]]></a>')).toEqual({
    a: [{ '#text': 'AB&#67;&unknown;&#xD83D;<&amp;' }],
  })
  expect(xmlParser.parse('\uFEFF<?xml version="1.0"?><!DOCTYPE a [<!ENTITY b "c">]><a/>')).toEqual([
    { '?xml': [], ':@': { version: '1.0' } },
    { a: [] },
  ])
})

test('what is no XML is refused', () => {
  for (const xml of [
    '',
    '<a>',
    '<a><b></a></b>',
    '<a',
    '<a b=c/>',
    '<a><!-- </a>',
    '<a><![CDATA[</a>',
    'text',
    '</a>',
    '<?xml version="1.0"?>',
  ])
    expect(() => xmlParser.parse(xml), xml).toThrow(XmlError)
})

test('a table nested 99,000 levels deep is read, searched and written', () => {
  const xml = `${'<t>'.repeat(99_000)}x${'</t>'.repeat(99_000)}`
  const [node] = deepXmlParser.parse(xml)
  expect(textOf(node!)).toBe('x')
  expect(serializeXNode(node!)).toBe(xml)
  expect(() => xmlParser.parse(xml)).toThrow(XmlError)
})

test('content controls are looked through, other wrappers are not', () => {
  const cell = (name: string) => `<w:tc n="${name}"/>`
  const sdt = (content: string) => `<w:sdt><w:sdtPr/><w:sdtContent>${content}</w:sdtContent></w:sdt>`
  const row = root(`<w:tr>${cell('1')}${sdt(cell('2') + sdt(cell('3')))}<w:customXml>${cell('x')}</w:customXml><w:sdt/>${cell('4')}</w:tr>`)
  expect(childrenThroughSdt(row, 'w:tc').map(node => node[':@']!['n'])).toEqual(['1', '2', '3', '4'])
})

test('elements are collected at any depth, also inside each other', () => {
  const nodes = [root('<x><b><a n="1"><a n="2"/></a></b><a n="3"/></x>')]
  expect(collectNodes(nodes, 'a').map(node => node[':@']!['n'])).toEqual(['1', '2', '3'])
  expect(collectTopNodes(nodes, 'a').map(node => node[':@']!['n'])).toEqual(['1', '3'])
})

test('characters that XML forbids are dropped, pairs of surrogates stay', () => {
  expect(escapeXmlText('a\u0001\t\uFFFE\uD83D\uDE00\uD83D<')).toBe('a\t\u{1F600}&lt;')
})

test('the font table', () => {
  const xml = '<w:fonts><w:font w:name="A"><w:altName w:val="B"/><w:family w:val=""/></w:font><w:font/></w:fonts>'
  expect(parseFontTable(xml)).toEqual([{ name: 'A', altName: 'B' }])
  expect(parseFontTable('no xml')).toEqual([])
})

test('splices are made together, in any order, and never over each other', () => {
  const splices = [
    { from: 4, to: 5, insert: 'E' },
    { from: 1, to: 1, insert: '1' },
    { from: 1, to: 3, insert: '' },
  ]
  expect(applySplices('abcdef', splices)).toBe('a1dEf')
  expect(() => applySplices('abcdef', [...splices, { from: 2, to: 2, insert: '' }])).toThrow()
})

test('a change is called sound only where the whole text still is', () => {
  const old = '<w:a xmlns:w="x"><w:p w:k="1">one &amp; two</w:p><w:p><w:r/><w:r>three</w:r></w:p><?mark x?></w:a><?end?>'
  const sound = (changed: string): boolean => isSoundChange(old, changed)
  expect(sound(old.replace('three', 'four'))).toBe(true)
  expect(sound(old.replace('<w:r/>', '<w:r><w:t xmlns:v="y" v:k="1"/></w:r><w:r/>'))).toBe(true)
  const pieces = ['<w:p>', '</w:p>', '<w:r/>', '</w:a>', '<w:a>', '&', '<', '>', '"', ' w:k="2"', '<v:r/>', '<!--', '-->', '\0', 'text']
  const found = { sound: 0, others: 0 }
  for (let seed = 0; seed < 3000; seed++) {
    const random = numbersFrom(seed)
    const at = random(old.length)
    const inserted = Array.from({ length: random(3) }, () => pieces[random(pieces.length)]).join('')
    const changed = old.slice(0, at) + inserted + old.slice(at + random(2) * random(30))
    if (!sound(changed)) found.others++
    else {
      found.sound++
      expect(xmlFault(changed), changed).toBe(undefined)
    }
  }
  expect(found.sound).toBeGreaterThan(100)
})

test('a text with faults is mended so that other programs read it, and nothing that can be read is lost', () => {
  for (const [faulty, mended] of [
    ['<a b="1 &amp; 2">x &#38; y &lt; z</a>', undefined],
    ['<a>Smith & Sons, 3 < 4, AT&T; &nbsp;</a>', '<a>Smith &amp; Sons, 3 &lt; 4, AT&amp;T; &amp;nbsp;</a>'],
    ['<a b="R&D">A\u0003B</a>', '<a b="R&amp;D">AB</a>'],
    ['<!-- 1 < 2 & 3 --><a><![CDATA[1 < 2 & 3\u0001]]>&</a>', '<!-- 1 < 2 & 3 --><a><![CDATA[1 < 2 & 3]]>&amp;</a>'],
    ['<r><p><t>one</p><p>two</p></r>', '<r><p><t>one</t></p><p>two</p></r>'],
    ['<r><p>one</t></p><p>two</p></r>', '<r><p>one</p><p>two</p></r>'],
    ['<r><p>one</p><p>two', '<r><p>one</p><p>two</p></r>'],
    ['<b><row><c><v>1</c></row><row><c><v>2</v><c/></row></b>', '<b><row><c><v>1</v></c></row><row><c><v>2</v></c><c/></row></b>'],
    ['<r><p a="1" b="2" a="3">one</p></r>', '<r><p a="1" b="2">one</p></r>'],
    ['<r><p a="1"b="2">one</p><xml:q a="1/></r>', '<r><p a="1" b="2">one</p><xml:q>"1/></xml:q></r>'],
    ['<r><p>one</p><!-- two<p>three</p></r>', '<r><p>one</p>&lt;!-- two<p>three</p></r>'],
    ['<r><p>if a <b then c</p></r>', '<r><p>if a &lt;b then c</p></r>'],
  ] as const) {
    const text = mendedTags(mendedLetters(faulty))
    expect([text, xmlFault(text)]).toEqual([mended ?? faulty, undefined])
  }
})
