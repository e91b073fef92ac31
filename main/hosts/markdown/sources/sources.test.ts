/*
 * Runs short Markdown texts through the image finder and the rewriter, and compares the results
 * with what is written there. `found` cuts each range back out of its text, so its cases check
 * places, while the second test checks the decoded sources. Rewriting goes the whole way: find the
 * pictures, drop changes that change nothing, splice the rest in.
 */
import { expect, test } from 'vitest'
import { applyChanges, findImages, hasUnclearImages, imageSourceChanges } from '.'

/** The sources as the text has them. */
const found = (text: string): string[] => findImages(text).map(({ from, to }) => text.slice(from, to))

test('pictures are found wherever the preview shows them', () => {
  // Sources come in the order of their places, with escapes and entities left as written. A
  // picture by reference counts where its address is defined, and `later.png` is missing because
  // `[B]`, the same label but for case, is defined before it.
  for (const [text, sources] of [
    ['![a](x.png)', ['x.png']],
    ['![a](x.png "A title")', ['x.png']],
    ['![a]( x.png (a title))', ['x.png']],
    ['![a](<my photo.png> "t")', ['my photo.png']],
    [String.raw`![a](x\).png)`, [String.raw`x\).png`]],
    [String.raw`![a \] b [c]](x.png)`, ['x.png']],
    [String.raw`\![a](x.png) ![b][1] ![c]`, []],
    ['![a]() ![b](  )', []],
    ["![x](it's.png) ![y](z.png)", ["it's.png", 'z.png']],
    ['[![a](x.png)](y.png)', ['x.png']],
    ['![a ![b](y.png)](x.png)', ['x.png']],
    ['![a](x ![b](y.png)', ['y.png']],
    ['![a][1] ![b][] ![C  d]\n\n[1]: <x y.png> "t"\n\n> [B]:\n>  b.png\n\n[c D]: c.png\n[b]: later.png', ['x y.png', 'b.png', 'c.png']],
    ['![a][1] [b][2] [^1]\n\n[2]: contract.docx\n[^1]: note\n\n[1]: a.png', ['a.png']],
    // An indented line that goes on with a paragraph is no code, and neither are these notes.
    ['text\n    ![a](x.png)', ['x.png']],
    ['a[^1] ^[![b](y.png)]\n\n[^1]: ![a](x.png)\n\n    ![c](z.png)', ['y.png', 'x.png', 'z.png']],
    ['a ` b\n\n![a](x.png)\n\nc ` d', ['x.png']],
    ['| ![a](x.png) | `\\|![a](x.png)` | ![a](x.png) |\n|-|-|-|\r\n| \\| ![b](y.png) |', ['x.png', 'x.png', 'y.png']],
    ['> - # ![a](x.png) #\r\n>   a\r\n> \t![b](y.png)', ['x.png', 'y.png']],
    ['`![a](x.png)` ![a](x.png)', ['x.png']],
    ['    ![a](x.png)', []],
    ['~~~\n![a](x.png)\n~~~', []],
    ['$![a](x.png)$', []],
    ['<IMG alt=x src="a&amp;b.png"> <img src=c.png/>', ['a&amp;b.png', 'c.png']],
    ["a <img\nsrc = 'd.png' >", ['d.png']],
    ['<p>\n  <img src="a.png">\n  <b><img src="b.png"></b>', ['a.png', 'b.png']],
    ['<!-- <img src="a.png"> ![b](b.png) --> <image src="a.png">', []],
  ] as const)
    expect(found(text), text).toEqual(sources)
  expect(found('`![a](x.png)` ![a](x.png)')).toHaveLength(1)
  // Both pictures are spelled alike, so only the place tells them apart: the code span fills 0 to
  // 12, and after a space and `![a](` the second source begins at 19.
  expect(findImages('`![a](x.png)` ![a](x.png)')[0]!.from).toBe(19)
})

test('a source is the one that the page gets', () => {
  // `![](` takes four characters, hence `from: 4`. The length is that of the written form: `é.png`
  // ends at 9, though its source is longer.
  for (const [written, source] of [
    [String.raw`a\.png`, 'a.png'],
    ['a&#46;png', 'a.png'],
    ['100%.png', '100%25.png'],
    ['é.png', '%C3%A9.png'],
  ] as const)
    expect(findImages(`![](${written})`), written).toEqual([{ source, from: 4, to: 4 + written.length }])
})

test('tags that cannot be read with certainty may show any picture', () => {
  for (const text of [
    '<img src="a.png" src="b.png">',
    '<img src="caf&eacute;.png">',
    '<img src="&#0;.png">',
    '<img src>',
    '<img src="a.png',
    '<img / src="a.png">',
    '<!-- <img src="a.png">',
  ]) {
    expect(hasUnclearImages(text), text).toBe(true)
  }
  // In the middle of a paragraph an unclosed `<!--` is plain text; at the start of a line, as
  // above, it opens an HTML block.
  expect(hasUnclearImages('a < b <img src="a.png"> <!-- c')).toBe(false)
})

test('new sources take the place of the old ones, in the same quotes', () => {
  const rewrite = (text: string, source: string): string => applyChanges(text, imageSourceChanges(text, new Map([['old.png', source]])))
  // The new name has a space and both kinds of quotes, so each way of writing a source must encode
  // it differently. Two pictures that share one definition give a single change.
  for (const [text, rewritten] of [
    ['![a](old.png "t") `![a](old.png)`', `![a](<a'b "c".png> "t") \`![a](old.png)\``],
    ['![a](<old.png>)', `![a](<a'b "c".png>)`],
    ["<img src='old.png'>", `<img src='a&#39;b "c".png'>`],
    ['<img src="old.png">', `<img src="a'b &quot;c&quot;.png">`],
    ['<img src=old.png>', '<img src=a&#39;b&#32;&#34;c&#34;.png>'],
    ['![a][b] [d][b]\n\n[b]: old.png "t"', `![a][b] [d][b]\n\n[b]: <a'b "c".png> "t"`],
    ['![a](other.png)', '![a](other.png)'],
  ] as const)
    expect(rewrite(text, `a'b "c".png`), text).toBe(rewritten)
  expect(rewrite('![a](old.png)', 'assets/a-1.png')).toBe('![a](assets/a-1.png)')
  // One parenthesis is enough for angle brackets, even without a space.
  expect(rewrite('![a](old.png)', 'assets/a(.png')).toBe('![a](<assets/a(.png>)')
})

// A search that goes over the rest of the text for each of them does not end within the test's time.
test('texts made to keep the search busy come to an end', () => {
  for (const part of ['![', '![](', '<img ', '`a``', '\\', '![](a "', '![a][', '[a]:\n', '![a]\n[', '- ', '<img src=a>\n'])
    expect(findImages(part.repeat(200_000)), part).toHaveLength(part.startsWith('<img src') ? 200_000 : 0)
  // Without a delimiter row this is no table but one paragraph on a single line, holding all the
  // pictures.
  expect(findImages('| ![](a) '.repeat(200_000))).toHaveLength(200_000)
})
