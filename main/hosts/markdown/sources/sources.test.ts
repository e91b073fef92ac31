import { expect, test } from 'vitest'
import { extractMarkdownImageSources, rewriteMarkdownImageSources, scanImageSources } from '.'

test('pictures are found by what the document means', () => {
  for (const [text, sources] of [
    ['![a](x.png)', ['x.png']],
    ['![a](x.png "A title")', ['x.png']],
    ["![a]\t( x.png 'it''s' )", ["x.png 'it''s'"]],
    ['![a](x.png (a title))', ['x.png']],
    ['![a](<my photo.png> "t")', ['my photo.png']],
    [String.raw`![a](x\).png)`, ['x).png']],
    [String.raw`![a \] b [c]](x.png)`, ['x.png']],
    [String.raw`\![a](x.png) ![b][1] ![c]`, []],
    ['![a]() ![b](  )', []],
    ['![a][1] ![b][] ![C  d]\n\n[1]: <x y.png> "t"\n> [B]:\n  b.png\n[c D]: c.png\n[b]: later.png', ['x y.png', 'b.png', 'c.png']],
    ['![a][1] [b][2] [^1]\n\n[2]: contract.docx\n[^1]: note.png\n[3]: other.png', []],
    // Nothing closes the first one.
    ['![a](x ![b](y.png)', ['y.png']],
    ['![a ![b](y.png)', ['y.png']],
    ['<IMG alt=x src="a&amp;b.png"><img src=c.png/>', ['a&b.png', 'c.png']],
    ["<img\nsrc = 'd.png' >", ['d.png']],
    ['<!-- <img src="a.png"> ![b](b.png) -->', ['b.png']],
    ['<image src="a.png">', []],
  ] as const)
    expect(extractMarkdownImageSources(text), text).toEqual(sources)
})

test('what is code shows no picture', () => {
  const image = '![a](x.png)'
  for (const [text, isFound] of [
    [`\`${image}\``, false],
    [`\`\` \` ${image} \`\``, false],
    [`\\\`${image}\``, true],
    [`\`\`${image}\``, true],
    [`\`\`\`js\n${image}\n\`\`\``, false],
    [`\`\`\`\`\n\`\`\`\n${image}\n\`\`\`\``, false],
    [`~~~\r\n${image}\r\n~~~\r\n`, false],
    [`~~~\r\n~~~\r\n${image}`, true],
    [`\`\`\`a\`b\n${image}`, true],
    [`    ${image}`, false],
    [`\t${image}`, false],
    [`   ${image}`, true],
    [`- a\n    - ${image}`, true],
    [`1. a\n\n    ${image}`, true],
    [`- a\n\n      ${image}`, false],
    [`1. a\n\n    ~~~\n    ${image}\n    ~~~`, false],
    [`- a\n\nb\n\n    ${image}`, false],
  ] as const)
    expect(extractMarkdownImageSources(text), text).toEqual(isFound ? ['x.png'] : [])
})

test('tags that cannot be read with certainty make the result ambiguous', () => {
  for (const text of [
    '<img src="a.png" src="b.png">',
    '<img src="caf&eacute;.png">',
    '<img src="&#0;.png">',
    '<img src>',
    '<img src="a.png',
    '<img / src="a.png">',
    '<!-- <img src="a.png">',
    '<img src="![x](y.png)">',
  ]) {
    expect(scanImageSources(text).isAmbiguous, text).toBe(true)
  }
  expect(scanImageSources('a < b <img src="a.png"> <!-- c').isAmbiguous).toBe(false)
})

test('new sources take the place of the old ones, in the same quotes', () => {
  const replacements = new Map([['old.png', `a'b "c".png`]])
  for (const [text, rewritten] of [
    ['![a](old.png "t") `![a](old.png)`', `![a](a'b "c".png "t") \`![a](old.png)\``],
    ["<img src='old.png'>", `<img src='a&#39;b "c".png'>`],
    ['<img src="old.png">', `<img src="a'b &quot;c&quot;.png">`],
    ['![a][b]\n\n[b]: old.png "t"', `![a][b]\n\n[b]: a'b "c".png "t"`],
    ['<img src=old.png>', '<img src=a&#39;b&#32;&#34;c&#34;.png>'],
    ['![a](other.png)', '![a](other.png)'],
  ] as const)
    expect(rewriteMarkdownImageSources(text, replacements), text).toBe(rewritten)
})

test('texts made to keep the search busy are read in time', () => {
  const started = performance.now()
  for (const [part, isAmbiguous] of [
    ['![', false],
    ['![](', true],
    ['<img ', true],
    ['`a``', false],
    ['\\', false],
    ['![](a "', true],
    ['![a][', false],
    ['[a]:\n', false],
    ['![a]\n[', false],
    ['- ', false],
  ] as const) {
    expect(scanImageSources(part.repeat(100_000)).isAmbiguous, part).toBe(isAmbiguous)
  }
  expect(performance.now() - started).toBeLessThan(20_000)
})
