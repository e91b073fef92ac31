/*
 * Renders short texts with the complete parser and compares the HTML, so each case also shows that
 * the rules leave each other's syntax alone. Each test builds one parser and uses it for all its
 * cases, so a rule that kept state between texts could fail here. Cases that must change stand
 * beside similar ones that must not.
 */
import { expect, test } from 'vitest'
import { createMarkdown } from '.'

test('bare addresses are links, and names of files are not', () => {
  const markdown = createMarkdown()
  for (const [written, ...addresses] of [
    ['See example.com and https://notes.md', 'http://example.com', 'https://notes.md'],
    ['[The law](www.law.example/1) and [notes](www.md)', 'http://www.law.example/1', 'www.md'],
    ['See notes.md, README.md#terms and www.gov.md or gov.md/laws', 'http://www.gov.md', 'http://gov.md/laws'],
    ['Only notes.md'],
  ] as const)
    expect([...markdown.render(written).matchAll(/href="([^"]*)"/g)].map(([, address]) => address)).toEqual(addresses)
})

// The line after the opening dashes must be a field; later ones may also be list items, comments
// or indented. An empty line, a picture or a missing end makes it ordinary Markdown, where closing
// dashes can turn the line above into a heading.
test('what stands above the text of a note about it is not shown, and all else between two lines is', () => {
  const markdown = createMarkdown()
  for (const [written, shown] of [
    ['---\ntitle: Minutes\ntags:\n  - lease\n- 2\n# more\n---\nText', '<p>Text</p>'],
    ['---\n"data": 1\n...\n\n# Text', '<h1>Text</h1>'],
    ['---\n\ntitle: Minutes\n\n---', '<hr>\n<p>title: Minutes</p>\n<hr>'],
    ['---\nThe tenant pays.\n\n---', '<hr>\n<p>The tenant pays.</p>\n<hr>'],
    ['---\ntitle: Minutes', '<hr>\n<p>title: Minutes</p>'],
    ['---\nphoto: ![a](b.png)\n---', '<hr>\n<h2>photo: <img src="b.png" alt="a"></h2>'],
    ['> ---\n> a: b\n> ---', '<blockquote>\n<hr>\n<h2>a: b</h2>\n</blockquote>'],
    ['Text\n\n---\na: b\n---', '<p>Text</p>\n<hr>\n<h2>a: b</h2>'],
  ] as const)
    expect(markdown.render(written).trim(), written).toBe(shown)
})

// One capital letter decides between <Address> and <address>. An equals sign or a slash after the
// name keeps <circle r="2"/> as HTML, though circle is not among the known elements.
test('blanks to fill in are shown as they stand, and HTML is not', () => {
  const markdown = createMarkdown()
  for (const [written, shown] of [
    ['Between <Landlord> and <name of the tenant>', '<p>Between &lt;Landlord&gt; and &lt;name of the tenant&gt;</p>'],
    ['<Tenant>\n**signs** on <Data>', '<p>&lt;Tenant&gt;<br>\n<strong>signs</strong> on &lt;Data&gt;</p>'],
    ['<Address>\n\n- <morada>', '<p>&lt;Address&gt;</p>\n<ul>\n<li>&lt;morada&gt;</li>\n</ul>'],
    ['Rent:\n<valor>\n===', '<h1>Rent:<br>\n&lt;valor&gt;</h1>'],
    ['<u>due</u><BR><circle r="2"/>', '<p><u>due</u><BR><circle r="2"/></p>'],
    ['<address>\n*us*\n</address>', '<address>\n*us*\n</address>'],
    ['<https://example.com>', '<p><a href="https://example.com">https://example.com</a></p>'],
    ['`<Tenant>`', '<p><code>&lt;Tenant&gt;</code></p>'],
  ] as const)
    expect(markdown.render(written).trim(), written).toBe(shown)
})

// Two blanks, a backslash or a br tag before the line end must not add a second break.
test('the lines of an address stay lines, however they end', () => {
  const markdown = createMarkdown()
  for (const [written, shown] of [
    ['Rua da Fábrica 12\n4050-246 **Porto**', '<p>Rua da Fábrica 12<br>\n4050-246 <strong>Porto</strong></p>'],
    ['- Ana  \n  Porto\\\n  Portugal', '<ul>\n<li>Ana<br>\nPorto<br>\nPortugal</li>\n</ul>'],
    ['Ana<br>\nPorto<BR />\nPortugal', '<p>Ana<br>\nPorto<br>\nPortugal</p>'],
  ] as const)
    expect(markdown.render(written).trim(), written).toBe(shown)
})

test('lines to write on and products keep their signs', () => {
  const markdown = createMarkdown()
  for (const written of [
    'Lisboa, __/__/____',
    '___________________, __ de ______ de 20__',
    'Nome (____) e cargo (____)',
    'o valor de € ____,__ (____ euros)',
    'entre ___.___,__ e ___.___,__',
    'juros (__%) e multa (__%)',
    '[_] sim [_] não',
    '3*50*2',
  ])
    expect(markdown.render(written).trim()).toBe(`<p>${written}</p>`)
  // The counterpart: signs around words still give emphasis, even right after a digit as in 2*a*.
  expect(markdown.render('__(a)__, _Fim._, ***b***, 2*a*').trim()).toBe(
    '<p><strong>(a)</strong>, <em>Fim.</em>, <em><strong>b</strong></em>, 2<em>a</em></p>',
  )
})
